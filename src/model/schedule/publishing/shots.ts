// The script's shots in the schedule: copies that follow the script, but for what a scheduler has changed in them.
import { equal, newId, setOf } from "@model/data";
import type { HoldsDocument, OrderPath, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { changeFields } from "@model/production/set-fields";
import { deleteShotOps, listOfShot, sheetLists, sheetShots, shotById } from "@model/production/shots";
import {
  type PublishedShot,
  type Shot,
  type ShotList,
  shotListsOrder,
  shotOrder,
} from "@model/production/types";
import { idsOf, sheetById } from "../document";
import { moveOps, type Ops } from "../operations/basics";
import { resourceIndexOf } from "../resources";
import type { Sheet } from "../types";
import type { PublishedScene } from "./scenes";

type SceneShots = Pick<PublishedScene, "id" | "shots"> & {
  /** The sheet that has the list: the scene's last one, or the one that it gets now. */
  readonly "sheet-id": ParagraphId;
  readonly previous: Sheet | undefined;
};

const followed = [
  "title",
  "content",
  "movement",
  "equipment",
  "subjects",
  "shot-type",
  "angle",
  "images",
  "main-image-id",
] as const satisfies readonly (keyof PublishedShot)[];

const insertion = (path: OrderPath, after: ParagraphId | null, item: Shot | ShotList): Ops => [
  // Safe: both are paragraphs with fields of their own.
  [":insert-paragraphs-after", { path, "after-paragraph-id": after, paragraphs: [item as Paragraph] }],
];

/** Those that the schedule has dropped stay away. */
export function publishShots(
  state: HoldsDocument,
  scenes: readonly SceneShots[],
  resourceIds: ReadonlyMap<ParagraphId, ParagraphId>,
): Ops {
  const { byId } = resourceIndexOf(state);
  const copies = new Map(
    scenes
      .flatMap((scene) => sheetShots(state, scene["sheet-id"]))
      .flatMap(({ id, published }) => (published ? [[published.id, id]] : [])),
  );
  const known = new Set(scenes.flatMap(({ previous }) => previous?.["published-shots"] ?? []));

  const done: DocumentOperation[] = [];
  let now: HoldsDocument = { document: state.document };
  const run = (operations: Ops) => {
    now = applyDocumentOperations(now, operations);
    done.push(...operations);
  };

  const told = (shot: Shot): PublishedShot => ({
    ...Object.fromEntries(followed.map((name) => [name, shot[name] ?? null])),
    id: shot.id,
    subjects: setOf([...(shot.subjects ?? [])].flatMap((id) => resourceIds.get(id) ?? [])),
  });
  /** The fields that are still as they were published. */
  const untouched = (copy: Shot, { subjects, ...published }: PublishedShot) => {
    const before = {
      ...published,
      subjects: setOf([...(subjects ?? [])].flatMap((id) => byId.get(id)?.id ?? [])),
    };
    return followed.filter((name) => equal(copy[name] ?? null, before[name] ?? null));
  };

  for (const { id: sceneId, "sheet-id": sheetId, shots } of scenes) {
    let last: ParagraphId | null = null;
    for (const shot of shots) {
      const copy = shotById(now, copies.get(shot.id));
      if (!copy && known.has(shot.id)) continue;
      if (sheetLists(now, sheetId).length === 0)
        run(
          insertion(shotListsOrder, null, {
            id: newId(),
            kind: ":production/shot-list",
            content: { t: "Shot List" },
            "shot-order": [],
            "sheet-id": sheetId,
            "scene-id": sceneId,
          }),
        );
      const list = sheetLists(now, sheetId)[0]!;
      const published = told(shot);
      const place = { "shot-list-id": list.id, "scene-id": sceneId, "paragraph-ids": [sceneId] };
      const id = copy?.id ?? newId();
      if (copy) {
        const names = copy.published ? untouched(copy, copy.published) : [];
        run(
          changeFields(copy, {
            ...Object.fromEntries(names.map((name) => [name, published[name]])),
            ...place,
            published,
          }),
        );
        const order = list["shot-order"] ?? [];
        if (!order.includes(id) || (last && order.indexOf(id) < order.indexOf(last)))
          run(moveOps([id], shotOrder(listOfShot(now, id)!.id), shotOrder(list.id), last));
      } else
        run(
          insertion(shotOrder(list.id), last, {
            ...published,
            ...place,
            id,
            kind: ":production/shot",
            published,
          }),
        );
      last = id;
    }
  }

  const present = new Set(scenes.flatMap(({ shots }) => idsOf(shots)));
  for (const [sourceId, id] of copies) {
    const copy = shotById(now, id)!;
    if (!present.has(sourceId) && untouched(copy, copy.published!).length === followed.length)
      run(deleteShotOps(now, id));
  }
  for (const { previous } of scenes)
    if (previous)
      run(changeFields(sheetById(now, previous.id)!, { "shot-list": idsOf(sheetShots(now, previous.id)) }));
  return done;
}
