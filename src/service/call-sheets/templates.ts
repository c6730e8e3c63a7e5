// Reading, renaming and deleting the templates of a schedule's call sheets.
import { builtInTemplate } from "@model/call-sheets/records";
import { dict, getIn, type Path, removeIn } from "@model/data";
import { wholeScript } from "@service/production/distributions";
import { tellFacts } from "@service/requests/facts";
import { type SignedIn, serveAction, serveQuery, serveSubject } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalText,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import type { Script } from "@service/scripts/records";
import {
  announce,
  defaultIdPath,
  infoEntry,
  listEntry,
  listedTemplates,
  type StoredTemplate,
  TEMPLATES,
} from "./records";

export const LONGEST_TITLE = 300;

export function titleIn(fields: Fields): string {
  const title = optionalText(fields, "title", 10_000).trim().slice(0, LONGEST_TITLE);
  if (!title) throw refused("Template title is required.");
  return title;
}

declare module "@service/requests/registry" {
  interface Subjects {
    ":call-sheet-template": { readonly template: StoredTemplate; readonly script: Script };
  }
}

function templateFor(request: SignedIn, id: string) {
  const template = request.store.get(TEMPLATES, id);
  if (!template) throw notFound();
  return { template, ...wholeScript(request, template["script-id"]) };
}

serveSubject(":call-sheet-template", (request, fields) =>
  templateFor(request, requiredId(fields, "template-id")),
);

tellFacts(({ settings }) => ({ "weather-icon-base": settings.weatherIcons }));

serveQuery(":schedule.call-sheet/default-templates", () =>
  dict<Path, unknown>([
    [[":schedule.call-sheet/default-templates"], { "template-ids": [builtInTemplate.id] }],
    [[":schedule.call-sheet/info", builtInTemplate.id], builtInTemplate],
  ]),
);

serveQuery(":schedule.call-sheet/script-templates", (request, scriptId) => {
  const { id } = wholeScript(request, String(scriptId)).script;
  return dict([
    listEntry(request, id),
    ...listedTemplates(request, id).map((each) => infoEntry(request, each)),
  ]);
});

serveQuery(":schedule.call-sheet/info", (request, id) =>
  dict([infoEntry(request, templateFor(request, String(id)).template)]),
);

serveAction(":schedule.call-sheet/rename-template", (request, params, { template, script }) => {
  const title = titleIn(fieldsOf(params));
  const renamed = request.store.put(TEMPLATES, template.id, { ...template, title });
  return { updates: announce(request, script.id, [infoEntry(request, renamed)]) };
});

serveAction(":schedule.call-sheet/delete-template", (request, _, { template, script }) => {
  const { store } = request;
  store.transaction(() => {
    store.remove(TEMPLATES, template.id);
    if (getIn(script.info, defaultIdPath) === template.id)
      store.put(":scripts", script.id, { ...script, info: removeIn(script.info, defaultIdPath) });
  });
  const gone = [[":schedule.call-sheet/info", template.id], { "gone?": true }] as const;
  return { updates: announce(request, script.id, [listEntry(request, script.id), gone]) };
});
