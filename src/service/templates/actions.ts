/*
 * Creates, renames, archives and accepts templates for the signed-in account. New and accepted
 * templates meet in create, which encodes the content, holds its size against two limits and
 * stores content and record in one transaction. Renaming and archiving rewrite just the record,
 * through changeOwn. Every action replies with the account's current lists and the id of the
 * template concerned, while tellAbout names the owner's windows that should fetch the lists again.
 */
import { encode } from "@model/data";
import type { TemplateContent } from "@model/templates/template";
import { encodeInTurns } from "@service/in-turns";
import { tellAbout } from "@service/requests/news";
import { type ActionReply, type SignedIn, serveAction, takesLong } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalText,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import type { Service } from "@service/start";
import { countFile } from "@service/storage/allowance";
import { newId } from "@service/storage/ids";
import { checkedFormat, checkedStructure } from "./check-content";
import { contentOf, templateLists } from "./lists";
import type { StoredTemplate } from "./records";

function nameIn(fields: Fields): string {
  const name = optionalText(fields, "description").trim();
  if (name === "") throw refused("Name is required!");
  // Spreading splits by code point, so the cut at 200 can't leave half of a surrogate pair, as
  // slicing the string itself could.
  return [...name].slice(0, 200).join("");
}

const answer = (request: SignedIn, { id }: StoredTemplate): ActionReply => ({
  updates: templateLists(request, request.account.id),
  then: { "template-id": id },
});

tellAbout(":templates", ({ connections }, { before, now }) => {
  const windows = connections.ofAccount((now ?? before)?.["account-id"] ?? "");
  return [{ windows, id: ":templates/fetch", "not-to-asker?": true }];
});

type Naming = Pick<StoredTemplate, "kind" | "description" | "copy-of">;

const MB = 1024 * 1024;
/**
 * Measured on the encoded text: 10 MB are 10,485,760 bytes, and a content of exactly that size
 * still passes.
 */
const MOST_MB = 10;
/** They are sent whole, with every list. */
const MOST_MB_TOGETHER = 20;

/**
 * Archived templates are left out, which has two effects: archiving frees room under the common
 * limit, and accepting a share again after archiving its copy makes a new copy.
 */
const ownTemplates = ({ store, account }: SignedIn): StoredTemplate[] =>
  store.find(":templates", "account-id", account.id).filter((own) => !own["archived-at"]);

const copyOf = (request: SignedIn, id: string): StoredTemplate | undefined =>
  ownTemplates(request).find((own) => own["copy-of"] === id);

/**
 * A record without a stored size has its content encoded on each call, just to be measured.
 */
const bytesOf = (service: Service, template: StoredTemplate): number =>
  template.bytes ?? Buffer.byteLength(encode(contentOf(service, template)));

async function create(request: SignedIn, naming: Naming, content: TemplateContent): Promise<StoredTemplate> {
  const { store, account } = request;
  if (account.info["guest?"]) throw refused("Please sign up to keep templates.");
  const id = newId();
  const owner = { "account-id": account.id };
  // Other requests may run during this await, so whatever the caller looked up before may be
  // outdated afterwards.
  const text = await encodeInTurns({ ...owner, content });
  const bytes = Buffer.byteLength(text);
  if (bytes > MOST_MB * MB) throw refused(`A template can hold at most ${MOST_MB} MB.`);
  // The sum starts with the new template's bytes: 12 MB already kept and 9 MB new make 21, which
  // is refused.
  const all = ownTemplates(request).reduce((sum, own) => sum + bytesOf(request, own), bytes);
  if (all > MOST_MB_TOGETHER * MB)
    throw refused(
      `Your templates can hold at most ${MOST_MB_TOGETHER} MB together. Please archive some first.`,
    );
  countFile(request, account.id, id, bytes);
  return store.transaction(() => {
    // A second click may have been faster.
    const copy = naming["copy-of"] && copyOf(request, naming["copy-of"]);
    if (copy) {
      // This id was counted before the transaction, but no template will be stored under it, so
      // its entry has to go.
      store.remove(":kept-files", id);
      return copy;
    }
    // The text was encoded from an object of this very shape, so a field added here must be added
    // to the encodeInTurns call too.
    store.put(":template-contents", id, { ...owner, content }, text);
    const shareId = newId() + newId();
    return store.put(":templates", id, {
      ...naming,
      ...owner,
      id,
      bytes,
      "share-id": shareId,
      "inserted-at": new Date(),
    });
  });
}

for (const kind of ["format", "outline", "notes"] as const) {
  takesLong(`:templates/new-${kind}`);
  serveAction(`:templates/new-${kind}`, async (request, params) => {
    const fields = fieldsOf(params);
    const description = nameIn(fields);
    // Only a format arrives as separate format and info fields; the other two kinds bring their
    // whole structure under "template".
    const content = kind === "format" ? checkedFormat(fields) : checkedStructure(fields["template"]);
    return answer(request, await create(request, { kind, description }, content));
  });
}

function changeOwn(request: SignedIn, fields: Fields, changes: Partial<StoredTemplate>): ActionReply {
  const template = request.store.get(":templates", requiredId(fields, "template-id"));
  // A template that doesn't exist yields undefined, which differs from the account's id too, so
  // one test covers both cases.
  if (template?.["account-id"] !== request.account.id) throw notFound();
  return answer(request, request.store.put(":templates", template.id, { ...template, ...changes }));
}

serveAction(":templates/rename", (request, params) =>
  changeOwn(request, fieldsOf(params), { description: nameIn(fieldsOf(params)) }),
);

serveAction(":templates/archive", (request, params) =>
  changeOwn(request, fieldsOf(params), { "archived-at": new Date() }),
);

serveAction(":templates/accept", async (request, params) => {
  const { store } = request;
  const [shared] = store.find(":templates", "share-id", requiredId(fieldsOf(params), "share-id"));
  if (!shared || shared["archived-at"]) throw refused("This template is no longer available.");
  // Accepting one's own share gives back the original, and accepting the same share twice gives
  // back the first copy, so neither uses up more room.
  const known = ownTemplates(request).find(({ id }) => id === shared.id) ?? copyOf(request, shared.id);
  // "copy-of" names the template that was shared, not the first in a chain: a copy of a copy
  // points to the copy.
  const naming = { kind: shared.kind, description: shared.description, "copy-of": shared.id };
  return answer(request, known ?? (await create(request, naming, contentOf(request, shared))));
});
