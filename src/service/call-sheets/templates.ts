// Reading, renaming and deleting the templates of a schedule's call sheets.
import { builtInTemplate } from "@model/call-sheets/records";
import { dict, getIn, type Path, removeIn } from "@model/data";
import { scriptOfDistributions } from "@service/production/distributions";
import { tellFacts } from "@service/requests/facts";
import { type SignedIn, serveAction, serveQuery } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  notFound,
  optionalText,
  refused,
  requiredId,
} from "@service/requests/request-checks";
import { announce, defaultIdPath, infoEntry, listEntry, listedTemplates, TEMPLATES } from "./records";

export const LONGEST_TITLE = 300;

export function titleIn(fields: Fields): string {
  const title = optionalText(fields, "title", 10_000).trim().slice(0, LONGEST_TITLE);
  if (!title) throw refused("Template title is required.");
  return title;
}

function templateFor(request: SignedIn, id: string, least: "readonly" | "author") {
  const template = request.store.get(TEMPLATES, id);
  if (!template) throw notFound();
  return { template, script: scriptOfDistributions(request, template["script-id"], least) };
}

tellFacts(({ settings }) => ({ "weather-icon-base": settings.weatherIcons }));

serveQuery(":schedule.call-sheet/default-templates", () =>
  dict<Path, unknown>([
    [[":schedule.call-sheet/default-templates"], { "template-ids": [builtInTemplate.id] }],
    [[":schedule.call-sheet/info", builtInTemplate.id], builtInTemplate],
  ]),
);

serveQuery(":schedule.call-sheet/script-templates", (request, scriptId) => {
  const { id } = scriptOfDistributions(request, String(scriptId), "readonly");
  return dict([
    listEntry(request, id),
    ...listedTemplates(request, id).map((each) => infoEntry(request, each)),
  ]);
});

serveQuery(":schedule.call-sheet/info", (request, id) =>
  dict([infoEntry(request, templateFor(request, String(id), "readonly").template)]),
);

serveAction(":schedule.call-sheet/rename-template", (request, params) => {
  const fields = fieldsOf(params);
  const { template, script } = templateFor(request, requiredId(fields, "template-id"), "author");
  const renamed = request.store.put(TEMPLATES, template.id, { ...template, title: titleIn(fields) });
  return { updates: announce(request, script.id, [infoEntry(request, renamed)]) };
});

serveAction(":schedule.call-sheet/delete-template", (request, params) => {
  const { store } = request;
  const { template, script } = templateFor(request, requiredId(fieldsOf(params), "template-id"), "author");
  store.transaction(() => {
    store.remove(TEMPLATES, template.id);
    if (getIn(script.info, defaultIdPath) === template.id)
      store.put(":scripts", script.id, { ...script, info: removeIn(script.info, defaultIdPath) });
  });
  const gone = [[":schedule.call-sheet/info", template.id], { "gone?": true }] as const;
  return { updates: announce(request, script.id, [listEntry(request, script.id), gone]) };
});
