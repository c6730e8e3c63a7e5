import { useApp, useQuery } from "@client/core/views/view";
import { surfaceStyle } from "@client/page/paragraphs/paragraph-box";
import { Icon } from "@client/ui/icons/Icon";
import { usePlaceName } from "@client/ui/kept-places";
import { WindowedList } from "@client/ui/lists/WindowedList";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import {
  childOrder,
  type Document,
  mainOrder,
  orderParagraphs,
  type Paragraph,
} from "@model/document/paragraph";
import type { SubdocId } from "@model/merge/comparison";
import type { Entry } from "@model/merge/one-order";
import { memo, useMemo } from "react";
import type { Review } from "../flow/review";
import { SHEET } from "../flow/state";
import { ComparedRow, ComparedText } from "./ComparedRow";
import { SubdocTitle, useCopyName } from "./Subdocs";

type Props = { readonly review: Review; readonly subdocId: SubdocId; readonly isSplit: boolean };

function SplitHeader({ subdocId }: Pick<Props, "subdocId">) {
  const { text } = useApp();
  const sides = [
    [":phosphor/file-text", text("main-draft", "Main Draft")],
    [":phosphor/copy-simple", useCopyName()],
  ] as const;
  return (
    <header className="split-header">
      {sides.map(([icon, name]) => (
        <h2 key={icon}>
          <Icon icon={icon} size={16} />
          <span className="truncate">
            {subdocId && <SubdocTitle id={subdocId} />}
            {subdocId ? ` [${name}]` : name}
          </span>
        </h2>
      ))}
    </header>
  );
}

const listProps = { refId: SHEET, estimatedHeight: 40, paddingTop: "1rem", paddingBottom: "8rem" };
const entryKey = ({ id, path, isDuplicate }: Entry) => `${id} ${path.at(-1)} ${Boolean(isDuplicate)}`;
const paragraphKey = ({ id }: Paragraph) => id;

function Comparison({ review, subdocId, isSplit }: Props) {
  const hunks = review.hunks.get(subdocId);
  const byParagraph = useMemo(
    () => new Map(hunks?.flatMap((hunk) => hunk["paragraph-ids"].map((id) => [id, hunk]))),
    [hunks],
  );
  return (
    <WindowedList
      {...listProps}
      placeName={usePlaceName(`merge ${subdocId}`)}
      items={review.comparison.subdocs.get(subdocId)?.entries ?? []}
      itemKey={entryKey}
      itemView={(_, entry) => (
        <ComparedRow entry={entry} review={review} hunk={byParagraph.get(entry.id)} isSplit={isSplit} />
      )}
    />
  );
}

/** A sub-document that the result lacks is read from the versions. */
function Preview({ review: { versions, comparison }, subdocId }: Props) {
  const merged = useQuery(":document");
  const field = comparison.subdocs.get(subdocId)?.isAlternates ? ":alts" : ":paragraph-order";
  const path = subdocId ? childOrder(subdocId, field) : mainOrder;
  const holds = (each: Document | undefined) => !subdocId || lookup(each?.paragraphs, subdocId);
  const document = [merged, versions.branch, versions.base].find(holds);
  return (
    <WindowedList
      {...listProps}
      placeName={usePlaceName(`preview ${subdocId}`)}
      items={orderParagraphs({ document }, path)}
      itemKey={paragraphKey}
      itemView={(_, paragraph) => (
        <div className="merge-cell is-plain">
          <ComparedText paragraph={paragraph} path={path} isStatic />
        </div>
      )}
    />
  );
}

export const Sheet = memo(function Sheet({ isPreview, ...props }: Props & { readonly isPreview: boolean }) {
  const { text } = useApp();
  const surface = useQuery(":page/surface");
  const fontClass = useQuery(":layout/font-class");
  // The breakdown is no text that could be shown as it will be.
  const Body = isPreview && props.subdocId !== ":production" ? Preview : Comparison;
  return (
    <main
      aria-label={text("document", "Document")}
      className={classes(
        "merge-sheet page",
        fontClass,
        surface.changeMarks?.slice(1),
        props.isSplit && "is-split",
      )}
      style={surfaceStyle(surface)}
    >
      {props.isSplit && <SplitHeader subdocId={props.subdocId} />}
      <Body key={props.subdocId} {...props} />
    </main>
  );
});
