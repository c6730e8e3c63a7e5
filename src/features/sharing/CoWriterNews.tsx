import { useApp, useQuery } from "@client/core/views/view";
import { placeOverEditor } from "@client/shell/places";
import { displayName } from "@client/ui/displays/people";
import { useHeard } from "@client/ui/overlays/use-heard";
import { useAnswers } from "@client/ui/use-answers";

const useNames = (ids: Iterable<string>) =>
  useAnswers(":account-info", [...ids])
    .map(displayName)
    .filter(Boolean);

/** Faces and carets tell it to those who see them. */
function CoWriterNews() {
  const { text } = useApp();
  const present = useQuery(":collab/accounts");
  const beside = useQuery(":collab/accounts-at", useQuery(":selection/focus-id") ?? "");
  useHeard(useNames(present), (come, gone) =>
    [come && text("collab/joined", "Joined: %1", [come]), gone && text("collab/left", "Left: %1", [gone])]
      .filter(Boolean)
      .join(". "),
  );
  useHeard(
    useNames(beside.filter((id) => present.has(id))),
    (come) => come && text("collab/same-line", "Also in this line: %1", [come]),
  );
  return null;
}

// Whoever is there in another draft hasn't left this one.
placeOverEditor(() => <CoWriterNews key={useQuery(":edited-draft/id")} />);
