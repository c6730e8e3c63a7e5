import type { TemplateContent } from "@model/templates/template";
import { type ActionReply, type SignedIn, serveAction } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalText,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import { newId } from "@service/storage/ids";
import { checkedFormat, checkedStructure } from "./check-content";
import { contentOf, templateLists } from "./lists";
import type { StoredTemplate } from "./records";

function nameIn(fields: Fields): string {
  const name = optionalText(fields, "description").trim();
  if (name === "") throw refused("Name is required!");
  return [...name].slice(0, 200).join("");
}

/** The window that asked gets its lists with the answer; the account's other ones fetch theirs. */
function answer(request: SignedIn, { id }: StoredTemplate): ActionReply {
  for (const window of request.connections.ofAccount(request.account.id)) window.send(":templates/fetch", {});
  return { updates: templateLists(request, request.account.id), then: { "template-id": id } };
}

type Naming = Pick<StoredTemplate, "kind" | "description" | "copy-of">;

function create({ store, account }: SignedIn, naming: Naming, content: TemplateContent): StoredTemplate {
  if (account.info["guest?"]) throw refused("Please sign up to keep templates.");
  const id = newId();
  const owner = { "account-id": account.id };
  return store.transaction(() => {
    store.put(":template-contents", id, { ...owner, content });
    const shareId = newId() + newId();
    return store.put(":templates", id, {
      ...naming,
      ...owner,
      id,
      "share-id": shareId,
      "inserted-at": new Date(),
    });
  });
}

for (const kind of ["format", "outline", "notes"] as const) {
  serveAction(`:templates/new-${kind}`, (request, params) => {
    const fields = fieldsOf(params);
    const description = nameIn(fields);
    const content = kind === "format" ? checkedFormat(fields) : checkedStructure(fields["template"]);
    return answer(request, create(request, { kind, description }, content));
  });
}

function changeOwn(request: SignedIn, fields: Fields, changes: Partial<StoredTemplate>): ActionReply {
  const template = request.store.get(":templates", requiredId(fields, "template-id"));
  if (template?.["account-id"] !== request.account.id) throw notFound();
  return answer(request, request.store.put(":templates", template.id, { ...template, ...changes }));
}

serveAction(":templates/rename", (request, params) =>
  changeOwn(request, fieldsOf(params), { description: nameIn(fieldsOf(params)) }),
);

serveAction(":templates/archive", (request, params) =>
  changeOwn(request, fieldsOf(params), { "archived-at": new Date() }),
);

serveAction(":templates/accept", (request, params) => {
  const { store, account } = request;
  const [shared] = store.find(":templates", "share-id", requiredId(fieldsOf(params), "share-id"));
  if (!shared || shared["archived-at"]) throw refused("This template is no longer available.");
  const known = store
    .find(":templates", "account-id", account.id)
    .find((own) => !own["archived-at"] && (own.id === shared.id || own["copy-of"] === shared.id));
  const naming = { kind: shared.kind, description: shared.description, "copy-of": shared.id };
  return answer(request, known ?? create(request, naming, contentOf(request, shared)));
});
