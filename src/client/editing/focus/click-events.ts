import { eventList } from "@client/core/loop/event-list";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { paragraphById } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { Marks, RichText } from "@model/document/rich-text";
import { safeLink } from "@model/document/safe-link";
import { focusPosition, selectionOps } from "./focus-ops";

/** A click behind the text counts for its last character. */
function marksAt({ t, ms }: RichText, offset: number): Marks {
  const at = Math.min(offset, t.length - 1);
  return ms?.find(({ start, end }) => start <= at && at < end)?.marks ?? {};
}

function opening({ link, footnote, "paragraph-link": target }: Marks): AppEvent | undefined {
  const href = safeLink(link);
  if (href) return event(":open-link", { href, target: "_blank" });
  if (footnote)
    return event(":notes/select", { id: ":footnote", focus: ":content", "focus-paragraph-id": footnote });
  return target ? event(":notes/open-note-or-card-note", { "card-or-note-id": target }) : undefined;
}

handle(":focus/click", ({ state }, { "paragraph-id": id, offset, marks, "mod?": hasModifier }) => {
  const paragraph = paragraphById(state, id);
  if (!paragraph) return;
  const field = focusPosition(state, id)?.field;
  const under = marksAt(fieldValue(paragraph, field), offset);
  const result = state.edit?.["breakdown-mode"]?.["open?"]
    ? event(":breakdown-mode/start-edit-tagging", {
        "tagging-id": marks?.["production-tagging"],
        "paragraph-id": id,
      })
    : hasModifier
      ? opening(under)
      : event(":comments/click-text", { "paragraph-id": id, field, offset });
  return {
    "apply-ops": selectionOps(state, { "x-anchor": null }),
    dispatch: eventList(result),
  };
});
