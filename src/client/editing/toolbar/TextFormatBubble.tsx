import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { followSight } from "@client/core/window/sight";
import { textBoxOf } from "@client/richtext/text-offsets";
import { OverlayLayer } from "@client/ui/overlays/OverlayLayer";
import { boxAt, positionAtAnchor } from "@client/ui/overlays/position";
import { classes } from "@client/ui/styles/colors";
import type { ParagraphId } from "@model/document/rich-text";
import { type ReactNode, useLayoutEffect, useMemo, useRef } from "react";
import { menuFlags } from "../format-events";
import { EditWithAi } from "./EditWithAi";
import { ColorPalette, FormatButtons } from "./FormatButtons";
import { LinkPreview, ParagraphLinkMenu } from "./LinkMenu";
import {
  ClipboardButtons,
  CommentButton,
  InsertButton,
  MarksButton,
  MarksMenu,
  useHasMarks,
  useMayComment,
} from "./selection-tools";
import { Bar, Groups, Tool } from "./Tool";

const GAP = 6;
/** How far the bubble begins before the selection. */
const OVERHANG = 25;

export function AtSelection({
  children,
  className,
}: {
  readonly children: ReactNode;
  readonly className?: string;
}) {
  const { text } = useApp();
  const { "paragraph-id": id, field, "selection-pos": rect, "down?": isBelow } = useQuery(":tfm") ?? {};
  const bar = useRef<HTMLDivElement>(null);
  const textTop = () => (id ? textBoxOf(id, field)?.getBoundingClientRect().top : undefined);
  // biome-ignore lint/correctness/useExhaustiveDependencies: where the text stood when the selection was measured
  const measuredAt = useMemo(textTop, [rect]);
  // After every drawing, since what the bubble holds decides its width.
  useLayoutEffect(() => {
    const place = () => {
      const scrolled = measuredAt === undefined ? 0 : (textTop() ?? measuredAt) - measuredAt;
      const anchor = rect ? boxAt(rect.left - OVERHANG, rect.top + scrolled) : id && textBoxOf(id, field);
      const [anchorCorner, corner] =
        isBelow && !rect ? (["bottom left", "top left"] as const) : (["top left", "bottom left"] as const);
      positionAtAnchor(anchorCorner, corner, anchor || null, bar.current, [0, -GAP], { keepInWindow: true });
    };
    place();
    return followSight(window, place);
  });
  return (
    <Bar
      ref={bar}
      className={classes("is-floating", className)}
      role="toolbar"
      aria-label={text("format/bubble", "Text format")}
    >
      {children}
    </Bar>
  );
}

function FootnoteMenu({ id }: { readonly id: ParagraphId }) {
  const { text } = useApp();
  const label = useQuery(":paragraph-raw", id)?.content?.t || text("footnote", "Footnote");
  const isMerge = useQuery(":topic")?.[0] === ":merge";
  // A merge has no place beside its text where the footnotes could open.
  if (isMerge) return <p className="format-link is-whole">{label}</p>;
  const open = event(":notes/select", { id: ":footnote", "focus-paragraph-id": id });
  return (
    <Tool
      icon=":format/footnote"
      size={12}
      className="format-link"
      label={label}
      caption={label}
      onClick={open}
    />
  );
}

function MainRow() {
  const hasAi = useQuery(":ai/enabled?");
  const mayWrite = useQuery(":write-access?");
  const isDocument = useQuery(":plumetta?");
  const hasMarks = useHasMarks();
  const isMerge = useQuery(":merge/view?");
  const mayComment = useMayComment();
  return (
    <Groups>
      {mayWrite && <FormatButtons noUpperCase={isDocument} />}
      <ClipboardButtons />
      {hasMarks && <MarksButton />}
      {isDocument && mayWrite && <InsertButton what="footnote" />}
      {isDocument && mayWrite && hasAi && <EditWithAi />}
      {mayComment && !isMerge && <CommentButton />}
    </Groups>
  );
}

function OpenBubble() {
  const { text } = useApp();
  const tfm = useQuery(":tfm");
  const isPopup = useQuery(":settings/popup-format-palette?");
  const showsColors = useQuery(":ui/toggled?", menuFlags.colors);
  const showsMarks = useQuery(":ui/toggled?", menuFlags.marks);
  const editsLink = useQuery(":ui/toggled?", menuFlags.link);
  // A review has no bar below the page that could begin a comment.
  const isReview = useQuery(":review?");
  const hasTools = (isPopup || isReview) && tfm?.document && (tfm["macro?"] || Boolean(tfm.length));
  const content = (): ReactNode => {
    if (hasTools && showsColors) {
      const back = event(":ui/toggle-off", { flag: menuFlags.colors });
      return (
        <>
          <ColorPalette />
          <Tool icon=":ui/close" label={text("close", "Close")} onClick={back} />
        </>
      );
    }
    if (!editsLink && tfm?.["paragraph-link"]) return <ParagraphLinkMenu id={tfm["paragraph-link"]} />;
    if (!editsLink && tfm?.link) return <LinkPreview link={tfm.link} />;
    // A reviewer reads it at its marker.
    if (tfm?.footnote && !isReview) return <FootnoteMenu id={tfm.footnote} />;
    return hasTools && (showsMarks ? <MarksMenu /> : <MainRow />);
  };
  const shown = content();
  return (
    shown && (
      <OverlayLayer>
        <AtSelection>{shown}</AtSelection>
      </OverlayLayer>
    )
  );
}

/** Floats over the selection: where a link leads, and the formats for writers who keep no fixed toolbar. */
export function TextFormatBubble() {
  const isOpen = useQuery(":tfm/open?");
  const isSelecting = useQuery(":selection/selecting?");
  const isNarrow = useQuery(":window/narrow?");
  const isInProduction = useQuery(":production/mode-open?");
  return isOpen && !isSelecting && !isNarrow && !isInProduction ? <OpenBubble /> : null;
}
