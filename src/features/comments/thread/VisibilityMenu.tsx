import type { AppEvent } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Select } from "@client/ui/pickers/Select";
import type { Visibility } from "@model/comments/records";

type Props = {
  readonly value: Visibility;
  readonly isDisabled?: boolean;
  /** Their words would go with it. */
  readonly hasOthersReplies?: boolean;
  readonly choose: (visibility: Visibility) => AppEvent;
};

export function VisibilityMenu({ value, isDisabled, hasOthersReplies, choose }: Props) {
  const { text } = useApp();
  const isPublicOnly = useQuery(":comments/public-only?");
  const entries = [
    {
      value: ":public",
      label: text("public", "Public"),
      description: text("comment/public", "Everybody who has this draft can see it"),
    },
    {
      value: ":private",
      label: text("private", "Private"),
      "disabled?": hasOthersReplies,
      description: hasOthersReplies
        ? text("comments/answered", "Others have answered, so it stays public")
        : text("comments/private-description", "A comment only you can see"),
    },
  ] as const;
  return (
    <div className="comment-visibility">
      <Select
        entries={entries.map((entry) => ({ ...entry, "on-click": choose(entry.value) }))}
        activeValue={isPublicOnly ? ":public" : value}
        aria-label={text("comments/visibility", "Visibility")}
        color={value === ":private" ? ":primary" : ":muted"}
        disabled={isDisabled || isPublicOnly}
        fontSize="f8"
        caretSize={10}
        noFrame
      />
    </div>
  );
}
