import { MOST_EARLIER_SAVES, type TemplateInfo, type TemplateList } from "@model/call-sheets/records";
import { dict, getIn, type Path } from "@model/data";
import { forgetWith } from "@service/accounts/forgetting";
import type { StateUpdates } from "@service/requests/registry";
import type { Script } from "@service/scripts/records";
import type { Service } from "@service/start";
import { recordKind } from "@service/storage/store";

export const TEMPLATES = ":call-sheet-templates";

export type StoredTemplate = Pick<TemplateInfo, "id" | "title" | "template" | "version" | "day-id"> & {
  readonly "script-id": string;
  /** The script again, unless this is a day's own copy. */
  readonly "listed-in"?: string;
  readonly "inserted-at": Date;
  /** The request that made it and the latest saves, the newest last. */
  readonly saves: readonly string[];
};

declare module "@service/storage/store" {
  interface Records {
    ":call-sheet-templates": StoredTemplate;
  }
}

recordKind(TEMPLATES, ["script-id", "listed-in"]);
forgetWith(":scripts", TEMPLATES, "script-id");

export const defaultIdPath: Path = [":schedule", ":call-sheet-template-id"];

const defaultId = (script: Script | undefined): unknown => getIn(script?.info, defaultIdPath);

export type Entry = readonly [Path, unknown];

export const infoOf = ({ store }: Service, stored: StoredTemplate): TemplateInfo => ({
  id: stored.id,
  title: stored.title,
  template: stored.template,
  version: stored.version,
  "save-id": stored.saves.at(-1),
  "save-ids": stored.saves.slice(-MOST_EARLIER_SAVES),
  "day-id": stored["day-id"],
  "script-id": stored["script-id"],
  "script-default?": defaultId(store.get(":scripts", stored["script-id"])) === stored.id,
});

export const infoEntry = (service: Service, stored: StoredTemplate): Entry => [
  [":schedule.call-sheet/info", stored.id],
  infoOf(service, stored),
];

export const listedTemplates = ({ store }: Service, scriptId: string): readonly StoredTemplate[] =>
  store
    .find(TEMPLATES, "listed-in", scriptId)
    .toSorted((a, b) => Number(a["inserted-at"]) - Number(b["inserted-at"]));

export function templateList(service: Service, scriptId: string): TemplateList {
  const ids = listedTemplates(service, scriptId).map(({ id }) => id);
  const wanted = defaultId(service.store.get(":scripts", scriptId));
  return { "template-ids": ids, "default-id": ids.find((id) => id === wanted) };
}

export const listEntry = (service: Service, scriptId: string): Entry => [
  [":schedule.call-sheet/script-templates", scriptId],
  templateList(service, scriptId),
];

/** Tells every window that has the script open. */
export function announce(
  { store, presence }: Service,
  scriptId: string,
  entries: readonly Entry[],
): StateUpdates {
  const updates = dict(entries);
  for (const window of presence.watchers(store.get(":scripts", scriptId)?.["master-id"] ?? ""))
    window.send(":schedule.call-sheet/templates-changed", { updates });
  return updates;
}
