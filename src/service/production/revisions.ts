/*
 * Gives a script its stored list of revision colours the first time it is asked for, and ties the
 * coloured snapshots of its draft to that list. When the production info has no order yet, the
 * action stores the defaults and links the snapshots in one transaction. It answers with the
 * script's entries either way, so asking again changes nothing.
 */
import { dict } from "@model/data";
import {
  type Revision,
  revisionColourDefaults,
  revisionsOfColors,
  type ScriptProduction,
  storedRevisions,
} from "@model/production/revisions";
import { serveAction } from "@service/requests/registry";
import { scriptEntries } from "@service/scripts/views";
import type { Store } from "@service/storage/store";

/** Files the snapshots that have a colour as the revisions of that colour, the oldest first. */
function linkSnapshots(store: Store, draftId: string, revisions: readonly Revision[]): void {
  const snapshots = store
    .find(":snapshots", "draft-id", draftId)
    .filter((snapshot) => snapshot["revision-color"])
    .sort((a, b) => a["change-id"] - b["change-id"]);
  // Revisions come back by position, `linked[i]` for `snapshots[i]`, so the sort has to come
  // before this.
  const linked = revisionsOfColors(
    revisions,
    snapshots.map((snapshot) => snapshot["revision-color"]),
  );
  for (const [index, snapshot] of snapshots.entries()) {
    const id = linked[index]?.id;
    if (id)
      store.put(":snapshots", snapshot.id, { ...snapshot, info: { ...snapshot.info, "revision-id": id } });
  }
}

// One action, so that two windows can't make two lists.
serveAction(":production/init-revision-order", (request, _, found) => {
  const { store, account } = request;
  // Replaced by the stored script below, so that the answer shows the new list.
  let { script } = found;
  // Safe: `isSoundInfo` holds it to this shape.
  const production = script.info["production"] as ScriptProduction | undefined;
  if (!production?.["revision-order"]?.length) {
    const { white, order } = revisionColourDefaults();
    // Spread last, the defaults win over an empty order, while other production keys stay.
    const info = { ...script.info, production: { ...production, ...storedRevisions(white, order) } };
    store.transaction(() => {
      script = store.put(":scripts", script.id, { ...script, info });
      linkSnapshots(store, script["master-id"], [white, ...order]);
    });
  }
  return { updates: dict(scriptEntries(request, account.id, script)) };
});
