/*
 * Answers a click in a paragraph by recording where the caret landed and dispatching at most one
 * follow-up event. Breakdown mode takes the click first; otherwise a click with the modifier opens
 * what the marks under it point to, and a plain click can open a comment.
 */
import { type AppEvent, event, handle } from "../core/events";
import type { State } from "../core/state";
import { dict, getIn } from "../data";
import { type Paragraph, paragraphById } from "../document/paragraph";
import { caretLinePosition } from "../richtext/caret-moves";
import { safeLink } from "../richtext/safe-link";
import { selectionOps } from "./focus-ops";
import { whenHandled } from "./when-handled";

/**
 * The end of a range is exclusive: with marks over 3 to 5, offsets 3 and 4 find them and 5 does
 * not. Empty text leads to offset -1, which no range covers.
 */
const marksAt = ({ content }: Paragraph, offset: number) =>
  content?.ms?.find(({ start, end }) => start <= offset && offset < end)?.marks ?? {};

function opening(paragraph: Paragraph, offset: number): AppEvent | undefined {
  const { link, footnote, "paragraph-link": target } = marksAt(paragraph, offset);
  // Where marks overlap, a link that yields an address wins over a footnote, and a footnote over a
  // paragraph link.
  const href = safeLink(link);
  if (href) return event(":open-link", { href });
  if (footnote)
    return event(":notes/select", { id: ":footnote", focus: ":content", "focus-paragraph-id": footnote });
  return target ? event(":notes/open-note-or-card-note", { "card-or-note-id": target }) : undefined;
}

function commentAt(state: State, paragraph: Paragraph, offset: number): AppEvent | undefined {
  const isShown =
    getIn(state, [":edit", ":sidebar", ":tab"]) === ":comments" &&
    getIn(state, [":edit", ":comments-column", ":shown?"]);
  const { comment } = marksAt(paragraph, offset);
  return isShown && comment ? event(":comments/open", { "comment-id": comment }) : undefined;
}

handle(":focus/click", ({ state }, { "paragraph-id": id, offset, marks, "mod?": hasModifier }) => {
  const paragraph = paragraphById(state, id);
  if (!paragraph) return;
  // A click behind the text counts for its last character.
  const at = Math.min(offset, (paragraph.content?.t.length ?? 0) - 1);
  const result = getIn(state, [":edit", ":breakdown-mode", ":open?"])
    ? event(":breakdown-mode/start-edit-tagging", {
        "tagging-id": marks?.["production-tagging"],
        "paragraph-id": id,
      })
    : hasModifier
      ? opening(paragraph, at)
      : commentAt(state, paragraph, at);
  return {
    "apply-ops": [
      { p: [":edit", ":focus", ":clicked"], set: dict([[id, caretLinePosition(state, id, offset)]]) },
      ...selectionOps(state, { "x-anchor": null }),
    ],
    dispatch: whenHandled(result),
  };
});
