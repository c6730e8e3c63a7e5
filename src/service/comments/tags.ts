// The custom tags of a script, which all its drafts share.

import { tagColors } from "@model/comments/records";
import type { Path } from "@model/data";
import { dict } from "@model/data";
import { normaliseTagName } from "@model/document/letter-case";
import type { StateUpdates } from "@service/requests/registry";
import { serveAction, serveSubject } from "@service/requests/registry";
import type { Fields } from "@service/requests/request-checks";
import { fieldsOf, notFound, optionalText, refused, requiredId } from "@service/requests/request-checks";
import { draftFor, roleInDraft } from "@service/sharing/access";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import type { StoredTag } from "./records";
import { tagsOfScript } from "./records";

const LONGEST_LABEL = 100;
const MOST_TAGS = 500;

function labelOf(fields: Fields): string {
  const label = optionalText(fields, "label", LONGEST_LABEL).trim();
  if (label === "") throw refused("A tag needs a name.");
  return label;
}

const tagNamed = (tags: readonly StoredTag[], label: string) =>
  tags.find((tag) => normaliseTagName(tag.label) === normaliseTagName(label));

/** Stores the tag and tells all windows with a draft of its script. The asking one gets the same as its answer. */
function saveTag({ store, presence }: Service, tag: StoredTag): StateUpdates {
  const scriptId = tag["script-id"];
  store.put(":custom-tags", tag.id, tag);
  const updates = dict<Path, unknown>([
    [[":scripts/custom-tags*", tag.id], tag],
    [[":scripts", scriptId, ":tag-ids"], tagsOfScript(store, scriptId).map(({ id }) => id)],
  ]);
  for (const { id } of store.find(":drafts", "script-id", scriptId)) {
    for (const watcher of presence.watchers(id)) {
      if (roleInDraft(store, watcher.accountId, id))
        watcher.send(":remote/loaded", { "pushed-updates": updates, "no-cache?": true });
    }
  }
  return updates;
}

serveAction(":comments/create-tag", (request, params, { script }) => {
  const label = labelOf(fieldsOf(params));
  const tags = tagsOfScript(request.store, script.id);
  const known = tagNamed(tags, label);
  if (!known && tags.length >= MOST_TAGS) throw refused("This script has too many tags.");
  const color = tagColors[tags.length % tagColors.length]!;
  const tag = known ?? { id: newId(), "script-id": script.id, label, color, "inserted-at": new Date() };
  return { updates: saveTag(request, tag), then: { "tag-id": tag.id } };
});

declare module "@service/requests/registry" {
  interface Subjects {
    ":comment-tag": { readonly tag: StoredTag };
  }
}

/** It is as good as a part of the main draft. */
serveSubject(":comment-tag", ({ store, account }, fields) => {
  const tag = store.get(":custom-tags", requiredId(fields, "tag-id"));
  const script = store.get(":scripts", tag?.["script-id"]);
  if (!tag || !script) throw notFound();
  return { tag, role: draftFor(store, account.id, script["master-id"], "readonly").role };
});

serveAction(":comments/update-tag", (request, params, { tag }) => {
  const changes = fieldsOf(fieldsOf(params)["changes"]);
  const label = "label" in changes ? labelOf(changes) : tag.label;
  const namesake = tagNamed(tagsOfScript(request.store, tag["script-id"]), label);
  if (namesake && namesake.id !== tag.id) throw refused("There is a tag of this name already.");
  const color = "color" in changes ? tagColors.find((each) => each === changes["color"]) : tag.color;
  if (!color) throw refused("There is no such colour.");
  return { updates: saveTag(request, { ...tag, label, color }) };
});

serveAction(":comments/delete-custom-tag", (request, _, { tag }) => ({
  updates: saveTag(request, { ...tag, "deleted-at": tag["deleted-at"] ?? new Date() }),
}));
