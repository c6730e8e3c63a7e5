// The script's shots in the schedule: copies that follow the script, but for what a scheduler has changed in them.
import { equal, newId, setOf } from "@model/data";
import { type HoldsDocument, type OrderPath, orderIds, type Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import type { DocumentOperation } from "@model/operations/types";
import { changeFields } from "@model/production/set-fields";
import { listOfShot, sheetLists, sheetShots, shotById } from "@model/production/shots";
import {
  type PublishedShot,
  type Shot,
  type ShotList,
  shotListsOrder,
  shotOrder,
} from "@model/production/types";
import { everySheet, idsOf } from "../document";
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

// Safe, here and below: shots and their lists are paragraphs with fields of their own.
const insertion = (path: OrderPath, after: ParagraphId | null, item: Shot | ShotList): Ops => [
  [":insert-paragraphs-after", { path, "after-paragraph-id": after, paragraphs: [item as Paragraph] }],
];

/**
 * Those that the schedule has dropped stay away. `earlier` has the last sheet of each scene, also of those that are gone:
 * a shot may have come to another scene from there.
 */
export function publishShots(
  state: HoldsDocument,
  scenes: readonly SceneShots[],
  earlier: readonly Sheet[],
  resourceIds: ReadonlyMap<ParagraphId, ParagraphId>,
): Ops {
  const { byId } = resourceIndexOf(state);
  const copies = new Map(
    earlier
      .flatMap((sheet) => sheetShots(state, sheet.id))
      .flatMap(({ id, published }) => (published ? [[published.id, id]] : [])),
  );
  const known = new Set(earlier.flatMap((sheet) => sheet["published-shots"] ?? []));

  /** Copies that are no longer in the list that earlier sheets count. */
  const left = new Set<ParagraphId>();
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

  for (const { id: sceneId, "sheet-id": sheetId, previous, shots } of scenes) {
    // Two, when somebody else has planned the scene's first shot at the same time.
    const lists = shots.length > 0 ? sheetLists(now, sheetId) : [];
    const withCopies = lists.find((each) =>
      shots.some(({ id }) => each["shot-order"]?.includes(copies.get(id) ?? "")),
    );
    let list = withCopies ?? lists[0];
    let last = withCopies ? null : (list?.["shot-order"]?.at(-1) ?? null);
    // An older copy of the application didn't note which shots it published. They are those with the same words.
    const unnoted =
      previous && !previous["published-shots"]
        ? sheetShots(now, sheetId).filter(({ published }) => !published)
        : [];
    const takeUnnoted = (shot: Shot): Shot | undefined => {
      const found = unnoted.findIndex(
        (copy) => equal(copy.title, shot.title) && equal(copy.content, shot.content),
      );
      return found < 0 ? undefined : unnoted.splice(found, 1)[0];
    };
    for (const shot of shots) {
      const copy = shotById(now, copies.get(shot.id)) ?? takeUnnoted(shot);
      if (!copy && known.has(shot.id)) continue;
      if (!list) {
        list = {
          id: newId(),
          kind: ":production/shot-list",
          content: { t: "Shot List" },
          "shot-order": [],
          "sheet-id": sheetId,
          "scene-id": sceneId,
        };
        run(insertion(shotListsOrder, null, list));
      }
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
        const order = orderIds(now, shotOrder(list.id));
        const isHere = order.includes(id);
        if (!isHere) left.add(id);
        if (!isHere || (last && order.indexOf(id) < order.indexOf(last)))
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

  const sceneIds = new Set(scenes.map(({ id }) => id));
  const present = new Set(scenes.flatMap(({ shots }) => idsOf(shots)));
  for (const [sourceId, id] of copies) {
    const copy = shotById(now, id)!;
    // A scene that is gone may come back, and then has its shots.
    if (present.has(sourceId) || !sceneIds.has(copy["scene-id"]!)) continue;
    if (untouched(copy, copy.published!).length < followed.length) continue;
    left.add(id);
    const path = shotOrder(listOfShot(now, id)!.id);
    run([[":remove-paragraphs-after", { path, paragraphs: [copy as Paragraph] }]]);
  }
  const counting = everySheet(state).filter((sheet) => sheet["shot-list"]?.some((id) => left.has(id)));
  for (const sheet of counting)
    run(changeFields(sheet, { "shot-list": sheet["shot-list"]!.filter((id) => !left.has(id)) }));
  return done;
}
