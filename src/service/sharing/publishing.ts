import { dict } from "@model/data";
import { notify } from "@service/notifications/notify";
import { serveAction } from "@service/requests/registry";
import { scriptEntries } from "@service/scripts/views";
import { collaboratorsOf, draftRole } from "./access";
import { changeAccess } from "./change-access";

serveAction(":drafts/publish", (request, _, { draft, script }) => {
  const { store, account } = request;
  if (!draft.master && !draft["published?"]) {
    changeAccess(request, account.id, () => {
      const published = store.put(":drafts", draft.id, { ...draft, "published?": true });
      const newReaders = collaboratorsOf(store, script, store.find(":drafts", "script-id", script.id))
        .map((grant) => grant["account-id"])
        .filter((id) => !draftRole(store, id, draft, script) && draftRole(store, id, published, script));
      notify(
        request,
        { kind: "draft-published", "performer-id": account.id, "draft-id": draft.id },
        newReaders,
      );
    });
  }
  return { updates: dict(scriptEntries(request, account.id, script)) };
});
