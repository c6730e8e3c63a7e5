import { dict } from "@model/data";
import { type SignedIn, serveAction } from "@service/requests/registry";
import { fieldsOf, optionalId, refused, requiredId } from "@service/requests/request-checks";
import { templatesOf } from "@service/templates/lists";
import { projectEntries, projectFor } from "./projects";
import type { Project } from "./records";

function changeProject(request: SignedIn, params: unknown, change: (project: Project) => Project) {
  const { store, account } = request;
  const project = projectFor(request, account.id, requiredId(fieldsOf(params), "project-id"), "admin");
  const changed = store.put(":projects", project.id, change(project));
  return { updates: dict(projectEntries(request, account.id, changed)) };
}

serveAction(":projects/enable-audit-log", (request, params) =>
  changeProject(request, params, (project) => ({ ...project, "audit-log-enabled?": true })),
);

serveAction(":projects/set-default-template", (request, params) => {
  const templateId = optionalId(fieldsOf(params), "template-id") ?? null;
  return changeProject(request, params, (project) => {
    // Every member gets the content of a project's default.
    if (templateId && !templatesOf(request, request.account.id).some(({ id }) => id === templateId))
      throw refused("This template is no longer available.");
    return { ...project, info: { ...project.info, "default-template-id": templateId } };
  });
});
