/*
 * Draws one AI session as a tree: the session has steps, a step has items, and an item is a
 * command, an action or a plain line. The components pass ids down and read the paragraphs
 * themselves through `useTask`, so a part redraws from its own query when its paragraph changes.
 * Shift-click on the conversation toggles a debug flag, which travels down as a prop and adds raw
 * details to the actions. The box around it all scrolls along as answers grow.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { ContainerLabel } from "@client/richtext/InlineReference";
import { isInProgress } from "@client/shell/bars/toolbar-drafts";
import { useDraftsOf, useOpenScript } from "@client/shell/use-open-script";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { RichTextLine } from "@client/ui/displays/RichTextLine";
import { Icon, type IconProps } from "@client/ui/icons/Icon";
import { asTask, type TaskParagraph, TRIAGE } from "@model/ai/sessions";
import { aiActionTable } from "@model/ai/task-kinds";
import { print } from "@model/data";
import { emptyRichText, markSegments, type ParagraphId, type RichText } from "@model/document/rich-text";
import { type MouseEvent, useEffect, useRef } from "react";
import { openReview } from "../edits/edit-events";

/**
 * The query runs even without an id, with an empty string in its place, because a hook may not be
 * skipped on some renders.
 */
export const useTask = (id: ParagraphId | null | undefined) => asTask(useQuery(":paragraph-raw", id ?? ""));

type OfId = { readonly id: ParagraphId };
type Debugging = { readonly isDebugging: boolean };

function Thinking() {
  const { text } = useApp();
  return (
    <p className="ai-thinking" role="status">
      <Icon icon=":ui/spinner" size={12} color="ai-mark" />
      {text("ai.tasks/thinking", "Thinking...")}
    </p>
  );
}

function Line({ id }: OfId) {
  const line = useTask(id);
  return (
    <p className="ai-line" data-kind={line?.kind}>
      <RichTextLine value={line?.content ?? emptyRichText} hasLinks />
    </p>
  );
}

type ResultProps = {
  readonly icon: IconProps["icon"];
  readonly title: string;
  /**
   * With `false` the result is shown without its button.
   */
  readonly open: AppEvent | false;
};

function Result({ icon, title, open }: ResultProps) {
  const { text } = useApp();
  return (
    <div className="ai-result">
      <Icon icon={icon} size={16} color="ai-mark" />
      <b className="truncate">{title}</b>
      {open && (
        <SecondaryButton small onClick={open}>
          {text("open", "Open")}
        </SecondaryButton>
      )}
    </div>
  );
}

function CreatedNote({ id }: OfId) {
  const { text } = useApp();
  const note = useQuery(":paragraph-raw", id);
  // A note that isn't found is called deleted, while one that exists without a title gets an empty
  // heading. The two must stay apart, since just the existing note can be opened.
  const title = note ? (note.title?.t ?? "") : text("ai.tasks/note-deleted", "Deleted note");
  return <Result icon=":sidebar/note" title={title} open={Boolean(note) && event(":notes/select", { id })} />;
}

/** The copy is its asker's alone, and may be merged or archived by now. */
function BranchEdits({ action }: { readonly action: TaskParagraph }) {
  const copy = useDraftsOf(useOpenScript()).find(({ id }) => id === action["draft-id"]);
  // `open` is false if the copy isn't among the drafts of the open script or is still in progress.
  // The row then keeps its label but offers nothing to open.
  const open = copy !== undefined && !isInProgress(copy) && openReview(copy.id);
  return <Result icon=":ui/magic_wand" title={action.label ?? ""} open={open} />;
}

function Debug({ action }: { readonly action: TaskParagraph }) {
  const result = useQuery(":ai.tasks/action-result", action.id);
  // An action without an id, or with one that the table doesn't know, falls back to its raw
  // `action` value below.
  const label = action["action-id"] && aiActionTable.get(action["action-id"])?.label;
  return <pre className="ai-debug">{`${label ?? action.action}${result ? `\n${print(result)}` : ""}`}</pre>;
}

/**
 * The parts don't exclude each other: one action may show a created note, edits in a copy, answer
 * lines and a warning together. A failure wins over a warning in the styling, and only a failure
 * has a default text when `info` is missing.
 */
function Action({ action, isDebugging }: Debugging & { readonly action: TaskParagraph }) {
  const { text } = useApp();
  const { "paragraph-order": lines = [], "failed?": hasFailed } = action;
  return (
    <>
      {isDebugging && <Debug action={action} />}
      {action["note-id"] && <CreatedNote id={action["note-id"]} />}
      {action["draft-id"] && <BranchEdits action={action} />}
      {lines.length > 0 && (
        <div className="ai-answer">
          <Icon icon=":phosphor/sparkle" size={14} color="ai-mark" />
          <div>
            {lines.map((id) => (
              <Line key={id} id={id} />
            ))}
          </div>
        </div>
      )}
      {(hasFailed || action["warned?"]) && (
        <div className={hasFailed ? "ai-box is-error" : "ai-box is-warning"}>
          <Icon icon=":ui/warn" size={20} noColor />
          <p>{action.info ?? (hasFailed && text("ai.tasks/failed", "This could not be done."))}</p>
        </div>
      )}
    </>
  );
}

function Command({ prompt }: { readonly prompt: RichText }) {
  // Splits the prompt at its marks. A stretch with a `container-ref` is replaced by the label of
  // its target, so it shows the label the target has now and not the words that were typed. The
  // start offset serves as the key because the same target can be mentioned twice.
  const parts = markSegments(
    (words, { "container-ref": target }, [start]) =>
      target ? (
        <b key={start}>
          <ContainerLabel target={target} />
        </b>
      ) : (
        words
      ),
    prompt,
  );
  return <p className="ai-command">{parts}</p>;
}

function Item({ id, isDebugging }: OfId & Debugging) {
  const item = useTask(id);
  if (item?.kind === ":tasks/command") return <Command prompt={item.prompt ?? emptyRichText} />;
  if (item?.kind === ":tasks/action") return <Action action={item} isDebugging={isDebugging} />;
  // Other kinds are drawn as plain lines, and nothing is drawn until the paragraph is there.
  // `Line` reads the paragraph again by its id.
  return item ? <Line id={id} /> : null;
}

/**
 * The thinking sign depends on the missing `completed-at`, not on missing items, so it stays above
 * the items that have already arrived. The triage step never shows it.
 */
function Step({ id, isDebugging }: OfId & Debugging) {
  const step = useTask(id);
  return (
    <>
      {step && step["step-id"] !== TRIAGE && !step["completed-at"] && <Thinking />}
      {step?.["paragraph-order"]?.map((item) => (
        <Item key={item} id={item} isDebugging={isDebugging} />
      ))}
    </>
  );
}

/** Follows what grows in it, but only while it is scrolled to its end. */
function useFollowing() {
  const box = useRef<HTMLDivElement>(null);
  // The empty dependency list ties this to one mounting. Another session starts at its end again
  // only because the panel gives `Conversation` the session id as its key.
  useEffect(() => {
    const scroller = box.current;
    if (!scroller?.firstElementChild) return;
    // Starts as true, so the first report of the observer, which comes soon after `observe`,
    // scrolls a freshly opened conversation to its end.
    let isAtEnd = true;
    let top = 0;
    // It may have grown again since it was scrolled, so only a way back up means that somebody reads there.
    const note = () => {
      // With a content height of 1000, a view of 400 and a scroll position of 580, 20 pixels
      // remain, which counts as the end.
      const isNearEnd = scroller.scrollHeight - scroller.scrollTop - scroller.clientHeight < 24;
      // If the content has meanwhile grown to 1100 and the position moves from 580 to 600, 100
      // pixels remain, but the move went down, so following goes on. A move up to 500 ends it, and
      // it starts again only within 24 pixels of the end.
      isAtEnd = isNearEnd || (isAtEnd && scroller.scrollTop >= top);
      top = scroller.scrollTop;
    };
    const growth = new ResizeObserver(() => isAtEnd && scroller.scrollTo({ top: scroller.scrollHeight }));
    // The inner element is observed because the scrolling box can keep its size while its content
    // grows.
    growth.observe(scroller.firstElementChild);
    scroller.addEventListener("scroll", note);
    // Without this the observer and the listener would outlive the conversation they belong to.
    return () => {
      growth.disconnect();
      scroller.removeEventListener("scroll", note);
    };
  }, []);
  return box;
}

export function Conversation({ id }: OfId) {
  const { dispatch } = useApp();
  // The session id is part of the flag, so debugging is switched on for one session at a time.
  const flag = [":ai.tasks/debug", id];
  const isDebugging = Boolean(useQuery(":ui/toggled?", flag));
  const box = useFollowing();
  const toggleDebugging = ({ shiftKey }: MouseEvent) => shiftKey && dispatch(event(":ui/toggle", { flag }));
  return (
    <div ref={box} className="ai-conversation">
      {/* biome-ignore lint/a11y: the click is only an aid for developers */}
      <div onClick={toggleDebugging}>
        {useTask(id)?.steps?.map((step) => (
          <Step key={step} id={step} isDebugging={isDebugging} />
        ))}
      </div>
    </div>
  );
}
