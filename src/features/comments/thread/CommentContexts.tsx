import { useApp } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { classes } from "@client/ui/styles/colors";
import type { CommentContext } from "@model/comments/records";
import { useState } from "react";
import type { IndexEntry } from "../index/build-index";

const SHOWN_AT_FIRST = 3;

type Props = { readonly contexts: readonly CommentContext[]; readonly entry?: Partial<IndexEntry> };

/** The words as they were commented, and whether they are still there. */
export function CommentContexts({ contexts, entry }: Props) {
  const { text } = useApp();
  const [showsAll, setShowsAll] = useState(false);
  if (contexts.length === 0) return null;
  const gone = entry?.["gone-origin-ids"] ?? [];
  const isAllGone = entry?.["present-paragraph-ids"]?.length === 0;
  return (
    <div className="comment-contexts">
      {/* biome-ignore lint/a11y: "Show more" does the same */}
      <div className={classes("comment-quotes", !showsAll && "is-clamped")} onClick={() => setShowsAll(true)}>
        {(showsAll ? contexts : contexts.slice(0, SHOWN_AT_FIRST)).map(({ id, context }) => (
          <p key={`${id} ${context}`} className={classes(gone.includes(id) && "is-gone")}>
            {context}
          </p>
        ))}
      </div>
      {contexts.some(({ id }) => gone.includes(id)) && (
        <p className="comment-note">
          (
          {isAllGone
            ? text("comments/text-deleted", "Text since deleted")
            : text("comments/some-deleted", "Some paragraphs have been deleted")}
          )
        </p>
      )}
      {!showsAll && contexts.length > SHOWN_AT_FIRST && (
        <LinkButton fontSize="f8" onClick={() => setShowsAll(true)}>
          {text("show-more", "Show more")}
        </LinkButton>
      )}
    </div>
  );
}
