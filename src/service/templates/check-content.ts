// A template's content ends up in the documents of everybody who uses it.

import { has, isKeyword, isMap, isRecord, isUuid } from "@model/data";
import { dictOf, isNothing, isText, listOf, recordOf, type Shape } from "@model/data/shapes";
import { elementKindTable } from "@model/document/element-kinds";
import type { Paragraph } from "@model/document/paragraph";
import { hasSoundSettings, isSoundParagraph } from "@model/document/sound-document";
import type { InlinedParagraph, StructureTemplate, TemplateFormat } from "@model/document/structure-template";
import { NOTE_KIND, structureItems, type TemplateContent } from "@model/templates/template";
import { type Fields, refused } from "@service/requests/request-checks";
import { isSoundInfo } from "@service/scripts/sound-info";

const MOST_LEVELS = 20;

const damaged = () => refused("This template is damaged and can't be saved.");

const isUserSettings = recordOf({ "key-bindings": isMap, "next-kinds": dictOf(isKeyword) });

/**
 * hasSoundSettings takes the custom elements beside the format, so they are lifted out of it for
 * the test.
 */
const isFormat: Shape = (value) =>
  isRecord(value) &&
  hasSoundSettings({ format: value, "custom-elements": value["custom-elements"] }) &&
  (isNothing(value["user-settings"]) || isUserSettings(value["user-settings"]));

/** Beats, notes and what they hold may leave their kind to the place where they stand. */
const isItemOf =
  (kind: string): Shape =>
  (value) =>
    isRecord(value) &&
    isUuid(value["id"]) &&
    isSoundParagraph({ kind, ...value }) &&
    (value["scene-kind"] === undefined || isKeyword(value["scene-kind"]));

/**
 * Callers start at level 1, so 20 nested levels pass and a child on level 21 throws. The level is
 * tested first, which ends the descent there and gives its own message instead of the one for
 * damaged templates. Children that name no kind are tested as ":general", whatever their parent
 * is.
 */
function isTree(value: unknown, kind: string, level: number): boolean {
  if (level > MOST_LEVELS) throw refused(`A template can have at most ${MOST_LEVELS} levels.`);
  if (!isRecord(value) || !isItemOf(kind)(value)) return false;
  const children = value["paragraphs"];
  return children === undefined || listOf((child) => isTree(child, ":general", level + 1))(children);
}

/**
 * A category's id need only be text, whereas paragraphs must have a UUID.
 */
const isCategory: Shape = (value) =>
  isRecord(value) && isText(value["id"]) && recordOf({ name: isText, label: isText })(value);

/**
 * Lines of the main order get no kind to fall back on, unlike beats, notes and footnotes. Whether
 * their kind exists is tested in checkedStructure, as that depends on the format as well.
 */
const isStructure = recordOf<StructureTemplate>(
  {
    beats: listOf(isItemOf(":outline/beat")),
    notes: listOf((note) => isTree(note, NOTE_KIND, 1)),
    "note-categories": listOf(isCategory),
    "note-id": isUuid,
    "main-order": listOf((line) => isRecord(line) && isUuid(line["id"]) && isSoundParagraph(line)),
    footnotes: listOf((footnote) => isTree(footnote, ":footnote", 1)),
    format: isFormat,
    "mustache-data": dictOf(isText),
  },
  () => false,
);

/** Files are served by their id alone, so a copy shows the very picture of its original. */
function withSourceImage<Item extends Partial<Paragraph>>(item: Item): Item {
  // The two underscored values are taken out only to keep them from the rest. An item with source
  // image "a" and image "b" ends up with image "a", because the new key comes last; an item
  // without a source image is returned as it is, other keys included.
  const { "source-image-id": id, "base-script-id": _script, "template-origin-id": _origin, ...rest } = item;
  // Safe: only optional keys were taken away.
  return isText(id) ? ({ ...rest, "image-id": id } as Item) : item;
}

/**
 * Recurses without a limit of its own, so it must run after isTree has bounded the depth.
 */
const withSourceImages = (item: InlinedParagraph): InlinedParagraph => ({
  ...withSourceImage(item),
  ...(item.paragraphs && { paragraphs: item.paragraphs.map(withSourceImages) }),
});

export function checkedStructure(value: unknown): TemplateContent {
  if (!isRecord(value) || !isStructure(value)) throw damaged();
  // Parts sent as nothing are removed, so what follows and what is stored see them as absent.
  const structure: StructureTemplate = Object.fromEntries(
    Object.entries(value).filter(([, part]) => !isNothing(part)),
  );
  const { notes, "main-order": lines, "note-categories": categories = [], format } = structure;
  // Paragraphs and categories share one set of ids: three ids with one repeated leave a set of
  // two, and the template is refused.
  const ids = [...structureItems(structure), ...categories].map(({ id }) => id);
  if (new Set(ids).size < ids.length) throw refused("This template holds the same paragraph twice.");
  // A kind may come from the common table or from the custom elements that the template brings
  // along.
  if (lines?.some(({ kind }) => !has(elementKindTable, kind) && !has(format?.["custom-elements"], kind)))
    throw refused("This template holds elements of an unknown kind.");
  return {
    info: {
      structure: {
        ...structure,
        ...(notes && { notes: notes.map(withSourceImages) }),
        ...(lines && { "main-order": lines.map(withSourceImage) }),
      },
    },
  };
}

export function checkedFormat({ format, info }: Fields): TemplateContent {
  // An info that isn't a record counts as empty rather than damaged. Of a proper one, only the two
  // page parts are kept.
  const given = isRecord(info) ? info : {};
  const pages = { page: given["page"], "title-page": given["title-page"] };
  if (!isFormat(format) || !isSoundInfo(pages)) throw damaged();
  // Safe: its shape has just been tested.
  return { format: format as TemplateFormat, info: pages };
}
