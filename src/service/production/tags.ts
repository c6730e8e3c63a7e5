// The categories of a project's breakdown. Whoever writes in one of its scripts may change them.
import { dict, dictById, isUuid, lookup, mapValues, newId, put } from "@model/data";
import { isTagColor } from "@model/document/colors";
import { defaultTags, kindOfTag, sortProductionTags } from "@model/production/tags";
import type { ProductionTag, ProjectProduction } from "@model/production/types";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { serveAction, serveMessage } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalText,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import { scriptEntries } from "@service/scripts/views";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { projectProduction } from "./stored-tags";

const MOST_TAGS = 200;

/**
 * Replaces the whole production, so callers have to pass on the keys that they don't change. The
 * rest of the project's info stays.
 */
export function storeProduction(
  { store }: Service,
  projectId: string,
  production: ProjectProduction,
): ProjectProduction {
  const project = store.get(":projects", projectId);
  if (!project) throw notFound();
  store.put(":projects", projectId, { ...project, info: { ...project.info, production } });
  return production;
}

/** Makes the default tags once; later calls get the same ones. */
export function ensureProductionTags(service: Service, projectId: string): ProjectProduction {
  // The flag decides, not the number of tags, so a list that has it is never filled with defaults
  // again.
  const known = projectProduction(service.store, projectId);
  if (known?.["tags-created?"]) return known;
  // Fresh ids for each project, so that no two projects share a tag's id.
  const tags = defaultTags.map((tag) => ({ ...tag, id: newId(), "created-at": new Date() }));
  return storeProduction(service, projectId, {
    tags: dictById(tags),
    "tag-order": tags.map(({ id }) => id),
    "tags-created?": true,
  });
}

serveMessage(":breakdown-mode/create-production-tags", (service, connection, payload) => {
  const { topic } = fieldsOf(payload);
  const { script } = draftFor(
    service.store,
    signedInAccount(service, connection).id,
    draftIdOf(topic),
    "author",
  );
  // Tags are kept with the project, so a script outside one has no place for them.
  if (!script["project-id"]) throw notFound();
  const production = ensureProductionTags(service, script["project-id"]);
  connection.send(":breakdown-mode/production-tags-created", {
    ...production,
    topic,
    "script-id": script.id,
  });
});

/**
 * The common path of the three tag actions. In one transaction it makes the default tags if there
 * are none yet, hands the current production to `change` and stores what comes back, so `change`
 * has to return a whole production and can refuse by throwing.
 */
function serveChange(
  id: ":production/add-tag" | ":production/update-tag" | ":production/set-tag-shortcut",
  change: (production: ProjectProduction, fields: Fields) => ProjectProduction,
): void {
  serveAction(id, (request, params, { script }) => {
    const projectId = script["project-id"];
    if (!projectId) throw notFound();
    request.store.transaction(() =>
      storeProduction(request, projectId, change(ensureProductionTags(request, projectId), fieldsOf(params))),
    );
    return { updates: dict(scriptEntries(request, request.account.id, script)) };
  });
}

function namedTag({ tags }: ProjectProduction, fields: Fields): ProductionTag {
  const tag = lookup(tags, requiredId(fields, "tag-id"));
  if (!tag) throw notFound();
  return tag;
}

/** Only the fields that are given, so that two writers don't undo each other. A blank label keeps the old one. */
function changedFields(changes: Fields): Partial<ProductionTag> {
  const { color, "disabled?": isDisabled } = changes;
  // Undefined means that the colour stays; another value has to be of the palette.
  if (color !== undefined && !isTagColor(color)) throw refused("Please choose a color of the palette.");
  const label = optionalText(changes, "label", 200).trim();
  // A field that isn't given adds no key, so spreading the result over a tag leaves the old value.
  // A blank label with `disabled?` false gives just `disabled?`: false is a value here, not an
  // absence.
  return {
    ...(label && { label }),
    ...(color && { color }),
    ...(typeof isDisabled === "boolean" && { "disabled?": isDisabled }),
  };
}

serveChange(":production/add-tag", (production, fields) => {
  // The client chooses the id, so it has to be a UUID that no tag of the project has yet.
  const id = fields["tag-id"];
  const order = sortProductionTags(production).map((tag) => tag.id);
  if (!isUuid(id) || order.includes(id)) throw notFound();
  // With 199 categories one more fits; with 200 it is refused.
  if (order.length >= MOST_TAGS) throw refused(`A project can have ${MOST_TAGS} categories at most.`);
  const tag = { ...changedFields(fieldsOf(fields["info-changes"])), id, "created-at": new Date() };
  return { ...production, tags: put(production.tags, id, tag), "tag-order": [...order, id] };
});

serveChange(":production/update-tag", (production, fields) => {
  const known = namedTag(production, fields);
  // Asked of the tag as it was before the change, then stored with it. `changedFields` returns no
  // `kind`, so the spread after it can't replace this one.
  const kind = kindOfTag(known);
  // What a scene is counted by outlasts a new label.
  const tag = { ...known, ...(kind && { kind }), ...changedFields(fieldsOf(fields["info-changes"])) };
  return { ...production, tags: put(production.tags, tag.id, tag) };
});

serveChange(":production/set-tag-shortcut", (production, fields) => {
  const { id } = namedTag(production, fields);
  const key = optionalText(fields, "shortcut-key", 1);
  if (!/^[a-z]$/i.test(key)) throw refused("A shortcut is one letter from A to Z.");
  // Keeps a letter with one tag. If A has "c" and B is given "c", B gets it and A's shortcut
  // becomes null; tags with other letters are returned as they are.
  const withKey = (tag: ProductionTag): ProductionTag => {
    if (tag.id === id) return { ...tag, shortcut: { key } };
    return tag.shortcut?.key === key ? { ...tag, shortcut: null } : tag;
  };
  return { ...production, tags: mapValues(production.tags, withKey) };
});
