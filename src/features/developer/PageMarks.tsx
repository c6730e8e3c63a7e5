import { useQuery } from "@client/core/views/view";
import { domPositionAtOffset, textBoxOf } from "@client/richtext/text-offsets";
import { lookup } from "@model/data";
import { useEffect } from "react";

export const TOP_PARAGRAPH = ":dev.debug/top-pid";
export const LINE_ENDS = ":dev.debug/p-lines";

const HIGHLIGHT = "model-line-ends";

function TopParagraph() {
  const id = useQuery(":page/window")?.["top-paragraph-id"];
  return id ? <style>{`#p${CSS.escape(id)} { outline: 2px solid var(--primary-40); }`}</style> : null;
}

/** The last character of every line as the analyzer has wrapped it, whatever the browser made of the text. */
function LineEnds() {
  const lines = useQuery(":analysis")?.lines;
  const ids = useQuery(":page/rendered-ids");
  useEffect(() => {
    const ranges = (ids ?? []).flatMap((id) => {
      const box = textBoxOf(id);
      let end = 0;
      return (lookup(lines, id) ?? []).flatMap((line) => {
        end += line.length;
        const [from, to] = [end - 1, end].map(
          (offset) => box && domPositionAtOffset(box, Math.max(0, offset)),
        );
        if (!from?.element || !to?.element) return [];
        const range = document.createRange();
        range.setStart(from.element, from.offset);
        range.setEnd(to.element, to.offset);
        return [range];
      });
    });
    CSS.highlights.set(HIGHLIGHT, new Highlight(...ranges));
    return () => void CSS.highlights.delete(HIGHLIGHT);
  }, [lines, ids]);
  return <style>{`::highlight(${HIGHLIGHT}) { background-color: var(--match); }`}</style>;
}

/** They stay while the developer tools are open. */
export const PageMarks = () => (
  <>
    {useQuery(":ui/toggled?", TOP_PARAGRAPH) && <TopParagraph />}
    {useQuery(":ui/toggled?", LINE_ENDS) && <LineEnds />}
  </>
);
