import { useApp, useQuery } from "@client/core/views/view";
import type { Paragraph } from "@model/document/paragraph";

type Props = { readonly paragraph: Paragraph; readonly placeholder: string | undefined };

/** What a key would do in the empty paragraph, until the writer has used it once. */
export function TypingHint({ paragraph, placeholder }: Props) {
  const { text } = useApp();
  const { kind } = paragraph;
  const { isTouch, isNarrow, isDocument } = useQuery(":page/surface");
  const isFocusMode = useQuery(":focus-mode?");
  const hasNoTab = isTouch && isNarrow;
  const isKnown = useQuery(":ui/seen?", [":tabbed", kind]);
  if (placeholder !== undefined) {
    const completes = isDocument && paragraph["beat-id"] && placeholder !== text("untitled", "Untitled");
    return completes ? (
      <span className="typing-hint is-below">{text("page/tab-to-complete", "Tab to complete →")}</span>
    ) : null;
  }
  if (isKnown || isFocusMode || (kind !== ":action" && kind !== ":character")) return null;
  const key = hasNoTab ? text("page/double-space", "Double Space") : "Tab";
  return (
    <span className="typing-hint" aria-hidden>
      {kind === ":action" ? ` ${key} →` : ` ← ${key}`}
    </span>
  );
}
