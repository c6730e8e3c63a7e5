/*
 * Publishing takes two events. The one with a question mark only opens a prompt and carries the
 * second as its `then`; the second sends the mutation, with a reload of the share dialog to follow
 * it and a message for the case that it fails.
 */
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import type { DraftId } from "@model/document/paragraph";

type OfDraft = { readonly "draft-id": DraftId };

declare module "@client/core/loop/events" {
  interface Events {
    /** Asks first: nobody can hide it again, and all are told. */
    ":drafts/?publish": OfDraft;
    /** Shows a branch copy to everybody who has its script. */
    ":drafts/publish": OfDraft;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":drafts/publish": (copy: OfDraft) => object;
  }
}

// `of` is handed on unchanged, so the draft that is published is the one asked about, even if
// another is open by then.
handle(":drafts/?publish", ({ text }, of) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: text("share/publish-prompt", "Publish branch to collaborators?"),
      info: text("share/publish-info", "Everybody who has the script is told. It can't be hidden again."),
      then: event(":drafts/publish", of),
    }),
  ],
}));

handle(":drafts/publish", ({ text }, { "draft-id": id }) => ({
  mutate: [
    {
      action: action(":drafts/publish", { "draft-id": id }),
      then: event(":share-modal/reload"),
      "error-notice": {
        "default-message": text("share/publish-failed", "The branch copy could not be published."),
      },
    },
  ],
}));
