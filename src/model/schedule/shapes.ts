/*
 * Decides which values the fields of a stored schedule may hold, both on each kind of paragraph
 * and on the document itself. Small shapes for amounts, moments, settings, views and links come
 * first, built from the combinators, and the exported table then puts them together by kind and
 * field name. Several are shared between kinds, so tightening one of them changes what all its
 * users accept. The field names are tied to the model's types at compile time, while the shapes
 * themselves test values at run time.
 */
import { isKeyword, isRecord, isUuid } from "@model/data";
import {
  between,
  dictOf,
  isIdSet,
  isIds,
  isNothing,
  isPlain,
  isText,
  listOf,
  orNothing,
  recordOf,
  type Shape,
  setWith,
} from "@model/data/shapes";
import { type DocumentShapes, isRichText } from "@model/document/field-shapes";
import { isIsoDate } from "./dates";
import type {
  AddressInfo,
  Banner,
  Board,
  Day,
  Entry,
  Resource,
  SavedView,
  ScheduleFormat,
  ScheduleSettings,
  Sheet,
  Strip,
  ViewFilter,
  ViewSettings,
  Weather,
} from "./types";
import { LARGEST_VALUE } from "./values";

/**
 * Used with `satisfies`, this turns a misspelled field into a compile error. A field without a
 * shape still compiles, because each one is optional here, so a new field of the model has to be
 * added to the table by hand.
 */
type ShapesOf<Item> = { readonly [Field in keyof Item]?: Shape };

/**
 * Durations, counts and page lengths share this one range, so none of them can be negative.
 */
const isAmount = between(0, LARGEST_VALUE);
/**
 * A timestamp as a number or as ISO text fails; it has to be a Date object by the time it is
 * checked.
 */
const isMoment: Shape = (value) => value instanceof Date;
/**
 * No field is listed by name, so the names are left open and only the values have to be texts.
 */
const isTexts = recordOf({}, isText);

/**
 * Serves both a board's own settings and those in the document's format, so the two can't drift
 * apart. Working days run from 1 to 7, with Monday to Friday as 1 to 5; the day length is in
 * minutes, so 600 means ten hours.
 */
const isSettings = recordOf<ScheduleSettings>({
  "working-days": setWith(between(1, 7)),
  "day-offs": setWith(isIsoDate),
  "base-minutes-per-page": isAmount,
  "shooting-date": isIsoDate,
  "day-length": isAmount,
  "day-start": isAmount,
});

const isFilter = recordOf<ViewFilter>({ "tag-ids": setWith(isText), "resource-ids": isIdSet }, isPlain);

/** It ends up in a style. */
const isHexColor: Shape = (value) =>
  Array.isArray(value) && value[0] === ":hex" && isText(value[1]) && /^[0-9a-f]{6}$/i.test(value[1]);

/**
 * Both colors have to pass: the background as a pair such as [":hex", "ff8800"], six digits
 * without a "#", and the text color as a keyword. The record test comes first so that reading a
 * field of null can't throw.
 */
const isSlugColor: Shape = (value) =>
  isRecord(value) && isHexColor(value["background-color"]) && isKeyword(value["color"]);

/**
 * Shared by saved views and default views. Of a column's spec only the width is named here, since
 * headers and the functions of a spec live in the code and not in a stored view.
 */
const viewFields: ShapesOf<ViewSettings> = {
  "col-order": listOf(isKeyword),
  "active-cols": setWith(isKeyword),
  "pinned-cols": setWith(isKeyword),
  "col-specs": dictOf(orNothing(recordOf({ width: between(0, 10_000) }, isPlain))),
  filter: recordOf({ order: listOf(isText), filters: dictOf(orNothing(isFilter)), connector: isPlain }),
  "slug-colors": dictOf(orNothing(isSlugColor)),
};

/**
 * The three view kinds at the end of the table use this same object; a field meant for just one of
 * them needs a shape of its own.
 */
const savedView: ShapesOf<SavedView> = { ...viewFields, "view-kind": isPlain };
/**
 * Keyed by names that aren't fixed here, each holding the fields of a view without "view-kind".
 */
const isDefaultViews = recordOf({}, recordOf(viewFields));

/**
 * Days, strips and sheets spread these in, so the links to resources follow one rule on all three.
 */
const links = { "linked-resource-ids": isIdSet, "unassigned-resource-ids": isIdSet };

/**
 * Spread into both strips and sheets. The type spans the union, so a field that only one of the
 * two knows compiles here as well, and its shape then applies to both kinds.
 */
const typed: ShapesOf<Strip | Sheet> = {
  ...links,
  "override-set-resource-id": isUuid,
  "page-lines": isAmount,
  "setup-time": isAmount,
  "shoot-duration": isAmount,
  "screen-time": isAmount,
  shots: isAmount,
  time: isText,
  ie: isText,
  "script-day": isText,
  "scene-synopsis": isText,
  notes: isRichText,
  "created-by": isText,
  "origin-board-id": isUuid,
};

const isWeather = recordOf<Weather>(
  {
    sunrise: isAmount,
    sunset: isAmount,
    conditions: isText,
    "conditions-icon": isText,
    "fetched-at": isMoment,
    date: isIsoDate,
  },
  isPlain,
);

/**
 * The ranges differ per axis: 95 fails as a latitude but passes as a longitude, so swapped
 * coordinates are caught only when the longitude lies beyond 90 degrees either way.
 */
const isAddress = recordOf<AddressInfo>(
  {
    text: isText,
    latitude: between(-90, 90),
    longitude: between(-180, 180),
    "tz-offset": between(-1440, 1440),
  },
  isPlain,
);

/**
 * ISO dates sort as text in the order of time, so a plain comparison is enough: "2027-03-09" comes
 * before "2027-03-13". A range may start and end on the same day, but one that ends before it
 * starts fails.
 */
const isDateRange: Shape = (value) =>
  isRecord(value) && isIsoDate(value["from"]) && isIsoDate(value["to"]) && value["from"] <= value["to"];

/**
 * The scene ids are tested apart from the other fields, and both tests have to hold. The record
 * test in front guards the field access against null.
 */
const isBreakdown: Shape = (value) =>
  isRecord(value) &&
  isIdSet(value["scene-ids"]) &&
  recordOf({ "tagging-ids": isIds, title: isText, "tag-id": isText })(value);

/**
 * `kinds` goes by paragraph kind, `document` by field of the document. An image of a resource may
 * be nothing, a plain value or a record of plain values, hence the hand-written test there.
 */
export default {
  kinds: {
    ":schedule/board": {
      label: isRichText,
      "upgraded-to": isUuid,
      "created-at": isMoment,
      settings: isSettings,
      "script-entries": dictOf(isUuid),
      "default-views": isDefaultViews,
      "view-order": listOf(isPlain),
    } satisfies ShapesOf<Board>,
    ":schedule/day": {
      ...links,
      "board-id": isUuid,
      label: isRichText,
      length: isAmount,
      start: isAmount,
      "crew-call": isAmount,
      shots: isAmount,
      note: isText,
      "call-sheet-template-id": isText,
      weather: isWeather,
      "department-notes": dictOf(orNothing(isText)),
      "cast-calls": dictOf(orNothing(recordOf({}, orNothing(isText)))),
      "key-contacts": listOf(isTexts),
      notice: isTexts,
      "day-setting": isPlain,
    } satisfies ShapesOf<Day>,
    ":schedule/strip": {
      ...typed,
      "sheet-id": isUuid,
      "board-id": isUuid,
      "split-from": isUuid,
      "group-id": isUuid,
      "strip-number": isText,
    } satisfies ShapesOf<Strip>,
    ":schedule/banner": { "board-id": isUuid, "shoot-duration": isAmount } satisfies ShapesOf<Banner>,
    ":schedule/sheet": {
      ...typed,
      "scene-id": isUuid,
      "entry-id": isUuid,
      "script-id": isText,
      "snapshot-id": isText,
      "previous-sheet-id": isUuid,
      "scene-heading": isText,
      synopsis: isText,
      "published-script-day": isText,
      "published-shots": isIds,
      "scene-parts": isTexts,
      "scene-line-count": between(0, 10_000_000),
      "complexity-score": recordOf({}, between(0, 1_000_000)),
      "episode-number": isAmount,
      "shot-list": isIds,
    } satisfies ShapesOf<Sheet>,
    ":schedule/snapshot": {
      description: isText,
      "pushed-at": isMoment,
      sheets: isIds,
      "script-id": isText,
      "script-title": isText,
      "draft-id": isText,
      "snapshot-id": isText,
      "change-id": isPlain,
    } satisfies ShapesOf<Entry>,
    ":schedule/resource": {
      "tag-id": isText,
      "tag-kind": isKeyword,
      "int-id": between(0, Number.MAX_SAFE_INTEGER),
      "unique-id": listOf(isText),
      "availability-status": isKeyword,
      "available-dates": listOf(isDateRange),
      "held-days": setWith(isIsoDate),
      snapshots: dictOf(isBreakdown),
      "linked-resources": isIdSet,
      "merged-ids": isIdSet,
      "moving-time": dictOf(orNothing(isAmount)),
      "address-info": isAddress,
      address: isText,
      "contact-id": isText,
      role: isText,
      department: isText,
      "call-at": isRichText,
      "pickup-at": isRichText,
      "hmw-at": isRichText,
      "blk-rhs-at": isRichText,
      remarks: isRichText,
      quantity: isAmount,
      description: isRichText,
      images: dictOf((image) => isNothing(image) || isPlain(image) || recordOf({}, isPlain)(image)),
    } satisfies ShapesOf<Resource>,
    ":schedule/group": { color: isKeyword },
    ":schedule/board-view": savedView,
    ":schedule/sheet-view": savedView,
    ":schedule/resource-view": savedView,
  },
  document: {
    schedule: recordOf({ "default-views": isDefaultViews }),
    scripts: dictOf(recordOf({ "entry-order": isIds })),
    format: recordOf({
      schedule: recordOf<ScheduleFormat>({
        settings: isSettings,
        info: recordOf({}, isPlain),
        "key-contacts": listOf(isTexts),
      }),
    }),
  },
  serviceFields: [":scripts"],
} satisfies DocumentShapes;
