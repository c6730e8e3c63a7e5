// Shots and their lists. A script's shots belong to scenes; in a schedule every sheet has a list of its own.

import { compareNames, setOf } from "@model/data";
import { caseLanguage } from "@model/document/case-language";
import { capitalsOf } from "@model/document/letter-case";
import {
  type HoldsDocument,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation } from "@model/operations/types";
import { earlierSheetIds, everySheet, resourceById, sheetById } from "@model/schedule/document";
import { sheetResources } from "@model/schedule/resources";
import type { Breakdown } from "./breakdown";
import { changeFields } from "./set-fields";
import { type Shot, type ShotImage, type ShotList, shotListsOrder, shotOrder } from "./types";

type Operations = readonly DocumentOperation[];

export const shotAngles = [
  "High",
  "Low",
  "Eye Level",
  "Overhead",
  "Shoulder Level",
  "Hip Level",
  "Knee Level",
  "Ground Level",
];

export const shotTypes = [
  "Wide",
  "Very Wide Shot",
  "Extreme Wide Shot",
  "Master",
  "Medium",
  "Close Up",
  "Medium Close Up",
  "Extreme Close Up",
  "Cutaway",
  "Cut-in",
  "Zoom In",
  "Pan",
  "Two-Shot",
  "Over The Shoulder",
  "POV",
  "Montage",
  "CGI/VFX",
  "Weather Shot",
  "Drone Shot",
];

/** Safe: the service lets a paragraph of this kind have no other shapes. */
export const asShot = (paragraph: Paragraph | undefined): Shot | undefined =>
  paragraph?.kind === ":production/shot" ? (paragraph as Shot) : undefined;

export const shotById = (state: HoldsDocument, id: ParagraphId | null | undefined) =>
  asShot(paragraphById(state, id));

/** Safe: nothing else stands in this order. */
const shotLists = (state: HoldsDocument) => orderParagraphs(state, shotListsOrder) as readonly ShotList[];

const shotsOfList = (state: HoldsDocument, list: ShotList | undefined): readonly Shot[] =>
  (list?.["shot-order"] ?? []).flatMap((id) => shotById(state, id) ?? []);

/** Two writers who each add a first shot make a list each, so all of them count. */
export const scriptShots = (state: HoldsDocument): readonly Shot[] =>
  shotLists(state).flatMap((list) => (list["sheet-id"] ? [] : shotsOfList(state, list)));

/** Its own, and those of the sheets of earlier versions that it continues. */
export function sheetLists(state: HoldsDocument, sheetId: ParagraphId): readonly ShotList[] {
  const ids = new Set([sheetId, ...earlierSheetIds(state, sheetId)]);
  return shotLists(state).filter((list) => list["sheet-id"] && ids.has(list["sheet-id"]));
}

export const sheetShots = (state: HoldsDocument, sheetId: ParagraphId): readonly Shot[] =>
  sheetLists(state, sheetId).flatMap((list) => shotsOfList(state, list));

export const listOfShot = (state: HoldsDocument, id: ParagraphId | undefined) =>
  shotLists(state).find((list) => id && list["shot-order"]?.includes(id));

/** The scene in which the paragraphs that the shot covers lie now. */
export const linkedSceneId = (breakdown: Breakdown, shot: Shot): ParagraphId | undefined =>
  (shot["paragraph-ids"] ?? []).map((id) => breakdown["scene-of"].get(id)).find(Boolean);

/** Nothing when its scene was deleted or omitted. */
export function sceneOfShot(breakdown: Breakdown, shot: Shot): ParagraphId | undefined {
  const own = shot["scene-id"];
  return linkedSceneId(breakdown, shot) ?? (own && breakdown["nav-items"].has(own) ? own : undefined);
}

export const sceneShots = (
  state: HoldsDocument,
  breakdown: Breakdown,
  sceneId: ParagraphId,
): readonly Shot[] => scriptShots(state).filter((shot) => sceneOfShot(breakdown, shot) === sceneId);

export const shotSubjectsText = (state: HoldsDocument, shot: Shot): string =>
  [...(shot.subjects ?? [])]
    .flatMap((id) => capitalsOf(paragraphById(state, id), caseLanguage(state)) || [])
    .sort(compareNames)
    .join(", ");

export const shotMainImage = ({ images, "main-image-id": mainId }: Shot): ShotImage | undefined =>
  images?.find((image) => image["image-id"] === mainId) ?? images?.[0];

type NewShot = {
  readonly id: ParagraphId;
  /** For the list, should one have to be made. */
  readonly listId: ParagraphId;
  readonly sceneId: ParagraphId;
  readonly sheetId?: ParagraphId | undefined;
  /** The paragraphs that it covers, whose text its notes start with. Without any it covers the scene. */
  readonly covered?: readonly Paragraph[];
};

/** Puts a shot behind the last of its scene or sheet. */
export function createShotOps(
  state: HoldsDocument,
  breakdown: Breakdown,
  { id, listId, sceneId, sheetId, covered = [] }: NewShot,
): Operations {
  const last = (sheetId ? sheetShots(state, sheetId) : sceneShots(state, breakdown, sceneId)).at(-1);
  const known =
    listOfShot(state, last?.id) ??
    (sheetId ? sheetLists(state, sheetId)[0] : shotLists(state).find((list) => !list["sheet-id"]));
  const list: ShotList = known ?? {
    id: listId,
    kind: ":production/shot-list",
    content: { t: "Shot List" },
    "shot-order": [],
    ...(sheetId && { "sheet-id": sheetId, "scene-id": sceneId }),
  };
  const shot: Shot = {
    id,
    kind: ":production/shot",
    title: emptyRichText,
    content: { t: covered.map(({ content }) => content?.t ?? "").join(" ") },
    movement: emptyRichText,
    equipment: emptyRichText,
    "scene-id": sceneId,
    "paragraph-ids": covered.length > 0 ? covered.map((paragraph) => paragraph.id) : [sceneId],
    "shot-list-id": list.id,
    subjects: setOf(),
  };
  const sheet = sheetById(state, sheetId);
  // Safe: both are paragraphs with the fields of their kinds.
  const making: Operations = known
    ? []
    : [
        [
          ":insert-paragraphs-after",
          { path: shotListsOrder, "after-paragraph-id": null, paragraphs: [list as Paragraph] },
        ],
      ];
  return [
    ...making,
    [
      ":insert-paragraphs-after",
      { path: shotOrder(list.id), "after-paragraph-id": last?.id ?? null, paragraphs: [shot as Paragraph] },
    ],
    ...(sheet
      ? changeFields(sheet, { "shot-list": [...sheetShots(state, sheet.id).map((each) => each.id), id] })
      : []),
  ];
}

export function deleteShotOps(state: HoldsDocument, id: ParagraphId): Operations {
  const [shot, list] = [paragraphById(state, id), listOfShot(state, id)];
  if (!shot || !list) return [];
  const counting = everySheet(state).filter((sheet) => sheet["shot-list"]?.includes(id));
  return [
    [":remove-paragraphs-after", { path: shotOrder(list.id), paragraphs: [shot] }],
    ...counting.flatMap((sheet) =>
      changeFields(sheet, { "shot-list": sheet["shot-list"]?.filter((other) => other !== id) }),
    ),
  ];
}

/** Behind another shot of a script; without one, before all others. */
export function moveShotOps(state: HoldsDocument, id: ParagraphId, afterId: ParagraphId | null): Operations {
  const [shot, from] = [shotById(state, id), listOfShot(state, id)];
  const to = afterId ? listOfShot(state, afterId) : shotLists(state).find((list) => !list["sheet-id"]);
  if (!shot || !from || !to || id === afterId) return [];
  const order = from["shot-order"] ?? [];
  const before = order[order.indexOf(id) - 1] ?? null;
  if (from === to && before === afterId) return [];
  return [
    [
      ":paragraphs/move",
      {
        "paragraph-ids": [id],
        "from-path": shotOrder(from.id),
        "from-id": before,
        "to-path": shotOrder(to.id),
        "to-id": afterId,
      },
    ],
    ...changeFields(shot, { "shot-list-id": to.id }),
  ];
}

/** The first picture of a shot becomes its main one. */
export function addShotImageOps(shot: Shot, image: ShotImage): Operations {
  if (shot.images?.some((known) => known["image-id"] === image["image-id"])) return [];
  return changeFields(shot, {
    images: [...(shot.images ?? []), image],
    "main-image-id": (shotMainImage(shot) ?? image)["image-id"],
  });
}

export const removeShotImageOps = (shot: Shot, imageId: string): Operations =>
  changeFields(shot, {
    images: shot.images?.filter((image) => image["image-id"] !== imageId),
    ...(shot["main-image-id"] === imageId && { "main-image-id": null }),
  });

/** The cast that a sheet needs. */
export function sheetCastIds(state: HoldsDocument, sheetId: ParagraphId): readonly ParagraphId[] {
  const sheet = sheetById(state, sheetId);
  return sheet
    ? [...sheetResources(state, sheet).all].filter(
        (id) => resourceById(state, id)?.["tag-kind"] === ":tag/cast",
      )
    : [];
}
