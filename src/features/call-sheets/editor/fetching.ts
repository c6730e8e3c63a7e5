// Which template a sheet has, and fetching what the sheet needs of the service.

import type { HttpFailure } from "@client/core/channels/backend-request";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { editedScript, editedScriptId, sharedProjectId } from "@client/core/records/script-records";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { type Question, question } from "@client/core/views/queries";
import { builtInTemplate, type TemplateInfo } from "@model/call-sheets/records";
import { getIn, lookup, type Path, print } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { dayById, scheduleResources } from "@model/schedule/document";

type Gathering = {
  /** The template that is wanted before the default. */
  readonly "template-id": string | undefined;
  readonly then: AppEvent;
  /** What has been asked for, printed. */
  readonly asked?: readonly string[];
  /** The template that the last request was for. */
  readonly "last-id"?: string;
  readonly reply?: HttpFailure;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** Fetches templates and contacts one after the other. `then` follows also when some couldn't be had. */
    ":schedule.call-sheet/gather": Gathering;
  }
}

export const templateListOf = (state: State) =>
  lookup(state["schedule.call-sheet/script-templates"], editedScriptId(state) ?? "");

export const dayTemplateId = (state: State, dayId: ParagraphId | undefined): string | undefined =>
  dayById(state, dayId)?.["call-sheet-template-id"] ?? undefined;

const isGone = (state: State, id: string): boolean =>
  Boolean(lookup(state["schedule.call-sheet/info"], id)?.["gone?"]);

export function knownTemplate(state: State, id: string | undefined): TemplateInfo | undefined {
  if (id === builtInTemplate.id) return builtInTemplate;
  const known = lookup(state["schedule.call-sheet/info"], id ?? "");
  // Safe: a record comes whole.
  return known?.id ? (known as TemplateInfo) : undefined;
}

/** The wanted one unless it is gone, else the script's default, else the built-in one. Nothing until it is here. */
export function templateToShow(state: State, wantedId: string | undefined): TemplateInfo | undefined {
  if (wantedId && !isGone(state, wantedId)) return knownTemplate(state, wantedId);
  const list = templateListOf(state);
  return list?.["template-ids"] && knownTemplate(state, list["default-id"] ?? builtInTemplate.id);
}

/** Those that could bring one of these records along. */
export function runningFetches(state: State, paths: Iterable<Path>): readonly Question[] {
  const templateIds = Array.from(paths).flatMap(([root, id]) =>
    root === ":schedule.call-sheet/info" ? [String(id)] : [],
  );
  return [
    question(":schedule.call-sheet/script-templates", editedScriptId(state) ?? ""),
    ...templateIds.map((id) => question(":schedule.call-sheet/info", id)),
    // Safe: each is kept at the path that is its question.
  ].filter((route) => getIn(state, [...(route as Path), ":remote/loading?"]));
}

type Need = { readonly route: Question; readonly "max-age"?: number };

const templateNeed = (id: string): Need => ({
  route: question(":schedule.call-sheet/info", id),
  "max-age": 0,
});

/** Records that came along with a list are asked for singly only when the list came from this device's cache. */
function needs(state: State, wantedId: string | undefined): readonly Need[] {
  const script = editedScript(state);
  if (!script?.id || !script["project-id"]) return [];
  const projectId = sharedProjectId(script);
  const defaultId = templateListOf(state)?.["default-id"];
  const contactIds = new Set(lookup(state["contacts/index"], projectId ?? "")?.["contact-ids"]);
  const missingContacts = scheduleResources(state)
    .flatMap((resource) => resource["contact-id"] ?? [])
    .filter((id) => contactIds.has(id) && !lookup(state["contacts/info"], id)?.id);
  return [
    ...(wantedId && wantedId !== builtInTemplate.id && !isGone(state, wantedId)
      ? [templateNeed(wantedId)]
      : []),
    { route: question(":schedule.call-sheet/script-templates", script.id), "max-age": 0 },
    ...(defaultId && !knownTemplate(state, defaultId) ? [templateNeed(defaultId)] : []),
    ...(projectId && lookup(state.projects, projectId)?.name === undefined
      ? [{ route: question(":projects", projectId) }]
      : []),
    ...(projectId ? [{ route: question(":contacts/index", projectId) }] : []),
    ...missingContacts.map((id) => ({ route: question(":contacts/info", id) })),
  ];
}

handle(":schedule.call-sheet/gather", ({ state }, gathering) => {
  const { "template-id": wantedId, then, asked = [], "last-id": lastId, reply } = gathering;
  const gone =
    lastId && reply?.status === 404 ? [setAt([":schedule.call-sheet/info", lastId], { "gone?": true })] : [];
  const need = needs(state, wantedId).find(({ route }) => !asked.includes(print(route)));
  if (!need) return { "apply-ops": gone, "dispatch-after": [then] };
  const [queryId, id] = need.route;
  const next = event(":schedule.call-sheet/gather", {
    "template-id": wantedId,
    then,
    asked: [...asked, print(need.route)],
    "last-id": queryId === ":schedule.call-sheet/info" ? String(id) : undefined,
  });
  // Safe: each of these is kept at the path that is its question. Who waits for another's fetch isn't told of a failure.
  const isRunning = [":remote/loading?", ":cache/loading?"].some((key) =>
    getIn(state, [...(need.route as Path), key]),
  );
  return { "apply-ops": gone, subscribe: [{ ...need, "force?": isRunning, then: next, "on-error": next }] };
});
