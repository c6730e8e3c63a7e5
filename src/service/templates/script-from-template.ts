/*
 * Turns a template into the start of a new script, and files key settings in the account under a
 * script's id. The template's operations are applied to an almost empty document, and its user
 * settings are handed back apart, since they belong to the account and need the new script's id.
 * `keepUserSettings` stores them, also for scripts made from other scripts.
 */
import { dict, entriesOf, isEmptyMap, setIn } from "@model/data";

import type { Document } from "@model/document/paragraph";
import type { PlaceholderData } from "@model/document/placeholders";
import { elementSettings, type TemplateFormat } from "@model/document/structure-template";
import { formatOf } from "@model/templates/template";
import { documentSettings, templateOperations } from "@model/templates/use-template";
import { firstDocument } from "@service/drafts/first-document";
import { applied, Conflict } from "@service/drafts/rebase";
import {
  type Fields,
  fieldsOf,
  hasOutgrown,
  isText,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import type { Service } from "@service/start";
import { contentFor, templatesOf } from "./lists";

type UserSettings = TemplateFormat["user-settings"];

type TemplateStart = {
  readonly document: Document;
  readonly info: Script["info"];
  readonly userSettings: UserSettings;
};

/**
 * Counted for each text before its line breaks are joined: "a\r\n\nb" becomes "a b".
 */
const LONGEST_DATA = 2000;

/** A paragraph's text has one line. */
const dataIn = (value: unknown): PlaceholderData =>
  dict(
    [...entriesOf(value)].flatMap(([name, text]) =>
      isText(name) && isText(text)
        ? [[name, text.slice(0, LONGEST_DATA).replace(/[\r\n]+/g, " ")] as const]
        : [],
    ),
  );

/** What a new script starts with. Of the template in the request only the id counts. */
export function startFromTemplate(service: Service, accountId: string, fields: Fields): TemplateStart {
  const id = requiredId(fieldsOf(fields["template"]), "id");
  // Searching the account's own list, not the store, refuses an id that it merely knows, with the
  // same words as for one that doesn't exist.
  const stored = templatesOf(service, accountId).find((template) => template.id === id);
  if (!stored) throw refused("This template is no longer available.");
  const content = contentFor(service, stored, accountId);
  const { structure = {}, ...pages } = content.info ?? {};
  const format = formatOf(content);
  const { flavour } = service.settings;
  // Paragraphs or beats from the template replace those of the first document. One with only a
  // format or notes keeps them, as does an empty `main-order`.
  const hasText = Boolean(structure["main-order"]?.length || structure.beats?.length);
  const empty: Document = {
    ...firstDocument(flavour),
    ...(hasText && { paragraphs: dict(), "paragraph-order": [] }),
    ...(format && documentSettings(format)),
  };
  // Worked out against the same document that they are applied to below; the two must not differ.
  const { operations, categories } = templateOperations(empty, structure, {
    app: flavour,
    data: dataIn(fields["template-data"]),
  });
  try {
    return {
      document: applied(empty, operations),
      info: { ...pages, ...(!isEmptyMap(categories) && { notes: { categories } }) },
      userSettings: format?.["user-settings"],
    };
  } catch (error) {
    // Operations that don't fit the document become a refusal that can be shown; other errors pass
    // unchanged.
    throw error instanceof Conflict ? refused("This template is damaged and can't be used.") : error;
  }
}

/** What is made of scripts keeps the keys that the account has set for their elements. */
export function passUserSettings(
  service: Service,
  accountId: string,
  made: readonly (readonly [from: Script, to: Script])[],
): void {
  const settings = service.store.get(":accounts", accountId)?.settings;
  keepUserSettings(
    service,
    accountId,
    made.map(([from, to]) => [to.id, elementSettings(settings, from.id)]),
  );
}

/** The keys that a template's writer had set become the account's for its new script. Its windows are told once. */
export function keepUserSettings(
  service: Service,
  accountId: string,
  given: readonly (readonly [scriptId: string, UserSettings])[],
): void {
  const account = service.store.get(":accounts", accountId);
  if (!account) return;
  let { settings } = account;
  for (const [scriptId, own] of given) {
    if (own?.["key-bindings"]) settings = setIn(settings, [":key-bindings", scriptId], own["key-bindings"]);
    if (own?.["next-kinds"])
      settings = setIn(settings, [":next-kinds", ":custom", scriptId], own["next-kinds"]);
  }
  // The same object means that no script had anything to set, so nothing is written or sent.
  // Settings that have outgrown their bounds are dropped as a whole, without an error.
  if (settings === account.settings || hasOutgrown(account.settings, settings)) return;
  service.store.put(":accounts", accountId, { ...account, settings });
  for (const window of service.connections.ofAccount(accountId))
    window.send(":desk/refresh-current-account", {});
}
