import {
  entries,
  equal,
  getIn,
  type Keyword,
  lookup,
  type Path,
  remembered,
  setIn,
  setOf,
  ValueSet,
} from "@model/data";
import { emptyRichText } from "@model/document/rich-text";
import { sourceNameOps } from "@model/notes/source-names";
import { toPathOperations } from "@model/operations/document-operations";
import { exactOperations } from "@model/operations/exact-operations";
import { withOwnParams } from "@model/operations/own-params";
import { plainOperation } from "@model/operations/text/strip-change-marks";
import type { DocumentOperation, PathOperation } from "@model/operations/types";
import { namesakeOps } from "@model/outline/namesakes";
import { keptNameOps } from "@model/production/taggings";
import { type ActionId, TOO_WEAK } from "@model/sharing/rights";
import type { Level } from "@model/sharing/roles";
import type { MutationRequest } from "../records/mutate";
import { mayAct } from "../records/rights";
import { isChannelConnected, isMergeTopic, isMergeView } from "../state/accessors";
import type { EnvInfo, State } from "../state/state";
import { shownTranslationId } from "../state/translation-mode";
import { recordingOps } from "../state/undo-steps";
import { PathTree, touchedPath } from "../views/references";
import { pageWindowOpsOf } from "../window/page-window-ops";
import { branchRefusal } from "./branch-restrictions";
import type { Effects } from "./effects";
import { type AppEvent, type Events, event, type HandlerContext } from "./events";
import { mergeEffects } from "./merge-effects";

type Guard = (context: HandlerContext, effects: Effects) => Effects;
type Operations = readonly DocumentOperation[];

const isRemote = ([, params]: DocumentOperation): boolean => Boolean(params["remote?"]);

/** The writer's own operations. What co-writers did has happened: refusing it would part the documents. */
const localOps = (effects: Effects): Operations =>
  (effects["document-ops"] || []).filter((operation) => !isRemote(operation));

const read = (state: State, ...path: Path): unknown => getIn(state, path);

const addEvents = (
  effects: Effects,
  key: "dispatch" | "dispatch-after",
  added: readonly AppEvent[],
): Effects => (added.length === 0 ? effects : { ...effects, [key]: [...(effects[key] || []), ...added] });

const addPathOps = (effects: Effects, added: readonly PathOperation[]): Effects =>
  added.length === 0 ? effects : { ...effects, "apply-ops": [...(effects["apply-ops"] || []), ...added] };

/** Nothing of the event happens, except for changes of co-writers; the writer is told why. */
function refuse(effects: Effects, notice: Events[":notifications/show"]): Effects {
  const remote = (effects["document-ops"] || []).filter(isRemote);
  const told: Effects = { dispatch: [event(":notifications/show", notice)] };
  return remote.length === 0 ? told : { "document-ops": remote, ...told };
}

const guardReadonly: Guard = ({ state, text }, effects) =>
  (read(state, ":edit", ":readonly?") || read(state, ":edit", ":forking?")) && localOps(effects).length > 0
    ? refuse(effects, {
        kind: ":error",
        "report?": true,
        message: text("guards/read-only", "Insufficient rights to edit this document"),
      })
    : effects;

const stopTableRead: Guard = ({ state }, effects) => {
  const status = read(state, ":edit", ":table-read", ":play-status");
  if (status !== ":loading" && status !== ":playing") return effects;
  return localOps(effects).some(([, params]) => !params["table-read-op?"])
    ? addEvents(effects, "dispatch", [event(":table-read/stop", { "soft?": true })])
    : effects;
};

const guardBranch: Guard = (context, effects) => {
  const notice = branchRefusal(context, localOps(effects));
  return notice ? refuse(effects, notice) : effects;
};

/** As if the service had refused: whoever asked hears of it, or else the writer. */
const refusedByRights = ({ queue: _, ...request }: MutationRequest): AppEvent =>
  event(":mutate/error", {
    ...request,
    "error-notice": { "notification-id": ":rights/refused", ...request["error-notice"] },
    reply: { status: 422, response: { "backend.mutations/error": TOO_WEAK } },
  });

const mutationsIn = (events: readonly unknown[]): readonly MutationRequest[] =>
  // Safe: an event has the payload of its id.
  events.flatMap((each) =>
    Array.isArray(each) && each[0] === ":mutate" ? [each[1] as MutationRequest] : [],
  );

/** What the service would refuse isn't sent, and nothing is shown that would have to be taken back. */
const guardRights: Guard = ({ state, event: handled }, effects) => {
  const asked = [...mutationsIn([handled, ...(effects.dispatch || [])]), ...(effects.mutate || [])];
  const refused = asked.filter(
    ({ action: [id, params] }) => mayAct(state, id as ActionId, params as Level) === false,
  );
  return refused.length === 0 ? effects : { dispatch: refused.map(refusedByRights) };
};

const restrictedInTranslation: ReadonlySet<Keyword> = new Set([":paragraphs/move", ":merge", ":split"]);

/** A translation stands beside each paragraph, so a paragraph's text can't move into another one. */
const guardTranslation: Guard = ({ state, text, event: handled }, effects) => {
  const id = shownTranslationId(state);
  const operations = effects["document-ops"] || [];
  if (!id || operations.length === 0) return effects;
  const local = localOps(effects);
  if (
    local.some((operation) => restrictedInTranslation.has(operation[0]) || dropsTranslation(operation, id))
  ) {
    return refuse(effects, {
      kind: ":warn",
      message: text(
        "guards/translation",
        "Some editing operations are restricted in translation mode. Use Enter at the end of paragraphs or Backspace when empty instead.",
      ),
      "disappear-after": 5000,
      report: { "error-msg": "translation-mode--restricted-operation", event: handled, ops: local },
    });
  }
  return { ...effects, "document-ops": operations.map((operation) => withTranslation(operation, id)) };
};

/** Backspace in an empty original would take the translation beside it along. */
function dropsTranslation([kind, params]: DocumentOperation, id: string): boolean {
  if (kind !== ":remove-paragraphs-after" || params["undo?"] || params.paragraphs.length !== 1) return false;
  const [paragraph] = params.paragraphs;
  return !paragraph?.content?.t.trim() && Boolean(lookup(paragraph?.translations, id)?.t);
}

function withTranslation(operation: DocumentOperation, id: string): DocumentOperation {
  const [kind, params] = operation;
  if (kind !== ":insert-paragraphs-after" || isRemote(operation) || params["only-refs?"]) return operation;
  const paragraphs = params.paragraphs.map((paragraph) =>
    lookup(paragraph.translations, id) ? paragraph : setIn(paragraph, [":translations", id], emptyRichText),
  );
  return [kind, { ...params, paragraphs }];
}

const orderChanges: ReadonlySet<Keyword> = new Set([
  ":remove-paragraphs-after",
  ":paragraphs/move",
  ":merge",
  ":split",
  ":insert-paragraphs-after",
]);

/** The merge view compares paragraph by paragraph: texts may change there, their order may not. */
const guardMergeView: Guard = ({ state, text, event: handled }, effects) => {
  if (!isMergeTopic(state)) return effects;
  const operations = localOps(effects);
  if (!isMergeView(state) && operations.length > 0)
    return refuse(effects, {
      kind: ":error",
      message: text("guards/preview", "The preview can't be edited"),
      "disappear-after": 5000,
    });
  // This view has no outbox, and only text changes have a way to the service.
  const isLost = ([kind]: DocumentOperation) =>
    !orderChanges.has(kind) && (kind !== ":change-content" || !isChannelConnected(state));
  if (operations.some(isLost)) {
    const message = text(
      "guards/merge-text",
      "Only text can be changed in merge view, and only while connected",
    );
    return refuse(effects, { kind: ":error", message, "disappear-after": 5000 });
  }
  return operations.some(([kind]) => orderChanges.has(kind))
    ? refuse(effects, {
        kind: ":error",
        message: text("guards/merge-order", "Can't add/remove paragraphs in merge view"),
        "disappear-after": 5000,
        report: { "error-msg": "merge--paragraph-order-change", event: handled, ops: operations },
      })
    : effects;
};

const followTour: Guard = ({ state, event: handled }, effects) => {
  const awaited = read(state, ":ui", ":skills", ":current", ":step", ":event", 0);
  return awaited === handled[0]
    ? addEvents(effects, "dispatch", [event(":skills/next-step", { event: handled })])
    : effects;
};

const skillsByEvent = new Map<Keyword, Set<Keyword>>();

/** Whoever handles this event has shown the skill. */
export function awardSkill(eventId: Keyword, skill: Keyword): void {
  skillsByEvent.set(eventId, (skillsByEvent.get(eventId) ?? new Set()).add(skill));
}

const awardSkills: Guard = ({ state, event: handled }, effects) => {
  const skills = skillsByEvent.get(handled[0]);
  if (!skills) return effects;
  const acquired = read(state, ":current-account", ":settings", ":skills", ":acquired");
  const has = (skill: Keyword) => acquired instanceof ValueSet && acquired.has(skill);
  const added = [...skills].filter((skill) => !has(skill));
  return addEvents(
    effects,
    "dispatch",
    added.map((skill) => event(":skills/acquire", { "skill-id": skill })),
  );
};

/** Undoing and redoing move between the stacks themselves. */
const isReplay = ([id, payload]: AppEvent): boolean =>
  id === ":undo" || id === ":redo" || Boolean(getIn(payload, [":undo?"]));

const renameTogether: Guard = ({ state, event: handled }, effects) => {
  const operations = localOps(effects);
  if (operations.length === 0 || isMergeTopic(state) || isReplay(handled)) return effects;
  const added = [
    ...namesakeOps(state, operations),
    ...keptNameOps(state, operations),
    ...sourceNameOps(state, operations),
  ];
  // The writer's own stays the last one: there the caret is, also after an undo.
  return added.length === 0 ? effects : { ...effects, "document-ops": [...added, ...operations] };
};

/** Undo and co-writers need more of an operation than most handlers say. */
const makeExact: Guard = ({ state }, effects) => {
  const operations = effects["document-ops"] || [];
  if (operations.length === 0 || operations.some(isRemote)) return effects;
  return { ...effects, "document-ops": exactOperations(state, operations) };
};

/** The open document may carry change marks, and exact operations quote it. No edit may. */
const stripChangeMarks: Guard = (_, effects) => {
  const operations = effects["document-ops"] || [];
  if (operations.length === 0 || operations.some(isRemote)) return effects;
  return { ...effects, "document-ops": operations.map(plainOperation) };
};

/** Choosing what is chosen already is no step, and leaves what can be redone. */
const changesNothing = ([kind, params]: DocumentOperation): boolean =>
  kind === ":set-fields" && !params.unset?.length && equal(params.to, params.from);

const recordUndo: Guard = ({ state, event: handled, now }, effects) => {
  const operations = localOps(effects).map(withOwnParams);
  if (operations.every(changesNothing) || isReplay(handled)) return effects;
  return addPathOps(effects, recordingOps(state, operations, now));
};

type EditFollower = (
  context: HandlerContext,
  operations: Operations,
  effects: Effects,
) => Effects | undefined;
const followers: EditFollower[] = [];

/**
 * Registers what moves along with every edit, whoever makes it and by whatever way. The state is that before the
 * operations; what the handler says itself about the same places holds.
 */
export const followEdits = (follower: EditFollower): void => void followers.push(follower);

const followAll: Guard = (context, effects) => {
  const operations = effects["document-ops"] || [];
  if (operations.length === 0) return effects;
  const followed = followers.flatMap((follow) => follow(context, operations, effects) ?? []);
  const withOrder = addPathOps(effects, pageWindowOpsOf(context.state, operations));
  return followed.length === 0 ? withOrder : mergeEffects(...followed, withOrder);
};

type Watchers = EnvInfo["path-watchers"];
type WatchTree = PathTree<ValueSet<AppEvent>>;

/** The watchers by their paths; it is asked after every event, and they hardly ever change. */
const watchTreeOf = remembered((watchers: NonNullable<Watchers>): WatchTree => {
  const tree: WatchTree = new PathTree();
  for (const [path, events] of entries(watchers)) tree.at(path).value = events;
  return tree;
});

const watchersFrom = (node: WatchTree): readonly AppEvent[] => [
  ...(node.value ?? []),
  ...[...node.children.values()].flatMap(watchersFrom),
];

/** Who watches the changed place, one above or one below it. */
function watchersOf(tree: WatchTree, changed: Path): readonly AppEvent[] {
  const above: AppEvent[] = [];
  let node = tree;
  for (const segment of changed) {
    if (node.value) above.push(...node.value);
    const next = node.child(segment);
    if (!next) return above;
    node = next;
  }
  return [...above, ...watchersFrom(node)];
}

/** Events that follow every change of certain places, such as the rebuilding of an index. */
const runWatchers: Guard = ({ state }, effects) => {
  const watchers = state["env-info"]?.["path-watchers"];
  if (!watchers) return effects;
  const tree = watchTreeOf(watchers);
  const due = [
    ...(effects["apply-ops"] || []),
    ...(effects["document-ops"] || []).flatMap((operation) => toPathOperations(operation)),
  ].flatMap((operation) => watchersOf(tree, touchedPath(operation)));
  return due.length === 0 ? effects : addEvents(effects, "dispatch-after", [...setOf(due)]);
};

/** In this order: what is refused is neither recorded nor watched. */
const guards: readonly Guard[] = [
  guardReadonly,
  stopTableRead,
  guardBranch,
  guardTranslation,
  guardMergeView,
  guardRights,
  followTour,
  awardSkills,
  renameTogether,
  makeExact,
  stripChangeMarks,
  recordUndo,
  followAll,
  runWatchers,
];

/** What would happen in place of the writer's operations; nothing when they would pass. */
export function refusalOf(context: HandlerContext, operations: Operations): Effects | undefined {
  const asked: Effects = { "document-ops": operations };
  const guarded = [guardReadonly, guardBranch, guardTranslation, guardMergeView].reduce(
    (effects, guard) => guard(context, effects),
    asked,
  );
  return guarded["document-ops"] ? undefined : guarded;
}

/** What really runs of the effects that a handler returned. */
export function guardEffects(context: HandlerContext, effects: Effects): Effects {
  let guarded = effects;
  for (const guard of guards) guarded = guard(context, guarded);
  return guarded;
}
