// One paragraph of the comparison: the main draft's version on the left, the copy's on the right.
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { ParagraphBlock } from "@client/page/paragraphs/ParagraphBlock";
import { ParagraphField } from "@client/page/paragraphs/ParagraphField";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import { paragraphFormat } from "@model/document/document-format";
import { listNumbers } from "@model/document/list-numbers";
import type { OrderPath, Paragraph } from "@model/document/paragraph";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { asRead, markedParagraph } from "@model/merge/comparison";
import { decidedAction, isSeparable, type MergeAction } from "@model/merge/decisions";
import type { Entry } from "@model/merge/one-order";
import { ownerOf } from "@model/merge/places";
import { type CSSProperties, memo, type ReactNode, useMemo } from "react";
import type { Review, ReviewedHunk } from "../flow/review";
import { conflictSides, DecisionButton, type Verdict, VerdictIcon } from "./Decision";
import { useCopyName } from "./Subdocs";

type TextProps = {
  readonly paragraph: Paragraph;
  readonly path: OrderPath;
  readonly isStatic: boolean;
  readonly isCompact?: boolean;
};

/** Notes and cards have a title above their text, or nothing else. */
export function ComparedText({ paragraph, path, isStatic, isCompact }: TextProps) {
  const { text } = useApp();
  const isContainer = paragraph.kind === ":document/note" || paragraph.kind === ":stash-item";
  const isWhole = paragraph.kind === ":reference" || path[1] === ":production";
  const scenes = lookup(useQuery(":document/format").elements, ":scene");
  const number = paragraph["scene-number"];
  return (
    <>
      {number && <span className="compared-number">{formatSceneNumber(number, scenes)}</span>}
      {paragraph.title && (
        <div className="paragraph compared-title">
          <ParagraphField orderPath={path} paragraph={paragraph} field=":title" isStatic />
        </div>
      )}
      {paragraph.kind === ":stash-item" && !paragraph.title && (
        <div className="paragraph compared-title">
          {paragraph["stash-title"] || text("untitled", "Untitled")}
        </div>
      )}
      {!isContainer && (
        <ParagraphBlock
          id={paragraph.id}
          orderPath={path}
          paragraph={paragraph}
          isStatic={isStatic || Boolean(paragraph.title) || isWhole}
          isCompact={isCompact}
          className={classes(paragraph.del && "changemark-del", paragraph.ins && "changemark-ins")}
        />
      )}
    </>
  );
}

type RowProps = {
  readonly entry: Entry;
  readonly review: Review;
  readonly hunk: ReviewedHunk | undefined;
  readonly isSplit: boolean;
};

/**
 * Under an id of its own, so that the caret, selections and deletions of the copy's side stay there. Where the main
 * draft has nothing, what it removed or moved away stands struck through.
 */
function useMainParagraph(
  { id, path, inMain = true }: Pick<Entry, "id" | "path"> & Partial<Entry>,
  { versions, comparison }: Review,
): Paragraph | undefined {
  const [before, now] = [lookup(versions.base.paragraphs, id), lookup(versions.main.paragraphs, id)];
  const isHere = now && (inMain || !before || comparison.kinds.get(id) === ":move");
  const order = listNumbers(now ? versions.main : versions.base, path).get(id);
  return useMemo(() => {
    const marked = isHere
      ? markedParagraph(before, now, true)
      : before && { ...asRead(before), del: true as const };
    return marked && { ...marked, id: `main-${id}`, "list-order": order };
  }, [before, now, isHere, id, order]);
}

type PartProps = Pick<Entry, "id" | "path"> & { readonly review: Review; readonly isCompact: boolean };

/** What would go with the line above. */
function MainPart({ review, isCompact, ...place }: PartProps) {
  const { text } = useApp();
  const part = useMainParagraph(place, review);
  if (!part) return null;
  const names: readonly (readonly [isIt: unknown, icon: IconId, name: string])[] = [
    [part["alt?"], ":elements/alternate", text("alternates", "Alternates")],
    [part.kind === ":outline/beat", ":beats/beat", text("beat", "Beat")],
    [part.kind === ":footnote", ":format/footnote", text("footnote", "Footnote")],
  ];
  const [, icon, name] = names.find(([isIt]) => isIt) ?? [];
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a frame of its own
    <div className="compared-part" role="group" aria-label={name}>
      {icon && <Icon icon={icon} size={16} color=":muted" />}
      <div>
        <ComparedText paragraph={part} path={place.path} isStatic isCompact={isCompact} />
      </div>
    </div>
  );
}

/** Where the copy has nothing, what it removed or moved away stands struck through. */
function BranchText({
  entry: { id, path, inBranch },
  review,
  isSplit,
  main,
}: RowProps & { readonly main: Paragraph | undefined }) {
  const own = useQuery(":paragraph-raw", inBranch ? id : "");
  const { kinds, conflicts } = review.comparison;
  const before = lookup(review.versions.base.paragraphs, id);
  const isGone = !inBranch && before && (kinds.get(id) === ":remove" || kinds.get(id) === ":move");
  const isCompact = !isSplit && conflicts.has(id);
  if (main?.del && !isSplit && !kinds.has(id)) return <ComparedText paragraph={main} path={path} isStatic />;
  if (own) return <ComparedText paragraph={own} path={path} isStatic={false} isCompact={isCompact} />;
  // What goes with its note goes as the main draft has it now, and no conflict shows that beside it.
  const last = (!isSplit && !conflicts.has(id) && lookup(review.versions.main.paragraphs, id)) || before;
  const gone = isGone && last ? { ...asRead(last), id: `gone-${id}`, del: true as const } : undefined;
  const shown = gone ?? (isSplit ? undefined : main);
  return shown && <ComparedText paragraph={shown} path={path} isStatic isCompact={isCompact} />;
}

function Marker({ entry: { id, isDuplicate }, hunk, review }: RowProps) {
  const { dispatch, text } = useApp();
  const color = hunk?.action === ":drop" ? ":strong-muted" : ":primary";
  if (isDuplicate)
    return (
      <div className="hunk-marker">
        <IconButton
          icon=":phosphor/arrow-bend-right-down"
          size={18}
          small
          color={color}
          tooltip={text("merge/other-place", "Show its place in the branch copy")}
          onClick={event(":merge/scroll-to", { "paragraph-id": id })}
        />
      </div>
    );
  if (!hunk) return null;
  const isFirst = hunk["first-paragraph-id"] === id;
  if (!isFirst && !isSeparable(review.comparison, id)) return null;
  const own = isFirst
    ? hunk
    : { ...hunk, "first-paragraph-id": id, "last-paragraph-id": id, "paragraph-ids": [id] };
  return (
    // biome-ignore lint/a11y: the button inside is what the keyboard reaches
    <div
      className={classes("hunk-marker", !isFirst && "is-further")}
      onClick={() => dispatch(event(":merge/mark-seen", hunk))}
      onPointerEnter={() => dispatch(event(":merge/highlight-hunk", hunk))}
      onPointerLeave={() => dispatch(event(":merge/unhighlight-hunk"))}
    >
      {review.comparison.kinds.get(id) === ":move" && (
        <Icon icon=":format/clipboard" size={18} color={color} />
      )}
      <DecisionButton hunk={own} place="sheet" />
    </div>
  );
}

type SideLook = { readonly frame?: Verdict["tone"]; readonly tag?: Verdict };

/** Frames follow the decision under the pointer, tags the one that is shown. */
function useConflictLooks({ entry: { id }, review, hunk, isSplit }: RowProps): readonly SideLook[] {
  const { text } = useApp();
  const hovered = decidedAction(review.comparison, useQuery(":merge/preview-decisions") ?? undefined, id);
  const names = [text("main-draft", "Main Draft"), useCopyName()];
  const sidesOf = (action: MergeAction | undefined) => action && conflictSides(text).get(action);
  const first = hunk?.["first-paragraph-id"] ?? id;
  const hasButton = first === id || isSeparable(review.comparison, id);
  const { base, branch } = review.versions;
  const named = review.comparison.returning.get(first)?.[0] ?? first;
  const leader = lookup(branch.paragraphs, named) ?? lookup(base.paragraphs, named);
  return names.map((name, side) => {
    const verdict = sidesOf(hovered ?? hunk?.action)?.[side];
    const tag =
      verdict?.tone === "is-option"
        ? { ...verdict, label: text("merge/keep-opt", "Keep as Option") }
        : verdict;
    // A removed scene is decided at its heading.
    const whole = side === 0 && !hasButton && leader?.content?.t;
    const label = whole
      ? text("merge/decided-with", "Decided with “%1”", [whole])
      : isSplit
        ? undefined
        : name;
    return {
      frame: sidesOf(hovered)?.[side]?.tone ?? (hunk?.action ? undefined : "is-conflict"),
      tag: tag ?? (label ? { label, tone: "is-conflict" } : undefined),
    };
  });
}

const Cell = ({ look, children }: { readonly look?: SideLook; readonly children: ReactNode }) => (
  <div className={classes("merge-cell", look?.frame)}>
    {look?.tag && (
      <span className={classes("side-tag", look.tag.tone)}>
        {look.tag.tone !== "is-conflict" && <VerdictIcon tone={look.tag.tone} size={12} />}
        <span className="truncate">{look.tag.label}</span>
      </span>
    )}
    {children}
  </div>
);

export const ComparedRow = memo(function ComparedRow(props: RowProps) {
  const { entry, review, isSplit } = props;
  const { id, path, inMain, isDuplicate } = entry;
  const { kinds, contested } = review.comparison;
  const isOfDeletedLine = path[3] === ":alts" && contested.has(id) && kinds.get(id) !== ":remove";
  const owner = isOfDeletedLine && ownerOf(path);
  const main = useMainParagraph(owner ? { id: owner, path } : entry, review);
  const isHighlighted = useQuery(":merge/highlighted")?.includes(id);
  const format = useQuery(":document/format");
  const looks = useConflictLooks(props);
  const isConflict = review.comparison.conflicts.has(id) && !isDuplicate;
  const [left, right] = isConflict ? looks : [];
  const either = lookup(review.versions.branch.paragraphs, id) ?? main;
  const style = { "--lines-above": either ? (paragraphFormat(format, either).top ?? 0) : 0 } as CSSProperties;
  const isGoneInMain = Boolean(main?.del);
  const hasTwoCells = isSplit || isConflict || (isGoneInMain && review.comparison.kinds.has(id));
  return (
    <div
      className={classes(
        "paragraph-merge",
        hasTwoCells && "is-pair",
        isConflict && "conflict",
        isHighlighted && "is-highlighted",
      )}
      style={style}
    >
      {hasTwoCells && (
        <Cell look={left}>
          {(inMain || isGoneInMain) && main && (
            <ComparedText paragraph={main} path={path} isStatic isCompact={!isSplit} />
          )}
          {review.comparison.goingAlong.get(id)?.map((part) => (
            <MainPart key={part} id={part} path={path} review={review} isCompact={!isSplit} />
          ))}
          <Marker {...props} />
        </Cell>
      )}
      <Cell look={right}>
        <BranchText {...props} main={main} />
        {!hasTwoCells && <Marker {...props} />}
      </Cell>
    </div>
  );
});
