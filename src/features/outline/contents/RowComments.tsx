/*
 * Lists the comments that belong to a row of the contents. RowComments gets their ids and either
 * shows a single one directly or folds several under a count, and each CommentRow looks up its own
 * comment and toggles its thread.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { StaticText } from "@client/richtext/StaticText";
import { Icon } from "@client/ui/icons/Icon";
import { AccountFace, useHoverEvents } from "@features/comments/thread/parts";
import type { ParagraphId } from "@model/document/rich-text";
import { Strips } from "../cards/card-parts";

type Hues = { readonly hues: readonly string[] };

function CommentRow({ id, hues }: Hues & { readonly id: string }) {
  const { dispatch } = useApp();
  const comment = useQuery(":comments/by-id", id);
  const hover = useHoverEvents({ "comment-id": id });
  // The id may be listed while its comment can't be found; the row is then left out.
  if (!comment) return null;
  const toggle = event(":comments/toggle", { "comment-id": id, "scroll?": true });
  return (
    <button type="button" className="row-comment" {...hover} onClick={() => dispatch(toggle)}>
      <Strips hues={hues} className="is-light" />
      <AccountFace id={comment["account-id"]} size={1.25} />
      <span className="row-comment-text">
        <StaticText content={comment.content} />
      </span>
    </button>
  );
}

/** The open threads of a row. Several are folded under their count. */
export function RowComments({ itemId, hues }: Hues & { readonly itemId: ParagraphId }) {
  const { dispatch, text } = useApp();
  const ids = useQuery(":comments/of-nav-item", itemId) ?? [];
  // The item's id is part of the flag, so each row folds and unfolds by itself.
  const flag = [":nav-outline/comments-open", itemId] as const;
  const isOpen = Boolean(useQuery(":ui/toggled?", flag));
  const rows = ids.map((id) => <CommentRow key={id} id={id} hues={hues} />);
  // One comment needs no fold and none gives an empty list, which draws nothing. From two on, the
  // count shows and the comments wait for the flag.
  if (ids.length <= 1) return rows;
  return (
    <>
      <button
        type="button"
        className="row-comment"
        aria-expanded={isOpen}
        onClick={() => dispatch(event(":ui/toggle", { flag }))}
      >
        <Strips hues={hues} className="is-light" />
        <Icon icon={isOpen ? ":caret/down" : ":caret/right"} size={12} noColor />
        {text("sidebar/n-comments", "%1 Comments", [ids.length])}
      </button>
      {isOpen && rows}
    </>
  );
}
