/*
 * Gathers the templates an account may use and answers the `:templates` query with them, split by
 * kind. Ids come from the account's own records and from the registered sources, are merged, and
 * only then looked up. Content is read from its own record and cut for those who aren't the maker.
 * The list of sources is shared by the whole module and read at each call, so a source counts from
 * the moment it is registered.
 */
import { compareNames, dict, removeIn } from "@model/data";
import type { Template, TemplateContent, TemplateKind, TemplateLists } from "@model/templates/template";
import { projectsOf } from "@service/desk/projects";
import { type StateUpdates, serveQuery } from "@service/requests/registry";
import { isText } from "@service/requests/request-checks";
import type { Service } from "@service/start";
import type { StoredTemplate } from "./records";

/** The ids of others' templates that an account may use. */
type Source = (service: Service, accountId: string) => Iterable<string>;

const projectDefaults: Source = (service, accountId) =>
  projectsOf(service, accountId)
    .map(({ info }) => info["default-template-id"])
    .filter(isText);

const sources: Source[] = [projectDefaults];

export const shareTemplatesBy = (source: Source): void => void sources.push(source);

/** Its own and those shared with it, by their names. One that its maker has archived stays with those it is shared with. */
export function templatesOf(service: Service, accountId: string): readonly StoredTemplate[] {
  const { store } = service;
  const sharedIds = sources.flatMap((source) => [...source(service, accountId)]);
  // Archiving hides a template only here: a project's default still comes in through `sharedIds`,
  // for its maker too.
  const ownIds = store
    .find(":templates", "account-id", accountId)
    .flatMap((own) => (own["archived-at"] ? [] : own.id));
  // An own template that is the default of two projects comes as three ids but is listed once; an
  // id without a record drops out.
  return [...new Set([...ownIds, ...sharedIds])]
    .flatMap((id) => store.get(":templates", id) ?? [])
    .sort((a, b) => compareNames(a.description, b.description));
}

export const contentOf = ({ store }: Service, { id }: StoredTemplate): TemplateContent =>
  store.get(":template-contents", id)?.content ?? {};

/** Others get it without its maker's address and phone number, also as a copy of their own. */
export function contentFor(service: Service, stored: StoredTemplate, accountId: string): TemplateContent {
  const content = contentOf(service, stored);
  // The owner of a copy isn't its maker, so `copy-of` keeps the contacts cut.
  const isMaker = stored["account-id"] === accountId && !stored["copy-of"];
  if (isMaker || content.info?.["title-page"] === undefined) return content;
  const contacts = [":contact", ":contact-left"] as const;
  return contacts.reduce((cut, field) => removeIn(cut, [":info", ":title-page", field]), content);
}

export function templateLists(service: Service, accountId: string): StateUpdates {
  // Content is spread first, so it can't replace the record's id, kind or description.
  const all = templatesOf(service, accountId).map(
    (stored): Template => ({
      ...contentFor(service, stored, accountId),
      id: stored.id,
      kind: stored.kind,
      description: stored.description,
      ...(stored["account-id"] === accountId && !stored["archived-at"] && { "share-id": stored["share-id"] }),
    }),
  );
  const ofKind = (wanted: TemplateKind) => all.filter(({ kind }) => kind === wanted);
  const lists: TemplateLists = {
    outline: ofKind("outline"),
    notes: ofKind("notes"),
    format: ofKind("format"),
  };
  return dict([[[":desk/state", ":templates"], lists]]);
}

serveQuery(":templates", (request) => templateLists(request, request.account.id));
