import type { CustomTag } from "@client/core/records/script-records";
import { useQuery } from "@client/core/views/view";
import { themeColor } from "@client/ui/styles/colors";
import type { CommentRecord } from "@model/comments/records";

/** The tags of the open script, without deleted ones. A reviewer gets those that the review shows. */
export function useScriptTags(): readonly CustomTag[] {
  const shownId = useQuery(":edited-script-id") ?? "";
  return useQuery(":scripts/custom-tags", useQuery(":reviews/script-id") ?? shownId);
}

export const TagChip = ({ tag: { label, color = "gray" } }: { readonly tag: Omit<CustomTag, "id"> }) => (
  <span className={`comment-tag truncate bg-${themeColor(color)}-10 ${themeColor(color)}-80`}>{label}</span>
);

export function TagChips({ comment }: { readonly comment: CommentRecord }) {
  const custom = useScriptTags().filter(({ id }) => comment["tag-ids"]?.has(id));
  const tags = [...(comment.tags ?? []).map((label) => ({ id: label, label })), ...custom];
  if (tags.length === 0) return null;
  return (
    <div className="comment-tags">
      {tags.map((tag) => (
        <TagChip key={tag.id} tag={tag} />
      ))}
    </div>
  );
}

export function TagSquares({ ids }: { readonly ids: readonly string[] }) {
  return useScriptTags()
    .filter(({ id }) => ids.includes(id))
    .map(({ id, label, color = "gray" }) => (
      <span key={id} title={label} className={`comment-tag-square bg-${themeColor(color)}-20`} />
    ));
}
