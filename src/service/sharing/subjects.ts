// Finds the script or draft that an action names, with the asking account's role in it.
import type { Draft } from "@service/drafts/records";
import { draftIdOf } from "@service/drafts/topic";
import { serveSubject } from "@service/requests/registry";
import { optionalId, requiredId } from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { draftFor, scriptFor } from "./access";

declare module "@service/requests/registry" {
  interface Subjects {
    ":script": { readonly script: Script };
    ":draft": { readonly draft: Draft; readonly script: Script };
  }
}

// Who made it owns it. A schedule belongs to its project alone, and to have opened it first gives no right.
serveSubject(":script", ({ store, account }, fields) =>
  scriptFor(store, account.id, requiredId(fields, "script-id"), "readonly"),
);

serveSubject(":draft", ({ store, account }, fields) => {
  const id = optionalId(fields, "draft-id") ?? draftIdOf(fields["topic"]);
  const found = draftFor(store, account.id, id, "readonly");
  return { ...found, "made-by": found.draft["created-by"] };
});
