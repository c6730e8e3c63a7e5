import { event } from "@client/core/loop/events";
import { timeAgo } from "@client/core/views/time-text";
import { useClock } from "@client/core/views/use-clock";
import { useApp, useQuery } from "@client/core/views/view";
import { STASH_DRAG_TYPE } from "@client/page/paragraphs/paragraph-drops";
import { IconButton } from "@client/ui/buttons/IconButton";
import { RichTextLine } from "@client/ui/displays/RichTextLine";
import { Icon } from "@client/ui/icons/Icon";
import { useDraggable } from "@client/ui/lists/drags";
import { classes } from "@client/ui/styles/colors";
import { caseLanguageIn } from "@model/document/case-language";
import { paragraphFormat } from "@model/document/document-format";
import type { Paragraph } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import type { ParagraphId } from "@model/document/rich-text";
import { StashTitle } from "./StashTitle";

const PREVIEWED = 5;

function PreviewLine({ id }: { readonly id: ParagraphId }) {
  const paragraph = useQuery(":paragraph-raw", id);
  const format = useQuery(":document/format");
  if (!paragraph) return null;
  const isUpperCase = !paragraph["formatted?"] && paragraphFormat(format, paragraph)["upper-case?"];
  return (
    <span
      className={classes("stash-line", isUpperCase && "ttu")}
      lang={caseLanguageIn(paragraph, format.language)}
    >
      {paragraph.kind === ":image" && <Icon icon=":elements/image" size={12} />}
      {richTextKeys(paragraph).map((key) => (
        <span key={key}>
          <RichTextLine value={paragraph[key] ?? { t: "" }} />{" "}
        </span>
      ))}
    </span>
  );
}

const Name = ({ id }: { readonly id: string }) => (
  <span className="semibold">{useQuery(":account-info", id)?.name} </span>
);

function Origin({ "stashed-by": by, "stashed-at": at }: Paragraph) {
  const { text } = useApp();
  const now = useClock(30_000);
  return (
    <div className="stash-origin truncate">
      {by && <Name id={by} />}
      {at && ((at < now && timeAgo(at, now)) || text("just-now", "just now"))}
    </div>
  );
}

/** A click opens the item; dragged onto a paragraph it goes back into the text. */
export function StashCard({ id }: { readonly id: ParagraphId }) {
  const { dispatch, text } = useApp();
  const item = useQuery(":paragraph-raw", id);
  const isOpen = Boolean(useQuery(":paragraph/edit-info", id)?.["stash-open?"]);
  const isHighlighted = useQuery(":ui/setting-value", ":stash/highlight-id") === id;
  const mayWrite = Boolean(useQuery(":write-access?"));
  const fontClass = useQuery(":layout/font-class");
  const draggable = useDraggable(mayWrite && !isOpen);
  if (!item) return null;
  const ids = item["paragraph-order"] ?? [];
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the preview is a button, whose click arrives here
    <article
      id={`stash-item-${id}`}
      className={classes("stash-card", isOpen && "is-open", isHighlighted && "is-highlighted")}
      {...draggable}
      onDragStart={({ target, currentTarget, dataTransfer }) => {
        // Words of the title can be dragged too.
        if (target === currentTarget) dataTransfer.setData(STASH_DRAG_TYPE, id);
      }}
      onClick={() => dispatch(event(":stash/edit", { id, "open?": true }))}
    >
      <header>
        <div className="stash-heading">
          {item["omitted?"] ? (
            <span className="stash-title">{text("stash/omitted-scene", "Omitted scene")}</span>
          ) : (
            <StashTitle item={item} isFixed={isOpen} />
          )}
          <Origin {...item} />
        </div>
        {mayWrite && item["omitted?"] && (
          <button
            type="button"
            className="primary medium f7 pointer"
            onClick={(click) => {
              click.stopPropagation();
              dispatch(event(":scenes/un-omit", { "stash-id": id }));
            }}
          >
            {text("scenes/un-omit", "Un-omit")}
          </button>
        )}
        {mayWrite && (
          <IconButton
            icon=":ui/trash"
            size={20}
            noFrame
            keepFocus
            color={isOpen ? ":primary" : ":strong-muted"}
            hoverColor=":primary"
            tooltip={{ label: text("stash/delete", "Delete stash"), placement: ":bottom" }}
            onClick={event(":stash/ask-to-delete", { id })}
          />
        )}
      </header>
      <button type="button" className={classes("stash-preview", fontClass)} aria-expanded={isOpen}>
        {ids.slice(0, PREVIEWED).map((each) => (
          <PreviewLine key={each} id={each} />
        ))}
        {ids.length > PREVIEWED && <span className="stash-line muted">...</span>}
      </button>
    </article>
  );
}
