import { useQuery } from "@client/core/views/view";
import { charsPerLine } from "@model/document/lines/paragraph-lines";
import type { Paragraph } from "@model/document/paragraph";
import { useState } from "react";

export const LINE_DEBUG = ":dev.debug/p-lines";

/** For developers: lays the analysed lines over the browser's, so that a line which breaks elsewhere shows. */
export function LineDebug({ paragraph }: { readonly paragraph: Paragraph }) {
  const { format, layout } = useQuery(":page/surface");
  const lines = useQuery(":analysis/lines", paragraph.id) ?? [];
  const [width, setWidth] = useState(0);
  const inches =
    (format.page["max-chars"] / 10) * (layout?.["squish-ratio"] ?? 1) * (layout?.["zoom-ratio"] ?? 1);
  return (
    <div
      className="line-debug"
      ref={(box) => void (box && setWidth(Math.round(box.getBoundingClientRect().width)))}
    >
      <small>{`${charsPerLine(paragraph, format)}ch / ${inches.toFixed(2)}in (${width}px)`}</small>
      {lines.join("\n")}
    </div>
  );
}
