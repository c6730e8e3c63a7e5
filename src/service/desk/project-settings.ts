import { dict } from "@model/data";
import { type SignedIn, serveAction } from "@service/requests/registry";
import { fieldsOf, optionalId, refused } from "@service/requests/request-checks";
import { templatesOf } from "@service/templates/lists";
import { projectEntries } from "./projects";
import type { Project } from "./records";

function save(request: SignedIn, project: Project) {
  request.store.put(":projects", project.id, project);
  return { updates: dict(projectEntries(request, request.account.id, project)) };
}

serveAction(":projects/enable-audit-log", (request, _, { project }) =>
  save(request, { ...project, "audit-log-enabled?": true }),
);

serveAction(":projects/set-default-template", (request, params, { project }) => {
  const templateId = optionalId(fieldsOf(params), "template-id") ?? null;
  // Every member gets the content of a project's default.
  if (templateId && !templatesOf(request, request.account.id).some(({ id }) => id === templateId))
    throw refused("This template is no longer available.");
  return save(request, { ...project, info: { ...project.info, "default-template-id": templateId } });
});
