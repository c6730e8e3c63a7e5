/*
 * Handles the events that create, change and reload the production tags of the open script's
 * project. Handlers return effects and do not act themselves. Edits go through saveTag, which puts
 * the expected result into the state and queues a mutation for the script; on an error,
 * tag-not-saved warns and fetches the script again. Adding a tag and setting a shortcut are
 * refused offline, while a change to a known tag is accepted.
 */
import { offlineRefusal } from "@client/core/errors/offline-refusal";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { type Action, action } from "@client/core/records/mutations";
import { editedScript, type ScriptId } from "@client/core/records/script-records";
import { setAt, setKeysAt } from "@client/core/state/set-at";
import { fetchScript } from "@client/sync/service-messages";
import { standardPalette } from "@client/ui/styles/colors";
import { keywordOf, type Path } from "@model/data";
import { tagLabelOf } from "@model/production/tags";
import type { ProductionTag, ProjectProduction, TagId } from "@model/production/types";
import { mayWrite, warning } from "../modes/refusals";
import { productionTags } from "./tag-queries";

/**
 * The fields an update may carry; a shortcut has an event of its own.
 */
type TagChanges = Pick<ProductionTag, "label" | "color" | "disabled?">;
type TagChange = { readonly "tag-id": TagId; readonly "info-changes": TagChanges };
type KeyChange = { readonly "tag-id": TagId; readonly "shortcut-key": string };
type OfScript = { readonly "script-id": ScriptId };

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":production/add-tag": (tag: OfScript & TagChange) => object;
    ":production/update-tag": (change: OfScript & TagChange) => object;
    ":production/set-tag-shortcut": (change: OfScript & KeyChange) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Asks for the project's default tags, unless it has them. */
    ":breakdown-mode/ensure-production-tags": null;
    ":breakdown-mode/production-tags-created": OfScript & ProjectProduction;
    ":production/add-tag": { readonly "tag-id": TagId };
    ":production/update-tag": TagChange;
    ":production/tag-not-saved": OfScript & { readonly "mutation/error"?: string };
    ":production/set-tag-shortcut": KeyChange;
    ":breakdown-mode/open-settings": { readonly "tag-id"?: TagId };
  }
}

const productionPath = (id: ScriptId) => [":scripts", id, ":project-production"] as const;

handle(":breakdown-mode/ensure-production-tags", (context) => {
  const { state } = context;
  const script = editedScript(state);
  // The mark "tags-created?" is set by the next handler, so once the tags have arrived this event
  // can be sent again without causing another request.
  if (!script?.["project-id"] || script["project-production"]?.["tags-created?"] || !mayWrite(state)) return;
  const request = { "project-id": script["project-id"], topic: state.topic };
  return offlineRefusal(context) ?? { backend: [[":breakdown-mode/create-production-tags", request]] };
});

// Tags, order and mark are set in one operation, so the mark that stops further requests never
// stands there before the tags do.
handle(":breakdown-mode/production-tags-created", (_, { "script-id": id, tags, "tag-order": order }) => ({
  "apply-ops": [setAt(productionPath(id), { tags, "tag-order": order, "tags-created?": true })],
}));

/** Shows the fields at once; the service's answer, or a fetch after its refusal, has the last word. */
function saveTag(
  context: HandlerContext,
  id: TagId,
  shown: Partial<ProductionTag>,
  actionOf: (of: OfScript) => Action,
  /** What is typed for a known category may arrive late. */
  place?: Path,
): Effects | undefined {
  // The id is taken once, so the path, the queue and the refetch all mean the same script, even if
  // another one is opened before the answer comes.
  const scriptId = editedScript(context.state)?.id;
  if (!scriptId) return undefined;
  const refetch = event(":production/tag-not-saved", { "script-id": scriptId });
  // A caller that passes no place gets the offline refusal, and then nothing is shown or queued.
  // With a place that check is skipped and the mutation carries a "keep-as" made of the script's
  // path and the place.
  return (
    (place ? undefined : offlineRefusal(context)) ?? {
      "apply-ops": setKeysAt([...productionPath(scriptId), ":tags", id], shown),
      mutate: [
        {
          action: actionOf({ "script-id": scriptId }),
          queue: [":scripts", scriptId],
          "on-error": refetch,
          ...(place && { "keep-as": [...productionPath(scriptId), ...place] }),
        },
      ],
    }
  );
}

// The error's own text is preferred to the general wording.
handle(":production/tag-not-saved", ({ text }, { "script-id": id, "mutation/error": error }) =>
  mergeEffects(
    warning(error ?? text("production/tag-not-saved", "The change could not be saved. Please try again.")),
    { dispatch: [fetchScript(id)] },
  ),
);

handle(":production/add-tag", (context, { "tag-id": id }) => {
  const tags = productionTags(context.state);
  // keywordOf gives the palette the form in which the colour picker stores a colour, so that it
  // can be compared with the tags.
  const colors = standardPalette.map(keywordOf);
  // Takes the first palette colour that no tag has yet. Once all are in use, the number of tags
  // picks one in turn: with 10 colours and 12 tags it is index 12 % 10 = 2.
  const color =
    colors.find((each) => tags.every((tag) => tag.color !== each)) ?? colors[tags.length % colors.length];
  const changes = { label: context.text("production/new-category", "New category"), color };
  // The id and creation time complete the tag for display. The action sends label and colour as
  // its changes, with the id beside them.
  const shown = { ...changes, id, "created-at": new Date(context.now) };
  return saveTag(context, id, shown, (of) =>
    action(":production/add-tag", { ...of, "tag-id": id, "info-changes": changes }),
  );
});

handle(":production/update-tag", (context, { "tag-id": id, "info-changes": typed }) => {
  // An empty label skips tagLabelOf and is then turned down by the trim check below. A change
  // without a label passes that check.
  const changes = typed.label ? { ...typed, label: tagLabelOf(context.text, typed.label) } : typed;
  const change = { "tag-id": id, "info-changes": changes };
  // Without this test, a late update for a tag that is gone would write a partial tag under its
  // id.
  const isKnown = productionTags(context.state).some((tag) => tag.id === id);
  if (!isKnown || changes.label?.trim() === "") return;
  // The changed field names are part of the place: a new colour for tag "t1" gives ["t1",
  // "color"], a new label ["t1", "label"].
  const place = [id, ...Object.keys(changes)];
  return saveTag(context, id, changes, (of) => action(":production/update-tag", { ...of, ...change }), place);
});

// No place is passed, so a shortcut needs the connection. The state holds the key inside a
// shortcut object, while the action sends it flat.
handle(":production/set-tag-shortcut", (context, change) =>
  saveTag(context, change["tag-id"], { shortcut: { key: change["shortcut-key"] } }, (of) =>
    action(":production/set-tag-shortcut", { ...of, ...change }),
  ),
);

handle(":breakdown-mode/open-settings", (_, asked) => {
  // Both ids are set in TagSettings, on a tag's name field and on the button that adds one, and
  // have to be changed there and here together.
  const id = asked?.["tag-id"] ? `tag-label-${asked["tag-id"]}` : "production-tag-new-btn";
  // The tab is opened first because it holds the element to scroll to. The attribute selector also
  // finds ids that would need escaping after a "#", such as one with a colon.
  return {
    dispatch: [
      event(":settings/open", { tab: ":production/breakdown", "open?": true }),
      event(":ui/scroll-to-selector", { selector: `[id="${id}"]`, block: "nearest" }),
    ],
  };
});
