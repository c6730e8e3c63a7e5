import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { ImageDropBox } from "@client/page/paragraphs/ImageDropBox";
import { ParagraphBlock } from "@client/page/paragraphs/ParagraphBlock";
import { Icon } from "@client/ui/icons/Icon";
import { keptRow, usePlaceName } from "@client/ui/kept-places";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import { indexOfId } from "@model/data";
import { childOrder, type OrderPath, type Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { isAiAnswer } from "@model/notes/conversation";
import { isSourceContent } from "@model/notes/note-ops";
import { memo, useEffect, useMemo, useRef, useState } from "react";
import { noIds } from "../parts";
import { FACT_CHECK, HIGHLIGHTED_FACT } from "../research/first-draft-events";
import { useTextSetting } from "../state";
import { useDrops } from "./use-drops";

/** Whether the first draft that is being checked rests on this paragraph. */
function FactMarker({ id, draftId }: { readonly id: ParagraphId; readonly draftId: ParagraphId }) {
  const { text } = useApp();
  const drafted = useAnswers(
    ":paragraph-raw",
    useQuery(":paragraph-raw", draftId)?.["paragraph-order"] ?? noIds,
  );
  const isHighlighted = useTextSetting(HIGHLIGHTED_FACT) === id;
  const isUsed = drafted.some((paragraph) => paragraph?.["fact-ids"]?.includes(id));
  return (
    <span
      className="fact-marker"
      role="img"
      aria-label={
        isUsed
          ? text("notes/fact-used", "Used in the draft")
          : text("notes/fact-unused", "Not used in the draft")
      }
    >
      <Icon
        icon={isUsed ? ":phosphor/check-circle" : ":phosphor/circle-dashed"}
        size={16}
        color={isUsed && isHighlighted ? ":violet-60" : ":strong-muted"}
      />
    </span>
  );
}

type ParagraphProps = {
  readonly id: ParagraphId;
  readonly previousId: ParagraphId | undefined;
  readonly orderPath: OrderPath;
  readonly isReadOnly: boolean;
  readonly isSource: boolean;
  readonly placeholder: string | undefined;
  /** In the research note: the first draft whose facts are being checked. */
  readonly checkedDraftId: ParagraphId | undefined;
};

function PageLabel({
  page,
  previousId,
}: {
  readonly page: number;
  readonly previousId: ParagraphId | undefined;
}) {
  const { text } = useApp();
  const isNew = useQuery(":paragraph-raw", previousId ?? "")?.page !== page;
  return isNew && <div className="source-page">{text("sources/page", "Page %1", [page])}</div>;
}

const NoteParagraph = memo(function NoteParagraph(props: ParagraphProps) {
  const { id, orderPath, isReadOnly, checkedDraftId } = props;
  const { dispatch } = useApp();
  const paragraph = useQuery(":cards/known", id);
  const wantsImage = useQuery(":paragraph/edit-info", id)?.["image-drop-target?"];
  const { isOver, handlers } = useDrops({ takesFiles: !isReadOnly, orderPath, afterId: id });
  if (!paragraph) return null;
  const pointing = checkedDraftId && {
    onMouseEnter: () => dispatch(event(":ai.first-draft/highlight-fact", { "fact-id": id })),
    onMouseLeave: () => dispatch(event(":ai.first-draft/un-highlight-fact", { "fact-id": id })),
  };
  return (
    <div
      className={classes(
        "note-paragraph",
        isAiAnswer(paragraph) && "is-answer",
        (isOver || wantsImage) && "is-drop-target",
        ...(paragraph["fact-ids"] ?? []).map((factId) => `fact-${factId}`),
      )}
      {...handlers}
      {...pointing}
    >
      {paragraph.page !== undefined && <PageLabel page={paragraph.page} previousId={props.previousId} />}
      <ParagraphBlock
        id={id}
        paragraph={paragraph}
        orderPath={orderPath}
        docKind={props.isSource ? ":source-content" : ":note"}
        placeholder={props.placeholder}
        fillsWidth
        isFirst={props.previousId === undefined}
        {...(isReadOnly && { isReadOnly })}
      />
      {wantsImage && <ImageDropBox id={id} orderPath={orderPath} isFileOver={isOver} />}
      {checkedDraftId && (paragraph.content?.t.trim() || paragraph.kind === ":citation") && (
        <FactMarker id={id} draftId={checkedDraftId} />
      )}
    </div>
  );
});

const RUN = 30;
const GUESSED_HEIGHT = 90;

/** Keeps the room of paragraphs that aren't drawn yet, and tells when it comes near the view. */
function Gap({ count, onNear }: { readonly count: number; readonly onNear: () => void }) {
  const element = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const gap = element.current!;
    const options = { root: gap.closest(".note-contents"), rootMargin: "600px 0px" };
    const watcher = new IntersectionObserver(
      (seen) => seen.some((each) => each.isIntersecting) && onNear(),
      options,
    );
    watcher.observe(gap);
    return () => watcher.disconnect();
  }, [onNear]);
  return <div ref={element} className="note-gap" style={{ height: count * GUESSED_HEIGHT }} />;
}

/** A source is as long as a book, so a run of paragraphs is drawn only once the view, the caret or a hit comes near it. */
export function NoteBody({ note, isReadOnly }: { readonly note: Paragraph; readonly isReadOnly: boolean }) {
  const { text } = useApp();
  const ids = note["paragraph-order"] ?? noIds;
  const orderPath = useMemo(() => childOrder(note.id), [note.id]);
  const [drawn, setDrawn] = useState<ReadonlySet<number>>(new Set([0]));
  // The rows of the panel are called "p" with the id.
  const left = keptRow(usePlaceName(note.id))?.slice(1);
  const places = [useQuery(":tfm/paragraph-id"), useQuery(":note-place"), left];
  const isResearched = useQuery(":research-mode/note-id") === note.id;
  const checkedId = useTextSetting(FACT_CHECK);
  const checkedDraftId = useQuery(":paragraph/kind", checkedId) && isResearched ? checkedId : undefined;
  const draw = (...runs: readonly number[]) => setDrawn((known) => new Set([...known, ...runs]));
  const near = places.flatMap((id) => {
    const index = id ? indexOfId(ids, id) : -1;
    return index < 0 ? [] : [-5, 5].map((step) => Math.floor(Math.max(0, index + step) / RUN));
  });
  if (near.some((run) => !drawn.has(run))) draw(...near);
  return ids.map((id, index) => {
    const run = Math.floor(index / RUN);
    if (!drawn.has(run))
      return (
        index % RUN === 0 && (
          <Gap key={`gap ${run}`} count={Math.min(RUN, ids.length - index)} onNear={() => draw(run)} />
        )
      );
    return (
      <NoteParagraph
        key={id}
        id={id}
        previousId={ids[index - 1]}
        orderPath={orderPath}
        isReadOnly={isReadOnly}
        isSource={isSourceContent(note)}
        placeholder={
          ids.length === 1 && !isReadOnly ? text("notes/start-writing", "Start writing...") : undefined
        }
        checkedDraftId={checkedDraftId}
      />
    );
  });
}
