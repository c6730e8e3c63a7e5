import { dict } from "@model/data";
import { textFor } from "@service/accounts/language";
import { isStaff } from "@service/accounts/view";
import { firstDocument } from "@service/drafts/first-document";
import { starterScripts } from "@service/drafts/starter-scripts";
import { type ActionReply, type SignedIn, serveAction } from "@service/requests/registry";
import {
  type Fields,
  fieldsOf,
  optionalId,
  refused,
  requiredText,
  tooWeak,
} from "@service/requests/request-checks";
import { createScript } from "@service/scripts/new-script";
import { scriptEntries } from "@service/scripts/views";
import { addGrant } from "@service/sharing/access";
import { changeAccess } from "@service/sharing/change-access";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { copyProjectInto, prepareCopies } from "./duplicate-project";
import { projectEntries, projectFor } from "./projects";
import type { Project } from "./records";

/** An empty project that the account owns. */
export function createProject(service: Service, accountId: string, name: string): Project {
  const { store } = service;
  const id = newId();
  return changeAccess(service, accountId, () => {
    addGrant(store, { "project-id": id }, accountId, "owner");
    const project = { id, name, "created-by": accountId, "inserted-at": new Date(), info: {} };
    return store.put(":projects", id, project);
  });
}

/** A series is a project with a season outline. */
function withBible(request: SignedIn, project: Project): Project {
  const { store, account, settings } = request;
  const document = firstDocument(settings.flavour);
  const bible = createScript(request, account.id, {
    document: { ...document, format: { ...document.format, template: ":tv" } },
    fields: { title: "Season Outline & Bible", "project-id": project.id, info: { "bible?": true } },
  });
  return store.put(":projects", project.id, { ...project, "bible-id": bible.id });
}

function sampleSeries(request: SignedIn, project: Project): Project {
  if (!isStaff(request, request.account)) throw tooWeak();
  const text = textFor(request.account);
  createScript(request, request.account.id, {
    document: firstDocument(request.settings.flavour, starterScripts.get(":first-script")?.(text)),
    fields: { title: text("starter/title", "My First Script"), "project-id": project.id },
  });
  return withBible(request, project);
}

/** The project that is to be copied. */
function sourceOf(request: SignedIn, fields: Fields): Project | undefined {
  const id = optionalId(fields, "duplicate-of");
  if (!id) return undefined;
  if (request.settings.featuresOff.includes(":project-duplication"))
    throw refused("Projects can't be duplicated here.");
  return projectFor(request, request.account.id, id, "admin");
}

function filled(request: SignedIn, project: Project, fields: Fields): Project {
  const source = sourceOf(request, fields);
  if (source) return copyProjectInto(request, source, project);
  if (fields["mando?"] === true) return sampleSeries(request, project);
  return fields["kind"] === ":bible" ? withBible(request, project) : project;
}

function create(request: SignedIn, fields: Fields): ActionReply {
  const { store, account } = request;
  const name = requiredText(fields, "name", 500).trim();
  if (name === "") throw refused("Please enter a name.");
  const project = store.transaction(() => filled(request, createProject(request, account.id, name), fields));
  const bible = store.get(":scripts", project["bible-id"]);
  return {
    updates: dict([
      ...projectEntries(request, account.id, project),
      ...(bible ? scriptEntries(request, account.id, bible) : []),
    ]),
    then: { "project-id": project.id },
  };
}

serveAction(":projects/create", (request, params) => {
  const fields = fieldsOf(params);
  const source = sourceOf(request, fields);
  return source
    ? prepareCopies(request, source).then(() => create(request, fields))
    : create(request, fields);
});
