/*
 * Puts a button in the left margin beside a paragraph that has alternates, which opens the history
 * panel on their tab. The outer component asks only for the list of alternates, so the other
 * queries run just for paragraphs that have some.
 */
import { event } from "@client/core/loop/events";
import { query } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { type AtParagraph, placeOnPage } from "@client/page/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/views/queries" {
  interface Queries {
    ":paragraph/alts": (id: ParagraphId) => readonly ParagraphId[] | null | undefined;
  }
}

query(":paragraph/alts", (id) => [":document", ":paragraphs", id, ":alts"]);

function Mark({ id }: { readonly id: ParagraphId }) {
  const { text } = useApp();
  const { isEditable, isNarrow } = useQuery(":page/surface");
  const isOpen = useQuery(":history/panel")?.["paragraph-id"] === id;
  // The query has to stand first in this condition. Behind `!isEditable ||` it would be skipped on
  // some renders, and React needs the same hooks in the same order each time.
  if (useQuery(":focus-pos", id) || !isEditable || isNarrow) return null;
  return (
    <span className="alternates-mark">
      <IconButton
        icon=":elements/alternate"
        size={16}
        small
        keepFocus
        active={isOpen}
        tooltip={text("alternates", "Alternates")}
        onClick={event(":history/open", { "paragraph-id": id, tab: ":alts" })}
      />
    </span>
  );
}

/** In the place of the element icon, whose menu has the alternates of the paragraph with the caret. */
const AlternatesMark = ({ id }: AtParagraph) =>
  useQuery(":paragraph/alts", id)?.length ? <Mark id={id} /> : null;

placeOnPage("left-margin", AlternatesMark);
