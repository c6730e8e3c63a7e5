import { withOwnLinks } from "@model/document/own-links";
import type { Document } from "@model/document/paragraph";
import { implies } from "@model/sharing/roles";
import { textFor } from "@service/accounts/language";
import { writeAuditLog } from "@service/audit-log/write";
import { copySheets } from "@service/call-sheets/copied-sheets";
import { storedForm } from "@service/drafts/documents";
import { firstDocument } from "@service/drafts/first-document";
import type { Draft } from "@service/drafts/records";
import { takeSnapshot } from "@service/drafts/snapshots";
import { starterScripts } from "@service/drafts/starter-scripts";
import { takeCardsAlong } from "@service/outline/season-cards";
import { takeTagsAlong } from "@service/production/moved-tags";
import { inLastStep } from "@service/requests/once";
import { type HttpAnswer, serveRoute } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  isText,
  notFound,
  optionalId,
  optionalText,
  refused,
} from "@service/requests/request-checks";
import { addGrant, draftFor, projectRole, scriptFor } from "@service/sharing/access";
import { changeAccess } from "@service/sharing/change-access";
import type { Service } from "@service/start";
import { takeStatusesAlong } from "@service/statuses/moved-statuses";
import { newId } from "@service/storage/ids";
import {
  keepUserSettings,
  passUserSettings,
  startFromTemplate,
} from "@service/templates/script-from-template";
import type { Script } from "./records";

const TEXT_FIELDS = ["title", "subtitle", "written-by", "genre", "logline"] as const;

/** The fields of a script that its writers fill in, as far as they are given. */
export const textFieldsOf = (fields: Fields): Partial<Pick<Script, (typeof TEXT_FIELDS)[number]>> =>
  Object.fromEntries(
    TEXT_FIELDS.filter((name) => isText(fields[name])).map((name) => [
      name,
      optionalText(fields, name, 2000),
    ]),
  );

/** Outside of all projects the categories of its breakdown are known from its own record alone. */
export const copiedFields = (script: Script): Partial<Script> => ({
  ...textFieldsOf(script),
  ...(script["former-production"] && { "former-production": script["former-production"] }),
});

/** What a copy takes over of a script's info: neither whom the script is sent to nor its place in a season. */
export const copiedInfo = ({ info: { distro: _, episode: __, ...info } }: Script): Script["info"] => info;

type NewScript = {
  readonly document: Document;
  /** The draft that has the document so far. */
  readonly copiedFrom?: string | undefined;
  /** What the document was read from, as `documents.create` takes it. */
  readonly stored?: Buffer | undefined;
  readonly fields: Partial<Script>;
  /** It belongs to its project alone: who leaves the project has no right to it, though they made it. */
  readonly isOwnerless?: boolean;
  readonly draftInfo?: Draft["info"];
};

/** A script with its main draft, first document and first snapshot; its writer owns it. */
export function createScript(
  service: Service,
  accountId: string,
  { document: given, copiedFrom, stored, fields, isOwnerless, draftInfo = {} }: NewScript,
): Script {
  const { store, documents } = service;
  const now = new Date();
  const scriptId = newId();
  const draftId = newId();
  const document = copiedFrom ? withOwnLinks(given, copiedFrom, draftId) : given;
  return changeAccess(service, accountId, () => {
    const script = store.put(":scripts", scriptId, {
      title: "",
      info: {},
      ...fields,
      id: scriptId,
      "master-id": draftId,
      "created-by": accountId,
      "inserted-at": now,
    });
    const draft = store.put(":drafts", draftId, {
      id: draftId,
      "script-id": scriptId,
      master: true,
      "created-by": accountId,
      "inserted-at": now,
      "tracking-base-id": null,
      info: draftInfo,
    });
    documents.create(draftId, document, accountId, { stored: document === given ? stored : undefined });
    takeSnapshot(service, draft, { accountId });
    if (!isOwnerless) addGrant(store, { "script-id": scriptId }, accountId, "owner");
    return script;
  });
}

/** The project and folder that the fields name for a new script, if the account may write there. */
export function placeOfNewScript({ store }: Service, accountId: string, fields: Fields) {
  const projectId = optionalId(fields, "project-id");
  if (projectId && !implies(projectRole(store, accountId, projectId), "author")) throw notFound();
  // A folder that was deleted meanwhile, or is another project's, would hide the script.
  const folder = store.get(":folders", optionalId(fields, "folder-id"));
  return projectId
    ? { "project-id": projectId, "folder-id": folder?.["project-id"] === projectId ? folder.id : null }
    : {};
}

export const createdAnswer = ({ id, "master-id": draftId }: Script, more?: object): HttpAnswer => ({
  body: { ...more, "hash-id": draftId, draft: { "hash-id": draftId }, script: { id }, "script-id": id },
});

/** A script that the account may copy, with its main draft's document. */
function copiedScript({ store, documents }: Service, accountId: string, id: string) {
  const { script } = scriptFor(store, accountId, id, "admin");
  const { draft } = draftFor(store, accountId, script["master-id"], "admin");
  return { script, document: documents.head(draft.id).document };
}

serveRoute("POST /scripts", async (request) => {
  const { account, settings } = request;
  if (!account) throw refused("Please sign in.");
  const fields = fieldsOf(request.params);
  const copiedId = optionalId(fields, "script-id");
  const source = copiedId ? copiedScript(request, account.id, copiedId) : undefined;
  const stored = source && (await storedForm(source.document));
  // Only now, since a right may have ended meanwhile.
  const copied = copiedId ? copiedScript(request, account.id, copiedId).script : undefined;
  const place = placeOfNewScript(request, account.id, fields);
  const start = fields["template"] && !copied ? startFromTemplate(request, account.id, fields) : undefined;
  const pageTarget = fields["page-target"];
  const text = textFor(account);
  const lesson = starterScripts.get(fields["level"])?.(text);
  return inLastStep(request, () => {
    const script = createScript(request, account.id, {
      document: source?.document ?? start?.document ?? firstDocument(settings.flavour, lesson),
      copiedFrom: copied?.["master-id"],
      stored,
      fields: {
        ...(lesson && {
          title: text("starter/title", "My First Script"),
          "written-by": account.name ?? "",
        }),
        ...(copied && copiedFields(copied)),
        info: {
          ...(copied ? copiedInfo(copied) : start?.info),
          ...(typeof pageTarget === "number" && { "page-target": pageTarget }),
        },
        ...textFieldsOf(fields),
        ...place,
      },
    });
    const move = { scriptId: script.id, from: copied?.["project-id"], to: script["project-id"] };
    if (copied)
      writeAuditLog(request, {
        action: "copy",
        "account-id": account.id,
        "draft-id": copied["master-id"],
        description: script.title,
      });
    takeTagsAlong(request, { ...move, accountId: account.id });
    takeCardsAlong(request, { ...move, accountId: account.id });
    takeStatusesAlong(request, move);
    if (copied) copySheets(request, account.id, copied, script.id);
    if (copied) passUserSettings(request, account.id, [[copied, script]]);
    else keepUserSettings(request, account.id, [[script.id, start?.userSettings]]);
    return createdAnswer(script);
  });
});
