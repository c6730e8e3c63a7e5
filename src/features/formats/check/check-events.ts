import { log } from "@client/core/errors/log";
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { regainCaretEvents } from "@client/editing/focus/caret-follows";
import { clearSelection, returnToCaret } from "@client/editing/focus/focus-events";
import { toText } from "@client/editing/scrolling/to-text";
import { equal, type Keyword } from "@model/data";
import { mainOrder } from "@model/document/paragraph";
import { checkFormat, type Issue, indexOfIssue, issueAt, issueToShow } from "@model/formats/format-check";
import { fixesOf, fixOperations } from "@model/formats/format-fixes";
import type { DocumentOperation } from "@model/operations/types";

type FormatCheck = {
  readonly "enabled?"?: boolean;
  readonly issues?: readonly Issue[];
  readonly current?: Issue | null;
  /** To be shown after the next check: the empty paragraph that a fix has inserted. */
  readonly pending?: Issue | null;
  readonly "from-fix?"?: boolean;
  /** No check has run since the last fix. */
  readonly "fixing?"?: boolean;
};

declare module "@client/core/state/state" {
  interface EditState {
    readonly "format-check"?: FormatCheck;
    /** The document's last change while the check is on, and how much could be redone after it. */
    readonly "format-check/change"?: { readonly id: string; readonly redos: number };
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":format-check/disable": null;
    ":format-check/re-check": null;
    ":format-check/changed": null;
    /** The pause after this change is over. */
    ":format-check/rested": { readonly "change-id": string };
    ":format-check/next-issue": { readonly "previous?"?: boolean };
    ":format-check/jump-to-current": null;
    ":format-check/fix-issue": { readonly "fix-id": Keyword };
    ":format-check/fix-from-shortcut": null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":format-check": () => FormatCheck | undefined;
  }
}

const path = [":edit", ":format-check"] as const;
const REST_MS = 300;
const recheck = event(":format-check/re-check");
const jump = event(":format-check/jump-to-current");

query(":format-check", () => path);

const checkOf = (state: State): FormatCheck => state.edit?.["format-check"] ?? {};
const changed = (state: State, changes: FormatCheck) => [setAt(path, { ...checkOf(state), ...changes })];

handle(":format-check/enable", ({ state }) => ({
  // Its card stands over the text.
  "dispatch-first": eventList(toText(state, { "keep-scroll?": true })),
  "apply-ops": [setAt(path, { "enabled?": true })],
  "dispatch-after": [recheck, jump],
}));

handle(":format-check/disable", () => ({ "apply-ops": [setAt(path, {})] }));

/** The issues as they are now. The one to show is the current one, else what came after it. */
function checkNow(state: State): { readonly issues: readonly Issue[]; readonly current: Issue | null } {
  const { issues: earlier = [], current, pending } = checkOf(state);
  const issues = checkFormat(state);
  const ahead = earlier.slice(Math.max(0, indexOfIssue(earlier, current)));
  return { issues, current: issueToShow(issues, pending ? [pending, ...ahead] : ahead) ?? null };
}

handle(":format-check/re-check", ({ state }) => {
  const before = checkOf(state);
  if (!before["enabled?"]) return;
  const now = checkNow(state);
  const moves = before["from-fix?"] && now.current && !equal(now.current, before.current);
  return {
    "apply-ops": changed(state, { ...now, pending: null, "from-fix?": false, "fixing?": false }),
    "dispatch-after": moves ? [jump] : [],
  };
});

afterChangesOf([[":document", ":paragraphs"], mainOrder], event(":format-check/changed"));

handle(":format-check/changed", ({ state, newId }) => {
  if (!checkOf(state)["enabled?"]) return;
  const change = { id: newId(), redos: state.edit?.history?.redos?.length ?? 0 };
  const isUndo = change.redos > (state.edit?.["format-check/change"]?.redos ?? 0);
  const rested = event(":format-check/rested", { "change-id": change.id });
  return {
    "apply-ops": [setAt([":edit", ":format-check/change"], change)],
    // The other operations of an undone step come first.
    dispatch: [isUndo ? { event: recheck, "delay-ms": 1 } : { event: rested, "delay-ms": REST_MS }],
  };
});

handle(":format-check/rested", ({ state }, { "change-id": id }) =>
  state.edit?.["format-check/change"]?.id === id ? { dispatch: [recheck] } : undefined,
);

handle(":format-check/next-issue", ({ state }, how) => {
  // The last check may be older than the writer's last word.
  const { issues, current } = checkNow(state);
  const isThere = equal(current, checkOf(state).current);
  const step = how?.["previous?"] ? -1 : 1;
  const next = isThere ? issues.at((indexOfIssue(issues, current) + step) % issues.length) : current;
  return { "apply-ops": changed(state, { issues, current: next ?? null }), "dispatch-after": [jump] };
});

handle(":format-check/jump-to-current", ({ state }) => {
  const id = checkOf(state).current?.["paragraph-id"];
  // The menu has taken the keyboard from the text.
  if (!id) return { "dispatch-after": eventList(returnToCaret(state)) };
  const focus = event(":focus/scroll-to", {
    "paragraph-id": id,
    "main?": true,
    "focus?": true,
    "conservative?": false,
  });
  // What is typed beside the text, as on the title page, may go away with its field.
  return { "leave-field": true, "dispatch-after": [focus] };
});

function insertedBlank(operations: readonly DocumentOperation[]): Issue | null {
  const [inserted] = operations.flatMap(([kind, params]) =>
    kind === ":insert-paragraphs-after" ? params.paragraphs : [],
  );
  return inserted ? issueAt(":blank-line", inserted.id) : null;
}

const warn = (id: string, details?: object): undefined =>
  void log.warn("editor.events.format-check", `:editor.events.format-check/${id}`, details);

handle(":format-check/fix-issue", ({ state }, { "fix-id": fixId }): Effects | undefined => {
  const { current, "fixing?": isFixing, "enabled?": isEnabled } = checkOf(state);
  if (isFixing) return warn("fix-before-recheck");
  if (!current) return warn("fix-issue-without-current", { "enabled?": isEnabled });
  // Somebody may have typed into the line that was blank.
  if (indexOfIssue(checkFormat(state), current) < 0) return { "dispatch-after": [recheck] };
  const operations = fixOperations(state, current, fixId);
  return {
    "dispatch-first": clearSelection(state),
    "document-ops": operations,
    "apply-ops": changed(state, { "from-fix?": true, "fixing?": true, pending: insertedBlank(operations) }),
    "dispatch-after": [...regainCaretEvents(state), recheck],
  };
});

handle(":format-check/fix-from-shortcut", ({ state }) => {
  const { current } = checkOf(state);
  const fix = current && fixesOf(current["issue-id"])[0];
  return fix ? { dispatch: [event(":format-check/fix-issue", { "fix-id": fix["fix-id"] })] } : undefined;
});
