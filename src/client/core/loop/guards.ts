import { entries, equal, getIn, type Path, remembered, setOf, type ValueSet } from "@model/data";
import { paragraphById } from "@model/document/paragraph";
import { fieldTextLength, LONGEST_TEXT } from "@model/document/paragraph-text";
import { toPathOperations } from "@model/operations/applying/document-operations";
import { exactOperations } from "@model/operations/making/exact-operations";
import { withOwnParams } from "@model/operations/own-params";
import { plainOperation } from "@model/operations/text/strip-change-marks";
import { isInsert } from "@model/operations/text/text-change";
import type { DocumentOperation, PathOperation } from "@model/operations/types";
import { type ActionId, TOO_WEAK } from "@model/sharing/rights";
import type { Level } from "@model/sharing/roles";
import type { MutationRequest } from "../records/mutate";
import { mayAct } from "../records/rights";
import type { EnvInfo, State } from "../state/state";
import { recordingOps } from "../state/undo-steps";
import { PathTree, touchedPath } from "../views/references";
import { pageWindowOpsOf } from "../window/page-window-ops";
import { branchRefusal } from "./branch-restrictions";
import type { Effects } from "./effects";
import { type AppEvent, type Events, event, type HandlerContext } from "./events";
import { mergeEffects } from "./merge-effects";

export type Guard = (context: HandlerContext, effects: Effects) => Effects;
type Operations = readonly DocumentOperation[];

export const isRemote = ([, params]: DocumentOperation): boolean => Boolean(params["remote?"]);

/** The writer's own operations. What co-writers did has happened: refusing it would part the documents. */
export const localOps = (effects: Effects): Operations =>
  (effects["document-ops"] || []).filter((operation) => !isRemote(operation));

const read = (state: State, ...path: Path): unknown => getIn(state, path);

export const addEvents = (
  effects: Effects,
  key: "dispatch" | "dispatch-after",
  added: readonly AppEvent[],
): Effects => (added.length === 0 ? effects : { ...effects, [key]: [...(effects[key] || []), ...added] });

const addPathOps = (effects: Effects, added: readonly PathOperation[]): Effects =>
  added.length === 0 ? effects : { ...effects, "apply-ops": [...(effects["apply-ops"] || []), ...added] };

/** Nothing of the event happens, except for changes of co-writers; the writer is told why. */
export function refuse(effects: Effects, notice: Events[":notifications/show"]): Effects {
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

/** A typed heading has changed its hidden card as well, so what could be done can be taken back. */
const guardBranch: Guard = (context, effects) => {
  const notice = isReplay(context.event) ? undefined : branchRefusal(context, localOps(effects));
  return notice ? refuse(effects, notice) : effects;
};

const LONG = 10_000;

/** Letters that are typed count for nothing. */
function makesTooLong(state: State, [kind, params]: DocumentOperation): boolean {
  if (kind === ":insert-paragraphs-after")
    return params.paragraphs.some(({ content }) => (content?.t.length ?? 0) > LONGEST_TEXT);
  if (kind !== ":change-content") return false;
  const added = params.change.reduce((sum, edit) => sum + (isInsert(edit) ? edit.i.length : 0), 0);
  if (added < LONG) return false;
  return added + fieldTextLength(paragraphById(state, params["paragraph-id"]), params.field) > LONGEST_TEXT;
}

/** The service would leave it out, and with it whatever is typed there until its answer comes. */
const guardLength: Guard = ({ state, text }, effects) =>
  localOps(effects).some((operation) => makesTooLong(state, operation))
    ? refuse(effects, {
        kind: ":error",
        message: text(
          "guards/too-long",
          "This text is too long for one paragraph. Please insert it in several parts.",
        ),
      })
    : effects;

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

/** Undoing and redoing move between the stacks themselves, and what brings a line back is nothing to undo. */
export const isReplay = ([id, payload]: AppEvent): boolean =>
  id === ":undo" || id === ":redo" || id === ":focus/write-on" || Boolean(getIn(payload, [":undo?"]));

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

/** What a view, such as that of a merge, can't take. */
const refusing: Guard[] = [guardReadonly, guardBranch, guardLength];
export const refuseEdits = (guard: Guard): void => void refusing.push(guard);

/** What follows an event or an edit that is let through, and may add edits of its own. */
const following: Guard[] = [];
export const followEvents = (guard: Guard): void => void following.push(guard);

/** In this order: what is refused is neither recorded nor watched. */
const guardsNow = (): readonly Guard[] => [
  ...refusing,
  guardRights,
  ...following,
  makeExact,
  stripChangeMarks,
  recordUndo,
  followAll,
  runWatchers,
];

/** What would happen in place of the writer's operations; nothing when they would pass. */
export function refusalOf(context: HandlerContext, operations: Operations): Effects | undefined {
  const asked: Effects = { "document-ops": operations };
  const guarded = refusing.reduce((effects, guard) => guard(context, effects), asked);
  return guarded["document-ops"] ? undefined : guarded;
}

/** What really runs of the effects that a handler returned. */
export function guardEffects(context: HandlerContext, effects: Effects): Effects {
  let guarded = effects;
  for (const guard of guardsNow()) guarded = guard(context, guarded);
  return guarded;
}
