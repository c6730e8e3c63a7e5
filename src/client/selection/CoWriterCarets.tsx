import { useQuery } from "@client/core/views/view";
import type { CoWriterPlace } from "@client/editing/focus/co-writer-places";
import { caretRect, textBoxOf } from "@client/richtext/text-offsets";
import { themeColor } from "@client/ui/styles/colors";
import { values } from "@model/data";
import { fieldTextLength } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { type CSSProperties, useLayoutEffect, useRef } from "react";
import "./selection.css";

type Props = CoWriterPlace & { readonly id: ParagraphId; readonly caret: number };

function Caret({ id, account, color, field, caret }: Props) {
  const name = useQuery(":account-info", account)?.name;
  const paragraph = useQuery(":paragraph-raw", id);
  const surface = useQuery(":page/surface");
  const pages = useQuery(":analysis/page-entries", id);
  const element = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: text, layout and page breaks move the place
  useLayoutEffect(() => {
    const place = () => {
      const box = textBoxOf(id, field);
      // They may be in a translation that isn't shown here.
      if (element.current) element.current.hidden = !box;
      const frame = element.current?.offsetParent?.getBoundingClientRect();
      if (!box || !frame || !element.current) return;
      const { left, top, height } = caretRect(box, Math.min(caret, fieldTextLength(paragraph, field)));
      Object.assign(element.current.style, {
        left: `${left - frame.left}px`,
        top: `${top - frame.top}px`,
        height: `${height}px`,
      });
    };
    place();
    // Until its font has come the text is wider or narrower.
    document.fonts.addEventListener("loadingdone", place);
    return () => document.fonts.removeEventListener("loadingdone", place);
  }, [id, field, caret, paragraph, surface, pages]);
  const colors = {
    "--co-writer": `var(--collab-${themeColor(color)})`,
    "--co-writer-face": `var(--face-${themeColor(color)})`,
  };
  return (
    <div ref={element} className="co-writer-caret" style={colors as CSSProperties} aria-hidden>
      {name && (
        // Drawn anew with each move, which shows it for a moment.
        <span key={caret} className="co-writer-name">
          {name.split(" ")[0]}
        </span>
      )}
    </div>
  );
}

/** The carets of the co-writers who are in this paragraph. */
export function CoWriterCarets({ id }: { readonly id: ParagraphId }) {
  return Array.from(values(useQuery(":collab/cursors", id)), ({ caret, ...place }) =>
    caret === undefined ? null : <Caret key={place.account} {...place} id={id} caret={caret} />,
  );
}
