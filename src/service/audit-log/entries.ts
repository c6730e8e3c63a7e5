import { dict } from "@model/data";
import { serveQuery } from "@service/requests/registry";
import { draftFor, projectRole, scriptRole } from "@service/sharing/access";
import "./write";

const MOST_ENTRIES = 1000;

// What happened to the draft, and to its script and project as far as the admin has a part in those.
serveQuery(":audit-logs/for-draft", ({ store, account }, draftId) => {
  const { draft, script } = draftFor(store, account.id, String(draftId), "admin");
  const projectId = script["project-id"];
  const places = [
    draft.id,
    scriptRole(store, account.id, script) && script.id,
    projectId && projectRole(store, account.id, projectId) && projectId,
  ];
  const entries = places
    .flatMap((place) => store.find(":audit-log", "place", place))
    .sort((a, b) => b["inserted-at"].getTime() - a["inserted-at"].getTime())
    .slice(0, MOST_ENTRIES)
    .map((entry) => {
      // A snapshot gets its name after it was taken, and may get another one later.
      const name = store.get(":snapshots", entry["snapshot-id"])?.description;
      return name ? { ...entry, description: name } : entry;
    });
  return dict([[[":audit-logs/for-draft", draft.id], { entries }]]);
});
