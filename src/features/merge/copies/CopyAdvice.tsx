/*
 * Shows two paragraphs of advice on what a branch copy is for, each with a phrase in bold, and
 * exports the key under which that advice is remembered as read.
 */
import { useApp } from "@client/core/views/view";

/**
 * `copy-events.ts` skips its question once this key is marked as seen.
 */
export const COPY_ADVICE = ":branch-copy/info";

export function CopyAdvice() {
  const { text } = useApp();
  return (
    <div className="flex-col gap2">
      <p>
        {text("branch-copy/info-copy-prefix", "Branch copies are for ")}
        <b>{text("branch-copy/info-copy-emphasis", "alternate edits you may or may not use")}</b>
        {". "}
        {text(
          "branch-copy/info-snapshot",
          "If you want to file a draft of your script, create a Snapshot instead.",
        )}
      </p>
      <p>
        <b>{text("branch-copy/info-temporary-emphasis", "Don't keep branches going forever")}</b>
        {". "}
        {text(
          "branch-copy/info-temporary",
          "They are temporary workspaces. Keep it focused to a specific task (like an edit pass or scene rewrite) and then merge.",
        )}
      </p>
    </div>
  );
}
