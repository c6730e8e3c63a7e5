import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { isInProgress } from "@client/shell/bars/toolbar-drafts";
import { type KnownDraft, useDraftsOf, useOpenScript } from "@client/shell/use-open-script";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { ProgressRing } from "@client/ui/displays/Progress";
import { useOpen } from "@client/ui/overlays/open-flag";
import type { MouseEvent } from "react";

function Chip({ draft: { id, description } }: { readonly draft: KnownDraft }) {
  const { dispatch, text } = useApp();
  const percent = useQuery(":ai.edits/percent-done", id) ?? 0;
  const message = text("ai-edits/in-progress", "Work in progress...");
  const click = ({ altKey }: MouseEvent) =>
    dispatch(
      altKey
        ? event(":drafts/toggle-archived", { "draft-id": id })
        : event(":notifications/flash", { message, emoji: "🔮" }),
    );
  return (
    <button type="button" className="ai-chip" onClick={click}>
      <ProgressRing
        noText
        radius={8}
        strokeWidth={2}
        fraction={percent / 100}
        colors={{ sweep: "violet" }}
        aria-label={message}
      />
      <span className="truncate">{description}</span>
    </button>
  );
}

const useMayAsk = (): boolean => {
  const isEnabled = useQuery(":ai/enabled?");
  const mayWrite = useQuery(":write-access?");
  const hasLearnt = useQuery(":settings/value", [":videos", ":watched", ":ai"]);
  return Boolean(isEnabled && mayWrite && hasLearnt);
};

function OutliningButton() {
  const { text } = useApp();
  if (!useMayAsk()) return null;
  return (
    <SecondaryButton
      small
      icon=":phosphor/sparkle"
      onClick={event(":sidebar-right/open", { tab: ":suggestions", "pin?": true })}
    >
      {text("ai-edits/outlining", "Get Outlining Suggestions")}
    </SecondaryButton>
  );
}

const mode = ":ai.edits.mode/live";

function LiveButton() {
  const { text } = useApp();
  const live = useQuery(":ai.edits/live-btn-state");
  const mayAsk = useMayAsk();
  const isOffered = useQuery(":feature-enabled?", ":ai-edits");
  if (live) {
    const finish = event(":ai.edits/start-fork", { mode, "open-merge?": true });
    return (
      <SecondaryButton
        small
        icon=":page/bolt"
        extraClass="ai-live"
        loading={live === ":fork-started"}
        onClick={finish}
      >
        {text("ai-edits/active", "Editing Active")}
      </SecondaryButton>
    );
  }
  if (!mayAsk || !isOffered) return null;
  return (
    <SecondaryButton small icon=":phosphor/sparkle" onClick={event(":ai.edits/start", { mode })}>
      {text("ai-edits/start-live", "Start Live Editor")}
    </SecondaryButton>
  );
}

/** In the editor's toolbar: the copies that the assistant is still writing, and what it can do here. */
export function EditsTools() {
  const script = useOpenScript();
  const openId = useQuery(":edited-draft/id");
  const isInDraft = useQuery(":topic")?.[0] === ":drafts";
  const isBoard = useOpen(":outline/board?");
  const running = useDraftsOf(script).filter((draft) => draft.id !== openId && isInProgress(draft));
  return (
    <>
      {running.map((draft) => (
        <Chip key={draft.id} draft={draft} />
      ))}
      {isInDraft && isBoard && <OutliningButton />}
      {isInDraft && !isBoard && openId === script?.["master-id"] && <LiveButton />}
    </>
  );
}
