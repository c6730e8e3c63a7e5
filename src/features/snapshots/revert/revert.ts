// Taking changes back from the comparison with the current version. The page shows the result at once; the
// service gets the operations one list at a time, each with the change that it builds on.

import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { action } from "@client/core/records/mutations";
import { type Topic, topic as topicOf } from "@client/core/routes/topics";
import { isChannelConnected, uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { Text } from "@client/core/views/translation";
import { focusedId } from "@client/editing/focus/focus-ops";
import { menuFlags } from "@client/editing/format-events";
import { selectedParts } from "@client/richtext/selected-paragraphs";
import { forgetSteps } from "@features/drafts/kept-steps";
import { lookup } from "@model/data";
import { withLaterCuts } from "@model/diff/later-cuts";
import { resetToDocumentOps } from "@model/diff/reset";
import { addsProblems, revertParagraphs } from "@model/diff/revert";
import { type Document, orderIds } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { applyDocumentOperations } from "@model/operations/applying/document-operations";
import { descriptions } from "@model/operations/description";
import type { DocumentOperation } from "@model/operations/types";
import { namesakeOps } from "@model/outline/namesakes";
import { showComparison } from "../compare/comparison";
import { type Branch, comparisonOps } from "../compare/state";
import { type OfSnapshot, snapshotDocument, snapshotRecord, topicDraftId, topicSnapshot } from "../records";
import { dateTimeText } from "../texts";

/**
 * The description names the snapshot that keeps the present text; it isn't the name of the one
 * that is gone back to.
 */
type Reset = OfSnapshot & { readonly description: string };

declare module "@client/core/records/mutations" {
  interface Mutations {
    /** Keeps the draft as a snapshot of this description, and gives it the text of the other. */
    ":revert-mode/reset": (reset: Reset) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":revert-mode/revert!": { readonly "paragraph-ids": readonly ParagraphId[] };
    ":revert-mode/revert-selected": null;
    ":revert-mode/revert-active": { readonly "force?"?: boolean };
    /** Asks about the hunk that starts with the paragraph; without one the question is withdrawn. */
    ":revert-mode/confirm-revert": { readonly "paragraph-id"?: ParagraphId; readonly "close?"?: boolean };
    /** `crossed?`: others have written since the comparison was made. */
    ":revert-mode/reverted": {
      readonly topic: Topic;
      readonly "change-id": number;
      readonly "crossed?": boolean;
    };
    ":revert-mode/refused": { readonly topic: Topic };
    ":revert-mode/?revert-all!": null;
    ":revert-mode/revert-all!": Reset;
    ":revert-mode/reset-done": null;
    ":revert-mode/reset-failed": null;
  }
}

/**
 * Empty where no hunk starts with this paragraph, so callers may pass null.
 */
const hunkIds = (state: State, id: ParagraphId | null | undefined): readonly ParagraphId[] =>
  lookup(state.edit?.snapshots?.["hunk-by-first-pid"], id ?? "")?.["paragraph-ids"] ?? [];

/**
 * `waiting` holds the state of the exchange: null when nothing is under way, an empty list while
 * the service works on what it got, and a filled one when more reverts were made meanwhile. Two
 * quick reverts go from null to [], then to [second], to [] again as the first answer sends the
 * second, and to null after the last answer.
 */
function sending(state: State, branch: Branch, ops: readonly DocumentOperation[]): Effects {
  // The last answer ends here with nothing left to send, and null lets the next revert go out
  // directly.
  if (ops.length === 0) return { "apply-ops": comparisonOps({ branch: { ...branch, waiting: null } }) };
  const id = state.edit?.draft?.id ?? "";
  const topic = topicOf(":drafts", id);
  // Who goes back and types at once would bring a line back from the text as they left it. Without a kept caret their
  // words don't wait for the newer one.
  const caret = lookup(state["kept-carets"], id);
  // An absent "read-at" counts and a null one doesn't, so the comparison has to be with undefined.
  // The draft must also be in the state, as the mark is set inside its record.
  const isAwaited = caret && caret["read-at"] === undefined && lookup(state.drafts, id);
  const outdated = isAwaited ? [setAt([":drafts", id, ":outdated?"], true)] : [];
  // The empty list has to be set together with the request, because it is what makes a further
  // revert wait. The service is told the change on which the operations build.
  return {
    "apply-ops": [...comparisonOps({ branch: { ...branch, waiting: [] } }), forgetSteps(id), ...outdated],
    backend: [[":revert-mode/revert!", { topic, "base-id": branch["change-id"], opss: [ops] }]],
  };
}

/** The reverted one is gone, and the place is between its neighbours. */
function steppingOn(state: State) {
  // 3 becomes 2.5, between 2 and the old 4, which has moved up to 3. 0 gives -0.5, and an unset or
  // negative index gives -1.
  const index = uiSetting(state, ":snapshots/diff-idx");
  return event(":ui/set-value", {
    setting: ":snapshots/diff-idx",
    value: typeof index === "number" && index >= 0 ? index - 0.5 : -1,
  });
}

handle(":revert-mode/revert!", ({ state, text }, { "paragraph-ids": ids }) => {
  if (!isChannelConnected(state))
    return {
      "apply-ops": [setAt([":edit", ":revert-mode?"], false)],
      dispatch: [
        event(":notifications/show", {
          kind: ":info",
          message: text("revert-mode/online-only", "Revert mode is only available online"),
        }),
      ],
    };
  const { branch, known, "base-snapshot-id": baseId } = state.edit?.snapshots ?? {};
  const base = snapshotDocument(state, baseId);
  if (!state.edit?.["revert-mode?"] || !branch || !base) return;
  // Works on the branch's document, which already contains the reverts that the service hasn't
  // answered yet, so several can be made in a row.
  const reverting = revertParagraphs(base, branch.document, orderIds(state), ids, known?.pairs);
  // These follow from the reverting operations, so they are applied to the reverted document and
  // stand after the others in the list that is sent.
  const names = namesakeOps({ ...state, document: branch.document }, reverting.ops);
  const ops = [...reverting.ops, ...names];
  const { document } = applyDocumentOperations({ document: reverting.document }, names);
  const reverted = { ...branch, document };
  // The page gets the new document whether or not the operations can go out yet. An empty
  // `waiting` is truthy and means that an answer is still due, so the operations are appended
  // then; with null they are sent at once. Sent earlier, they would name a change-id that the
  // outstanding answer is about to replace.
  return mergeEffects(
    {
      "dispatch-first": [
        event(":revert-mode/confirm-revert", { "close?": true }),
        event(":focus/blur"),
        event(":selection/clear"),
      ],
    },
    showComparison(state, base, document, known),
    branch.waiting
      ? { "apply-ops": comparisonOps({ branch: { ...reverted, waiting: [...branch.waiting, ...ops] } }) }
      : sending(state, reverted, ops),
    {
      "apply-ops": comparisonOps({ "current-hunk-id": null }),
      dispatch: [event(":ui/toggle-off", { flag: menuFlags.marks }), steppingOn(state)],
    },
  );
});

handle(":revert-mode/revert-selected", ({ state }) => {
  // With "macro?" set, the ids of all selected parts are taken, otherwise that of the focused
  // paragraph. With no focus the inner empty list is flattened away and no ids remain.
  const selected = state.edit?.selection?.["macro?"]
    ? selectedParts(state).map(([{ id }]) => id)
    : [focusedId(state) ?? []].flat();
  return { dispatch: [event(":revert-mode/revert!", { "paragraph-ids": selected })] };
});

handle(":revert-mode/revert-active", ({ state }, payload) => {
  const { "force?": isSure } = payload ?? {};
  const { "confirming-id": confirming, "current-hunk-id": current } = state.edit?.snapshots ?? {};
  // The hunk in question goes before the current one, so a confirmed revert hits what was asked
  // about even if the current one has moved.
  const id = confirming ?? current;
  if (!id) return;
  const next = isSure
    ? event(":revert-mode/revert!", { "paragraph-ids": hunkIds(state, id) })
    : event(":revert-mode/confirm-revert", { "paragraph-id": id });
  return { dispatch: [next] };
});

handle(":revert-mode/confirm-revert", ({ state }, payload) => {
  const { "paragraph-id": id = null } = payload ?? {};
  const before = state.edit?.snapshots?.["confirming-id"];
  if (!before && !id) return;
  const highlight = (first: ParagraphId | null | undefined, removes: boolean) =>
    event(":paragraphs/set-class", {
      "paragraph-ids": hunkIds(state, first),
      class: ["focus-white-highlight"],
      "remove?": removes,
    });
  // The old highlight goes before the new one comes; the other way round, asking again about the
  // same hunk would leave it without any. A null id gives an empty list of paragraphs.
  return {
    "apply-ops": comparisonOps({ "confirming-id": id }),
    "dispatch-after": [highlight(before, true), highlight(id, false)],
  };
});

/**
 * The comparison's topic has the draft in its third place and the answer's in its second:
 * [":snapshots/compare-current", "noon", "draft"] fits [":drafts", "draft"].
 */
const isAnswerFor = (state: State, topic: Topic): boolean =>
  state.topic?.[0] === ":snapshots/compare-current" && state.topic[2] === topic[1];

function compareAnew(state: State, kind: ":info" | ":warn", message: string): Effects {
  const notice = event(":notifications/show", {
    "notification-id": "revert",
    kind,
    message,
    "disappear-after": 6000,
  });
  // Whoever has left the comparison still gets the notice, but no page is loaded.
  const isComparing = state.topic?.[0] === ":snapshots/compare-current";
  return { dispatch: [notice, ...(isComparing ? [event(":snapshots/load", { topic: state.topic })] : [])] };
}

const notReverted = (text: Text) =>
  text(
    "revert-mode/not-reverted",
    "The draft has changed meanwhile, so your last revert was not applied. Please try again.",
  );

handle(
  ":revert-mode/reverted",
  ({ state, text }, { topic, "change-id": changeId, "crossed?": isCrossed }) => {
    const branch = state.edit?.snapshots?.branch;
    // The user may be on another page by now, and a `waiting` of null means that this comparison
    // expects no answer.
    if (!isAnswerFor(state, topic) || !branch?.waiting) return;
    // The answer's change becomes the base of the next list. Sending also settles an empty one,
    // which sets `waiting` back to null.
    if (!isCrossed) return sending(state, { ...branch, "change-id": changeId }, branch.waiting);
    // What waits was computed on a text without the others' changes, so it isn't sent.
    if (branch.waiting.length > 0) return compareAnew(state, ":warn", notReverted(text));
    return compareAnew(
      state,
      ":info",
      text("revert-mode/reverted", "Reverted. The comparison now also shows what was written meanwhile."),
    );
  },
);

handle(":revert-mode/refused", ({ state, text }) => compareAnew(state, ":warn", notReverted(text)));

/** Nothing when the reset would fail or damage the document. */
function trialReset(current: Document, target: Document): readonly DocumentOperation[] | undefined {
  try {
    // Tries the operations on the present document first, so that a bad result shows before the
    // user is asked. An empty list is a valid answer and means that nothing differs; undefined
    // stands for failure alone.
    const ops = resetToDocumentOps(current, withLaterCuts(target, current));
    return addsProblems(current, applyDocumentOperations({ document: current }, ops).document)
      ? undefined
      : ops;
  } catch {
    return undefined; // reported as a failed reset
  }
}

const warning = (message: string, report?: Readonly<Record<string, unknown>>) =>
  event(":notifications/show", { kind: ":warn", message, "contact-support?": true, report });

handle(":revert-mode/?revert-all!", ({ state, text }) => {
  const of = topicSnapshot(state.topic);
  const { branch, "revert-all-failed?": hasFailed } = state.edit?.snapshots ?? {};
  const [record, target] = [of && snapshotRecord(state, of), snapshotDocument(state, of?.["snapshot-id"])];
  if (!state.edit?.["revert-mode?"] || !of || !branch || !record || !target) return;
  const ops = trialReset(branch.document, target);
  // A failed trial is undefined here and passes on to the checks below.
  if (ops?.length === 0)
    return {
      dispatch: [
        event(":notifications/flash", {
          message: text("revert-mode/same", "Snapshots are already the same"),
          "disappear-after": 3000,
        }),
      ],
    };
  // Set by the first failure, whether of the trial or of the request. From then on the prompt
  // isn't offered, and the user is pointed to support instead.
  if (hasFailed)
    return {
      dispatch: [
        warning(
          text(
            "revert-mode/failed-again",
            "An error occurred while trying to reset. Try contacting support.",
          ),
        ),
      ],
    };
  if (!ops) return { dispatch: [event(":revert-mode/reset-failed")] };
  // A blank description counts as none: with Noon the kept text is called Pre-reset to “Noon”, and
  // with blanks alone the date and time stand there.
  const name = record.description?.trim() ? `“${record.description}”` : dateTimeText(record["taken-at"]);
  const kept = `Pre-reset to ${name}`;
  // The operations serve the prompt, as the list of what will change. The event that follows
  // carries the snapshot's ids and the new description, not the operations.
  const prompt = event(":ui.prompt/open", {
    message: text("revert-mode/confirm-reset", "Are you sure you want to revert your script to this state?"),
    "beta?": true,
    "info-kind": ":warn",
    info: [
      text("revert-mode/kept", "The present text is kept as a snapshot: %1", [kept]),
      ...(branch.document.production?.["page-lock-level"]
        ? [text("revert-mode/pages-locked", "Pages stay locked, with the layout that they have now.")]
        : []),
      ...descriptions(ops).map((words) => text(`operations/${words}`, words)),
    ],
    then: event(":revert-mode/revert-all!", { ...of, description: kept }),
  });
  return { dispatch: [prompt] };
});

handle(":revert-mode/revert-all!", (_, reset) => ({
  // The draft opens with the answer, and one writes on there.
  "hold-words": true,
  mutate: [
    {
      action: action(":revert-mode/reset", reset),
      "working-notice": true,
      then: event(":revert-mode/reset-done"),
      "on-error": event(":revert-mode/reset-failed"),
    },
  ],
}));

handle(":revert-mode/reset-done", ({ asked, text }) => {
  const id = topicDraftId(asked.topic);
  const notice = event(":notifications/flash", {
    message: text("revert-mode/done", "Draft reset"),
    emoji: "↺",
    "disappear-after": 3000,
  });
  // Without a draft in that topic nothing happens. The notice travels with the transition instead
  // of being dispatched beside it.
  return (
    id && {
      "apply-ops": [forgetSteps(id)],
      // In the text from before, the next word would bring back its line.
      dispatch: [
        event(":transition", { topic: topicOf(":drafts", id), "no-cache?": true, dispatch: [notice] }),
      ],
    }
  );
});

// Reached from a failed trial as well as from a failed request. The flag that it sets makes the
// next attempt with a difference end in the advice to contact support.
handle(":revert-mode/reset-failed", ({ state, text }) => {
  const { "snapshot-id": id, "base-snapshot-id": baseId } = state.edit?.snapshots ?? {};
  const report = {
    "error-msg": "revert-mode--revert-all-error",
    "snapshot-id": id,
    "base-snapshot-id": baseId,
  };
  return {
    "apply-ops": comparisonOps({ "revert-all-failed?": true }),
    dispatch: [warning(text("revert-mode/failed", "An error occurred while trying to reset."), report)],
  };
});
