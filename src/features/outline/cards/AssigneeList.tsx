/*
 * Builds a searchable list of people for one beat and toggles the chosen one by event. The list
 * stays open after a choice, so several people can be given the beat in a row, and the check marks
 * follow from the beat's own data once that has changed.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { displayName } from "@client/ui/displays/people";
import { FuzzyList } from "@client/ui/lists/FuzzyList";
import { useAnswers } from "@client/ui/use-answers";
import { keys, lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";

/** The draft's collaborators, and who has left but still has the beat; choosing one gives or takes it. */
export function AssigneeList({
  beatId,
  onClose,
}: {
  readonly beatId: ParagraphId;
  readonly onClose?: () => void;
}) {
  const { dispatch, text } = useApp();
  const assignees = useQuery(":paragraph-raw", beatId)?.assignees;
  const present = useQuery(":current-draft/collab-accounts") ?? [];
  // The set keeps a person who is both present and assigned from appearing twice. Entries with a
  // falsy value do not count as assigned: with a and b present, and a and c assigned, the list is
  // a, b, c.
  const ids = [...new Set([...present, ...[...keys(assignees)].filter((id) => lookup(assignees, id))])];
  const accounts = useAnswers(":account-info", ids);
  // Accounts are matched to ids by position, so both lists must keep the same order.
  const items = ids.map((id, index) => ({
    id,
    name: displayName(accounts[index]) || text("board/unnamed-person", "Guest"),
    ...(lookup(assignees, id) && { "fuzzy/icon": ":ui/check" }),
  }));
  return (
    <FuzzyList
      items={items}
      field=":name"
      width={220}
      placeholder={text("board/search-collaborators", "Search collaborators...")}
      noDismissOnSelect
      onSelect={({ id }) =>
        dispatch(event(":cards/toggle-assignee", { "paragraph-id": beatId, "assignee-id": id }))
      }
      onDismiss={onClose ?? (() => dispatch(event(":ui/context-menu", null)))}
    />
  );
}
