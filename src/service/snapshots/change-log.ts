import { dict } from "@model/data";
import { isNamed } from "@model/snapshots/snapshots";
import { snapshotsOf } from "@service/drafts/snapshots";
import { joinTyping } from "@service/history/join-typing";
import { changesByWriter } from "@service/merge/writers";
import { serveAction } from "@service/requests/registry";
import { fieldsOf, requiredId } from "@service/requests/request-checks";
import { snapshotDataEntry, snapshotIn } from "./index";

// The saves that led to a snapshot, from the one before it, or with `manual?` from the named one before it.
serveAction(":snapshots/nav-changes", async (request, params, { draft }) => {
  const fields = fieldsOf(params);
  const snapshot = snapshotIn(request, draft, requiredId(fields, "snapshot-id"));
  const older = snapshotsOf(request, draft.id).filter((each) => each["change-id"] < snapshot["change-id"]);
  const from = (fields["manual?"] === true ? (older.find(isNamed) ?? older.at(-1)) : older[0]) ?? snapshot;
  const changes = await joinTyping(
    changesByWriter(request, draft.id, from["change-id"], snapshot["change-id"]),
  );
  return {
    updates: dict([await snapshotDataEntry(request, draft, from)]),
    then: { "from-snapshot-id": from.id, changes },
  };
});
