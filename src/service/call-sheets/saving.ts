// Making templates and saving their layouts. Every message is answered, and may come twice.

import { mergedTree } from "@model/call-sheets/merging";
import { builtInTemplate, MOST_EARLIER_SAVES, type TemplateSave } from "@model/call-sheets/records";
import { MOST_TEMPLATE_BYTES, printTemplate, readTemplate } from "@model/call-sheets/template-text";
import { isUuid, type Keyword, setIn } from "@model/data";
import { dayById } from "@model/schedule/document";
import { setFieldsOps } from "@model/schedule/operations/basics";
import { latestId } from "@model/schedule/operations/versions";
import { publish } from "@service/drafts/publishing";
import { draftIdOf, signedInAccount } from "@service/drafts/topic";
import { serveMessage, takesLong } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalId,
  Refusal,
  refused,
  requiredId,
  requiredUuid,
  wholeNumber,
} from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import { draftFor } from "@service/sharing/access";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import {
  announce,
  defaultIdPath,
  infoEntry,
  infoOf,
  listEntry,
  listedTemplates,
  type StoredTemplate,
  TEMPLATES,
  templateList,
} from "./records";
import { LONGEST_TITLE, titleIn } from "./templates";

const MOST_LISTED = 200;

type Author = Service & { readonly accountId: string; readonly script: Script };

type Exchange = {
  /** The key by which the window tells the answer. */
  readonly key: string;
  readonly done: Keyword;
  readonly failed: Keyword;
  readonly run: (author: Author, fields: Fields) => StoredTemplate;
};

function serveExchange(id: Keyword, { key, done, failed, run }: Exchange): void {
  takesLong(id, 4 * MOST_TEMPLATE_BYTES);
  serveMessage(id, (service, connection, payload) => {
    const fields = fieldsOf(payload);
    const echo = { [key]: requiredUuid(fields, key) };
    const accountId = signedInAccount(service, connection).id;
    try {
      const { script, draft } = draftFor(service.store, accountId, draftIdOf(fields["topic"]), "author");
      if (!script.info["schedule?"] || draft.id !== script["master-id"]) throw notFound();
      const stored = service.store.transaction(() => run({ ...service, accountId, script }, fields));
      const isNewlyListed = stored["listed-in"] && stored.version === 1;
      const entries = [infoEntry(service, stored), ...(isNewlyListed ? [listEntry(service, script.id)] : [])];
      connection.send(done, { ...echo, info: infoOf(service, stored) });
      announce(service, script.id, entries);
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      connection.send(failed, { ...echo, reason: error.body["error"] ?? null });
    }
  });
}

function templateIn({ template }: Fields): string {
  if (typeof template !== "string" || !readTemplate(template))
    throw refused("This template is too large or can't be read.");
  return template;
}

function create(
  author: Author,
  made: Pick<StoredTemplate, "title" | "template" | "saves" | "day-id">,
): StoredTemplate {
  const listed = made["day-id"] ? undefined : listedTemplates(author, author.script.id);
  if (listed && listed.length >= MOST_LISTED)
    throw refused("This schedule has too many templates. Please delete some.");
  const id = newId();
  return author.store.put(TEMPLATES, id, {
    ...made,
    id,
    version: 1,
    "script-id": author.script.id,
    ...(listed && { "listed-in": author.script.id }),
    // Those made in one moment keep their order.
    "inserted-at": new Date(Math.max(Date.now(), Number(listed?.at(-1)?.["inserted-at"] ?? 0) + 1)),
  });
}

type Wanted = Pick<StoredTemplate, "title" | "template" | "saves">;

/** Two people who begin to edit one day get the same copy. */
function createForDay(author: Author, dayId: string, wanted: Wanted, goesAlong: boolean): StoredTemplate {
  const draftId = author.script["master-id"];
  const head = author.documents.head(draftId);
  const day = dayById(head, goesAlong ? latestId(head, dayId) : dayId);
  if (!day) throw refused("This day is no longer in the schedule.");
  const own = author.store.get(TEMPLATES, day["call-sheet-template-id"] ?? "");
  if (own?.["day-id"] === day.id && own["script-id"] === author.script.id && readTemplate(own.template))
    return own;
  const made = create(author, { ...wanted, "day-id": day.id });
  const ops = setFieldsOps(day, { "call-sheet-template-id": made.id });
  publish(author, draftId, { ops, account: author.accountId, "envelope-id": null });
  return made;
}

serveExchange(":schedule.call-sheet/create-template", {
  key: "request-id",
  done: ":schedule.call-sheet/template-created",
  failed: ":schedule.call-sheet/create-failed",
  run(author, fields) {
    const { store, script } = author;
    const requestId = requiredUuid(fields, "request-id");
    const template = fields["from-default?"] === true ? builtInTemplate.template : templateIn(fields);
    const wanted = { title: titleIn(fields), template, saves: [requestId] };
    const dayId = optionalId(fields, "day-id");
    if (dayId) return createForDay(author, dayId, wanted, fields["goes-along?"] === true);
    const known = listedTemplates(author, script.id).find(({ saves }) => saves.includes(requestId));
    if (known) return known;
    const made = create(author, wanted);
    if (fields["set-default?"] === true && !templateList(author, script.id)["default-id"])
      store.put(":scripts", script.id, { ...script, info: setIn(script.info, defaultIdPath, made.id) });
    return made;
  },
});

function saveIn(fields: Fields): TemplateSave {
  const follows = Array.isArray(fields["follows"]) ? fields["follows"] : [];
  return {
    "save-id": requiredUuid(fields, "save-id"),
    "template-id": requiredId(fields, "template-id"),
    template: templateIn(fields),
    ...(typeof fields["before"] === "string" && { before: fields["before"] }),
    version: wholeNumber(fields, "version"),
    follows: follows.slice(-MOST_EARLIER_SAVES).filter(isUuid),
  };
}

/** The template with what the designer has changed; nothing when that can't stand beside what others have changed. */
function withSave({ template }: StoredTemplate, save: TemplateSave): string | undefined {
  if (save.before === undefined) return save.template;
  const [before, stored, later] = [save.before, template, save.template].map(readTemplate);
  const tree = before && stored && later && mergedTree(before, stored, later);
  const merged = tree && printTemplate(tree);
  return merged && readTemplate(merged) && merged;
}

/** The template has this save already, or nothing but the designer's own earlier ones since it started. */
const isContinuedBy = ({ saves }: StoredTemplate, save: TemplateSave): boolean =>
  saves.includes(save["save-id"]) || save.follows.some((id) => id === saves.at(-1));

serveExchange(":schedule.call-sheet/update-template", {
  key: "save-id",
  done: ":schedule.call-sheet/template-saved",
  failed: ":schedule.call-sheet/save-refused",
  run(author, fields) {
    const { store, script } = author;
    const save = saveIn(fields);
    const named = store.get(TEMPLATES, save["template-id"]);
    if (save["template-id"] === builtInTemplate.id || (named && named["script-id"] !== script.id))
      throw notFound();
    const isNext = named && (named.version === save.version || isContinuedBy(named, save));
    const target = isNext
      ? named
      : (listedTemplates(author, script.id).find((each) => isContinuedBy(each, save)) ??
        (save.before === undefined ? undefined : named));
    if (target?.saves.includes(save["save-id"])) return target;
    const merged = target && withSave(target, save);
    const saves = [...new Set([...(target?.saves ?? []), ...save.follows, save["save-id"]])].slice(
      -2 * MOST_EARLIER_SAVES,
    );
    if (merged)
      return store.put(TEMPLATES, target.id, {
        ...target,
        template: merged,
        saves,
        version: target.version + 1,
      });
    // Somebody has deleted it meanwhile, or changed it so that both can't stand. Both keep their work.
    const title = `${(named?.title ?? "Custom Template").slice(0, LONGEST_TITLE - 7)} (copy)`;
    return create(author, { title, template: save.template, saves });
  },
});
