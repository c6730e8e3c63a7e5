/*
 * Outlines the paragraph that `:page/window` names as the top one, with a style rule for the
 * element `p` plus its id.
 */
import { useQuery } from "@client/core/views/view";

export const TOP_PARAGRAPH = ":dev.debug/top-pid";

function TopParagraph() {
  const id = useQuery(":page/window")?.["top-paragraph-id"];
  return id ? <style>{`#p${CSS.escape(id)} { outline: 2px solid var(--primary-40); }`}</style> : null;
}

/** It stays while the developer tools are open. */
export const PageMarks = () => (useQuery(":ui/toggled?", TOP_PARAGRAPH) ? <TopParagraph /> : null);
