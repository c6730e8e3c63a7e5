import { dict, type Path, setIn } from "@model/data";
import { implies } from "@model/sharing/roles";
import { forgetWith } from "@service/accounts/forgetting";
import { projectEntries, projectFor } from "@service/desk/projects";
import { type SignedIn, serveAction, serveQuery, serveSubject } from "@service/requests/registry";
import { fieldsOf, notFound, optionalText, refused, requiredId } from "@service/requests/request-checks";
import { projectRole } from "@service/sharing/access";
import type { Service } from "@service/start";
import { newId } from "@service/storage/ids";
import { hashToken, randomToken } from "@service/storage/secrets";
import { recordKind } from "@service/storage/store";

export type ApiKey = {
  readonly id: string;
  readonly "project-id": string;
  readonly "created-by": string;
  readonly "secret-hash": string;
  readonly label: string;
  readonly "inserted-at": Date;
  readonly "last-used-at"?: Date;
  readonly "revoked-at"?: Date;
};

declare module "@service/storage/store" {
  interface Records {
    ":api-keys": ApiKey;
  }
}

recordKind(":api-keys", ["project-id", "created-by", "secret-hash"]);
forgetWith(":projects", ":api-keys", "project-id");
forgetWith(":accounts", ":api-keys", "created-by");

export const offersApi = ({ settings }: Service): boolean => !settings.featuresOff.includes(":api");

/** A key opens what its maker could open, who is an admin of the project. */
export const holds = ({ store }: Service, key: ApiKey): boolean =>
  !key["revoked-at"] && implies(projectRole(store, key["created-by"], key["project-id"]), "admin");

type Entry = readonly [Path, unknown];

/** The newest first. */
function keyEntries(service: Service, projectId: string): Entry[] {
  const keys = service.store
    .find(":api-keys", "project-id", projectId)
    .toSorted((a, b) => b["inserted-at"].getTime() - a["inserted-at"].getTime());
  return [
    [[":api-keys/by-project", projectId], { ids: keys.map(({ id }) => id) }],
    ...keys.map((key): Entry => {
      const { "secret-hash": _, ...shown } = key;
      return [[":api-keys/by-id", key.id], { ...shown, "holds?": holds(service, key) }];
    }),
  ];
}

serveQuery(":api-keys/for-project-id", (request, params) => {
  const id = requiredId(fieldsOf(params), "project-id");
  return dict(keyEntries(request, projectFor(request, request.account.id, id, "admin").id));
});

serveAction(":api-keys/create", (request, _, { project }) => {
  const { store, account } = request;
  if (!offersApi(request)) throw refused("The API is switched off on this server.");
  const id = newId();
  const secret = `key_${randomToken()}`;
  const enabled = { ...project, info: setIn(project.info, [":api", ":enabled?"], true) };
  store.transaction(() => {
    store.put(":projects", project.id, enabled);
    store.put(":api-keys", id, {
      id,
      "project-id": project.id,
      "created-by": account.id,
      "secret-hash": hashToken(secret),
      label: "",
      "inserted-at": new Date(),
    });
  });
  return {
    updates: dict([...projectEntries(request, account.id, enabled), ...keyEntries(request, project.id)]),
    then: { "api-key-id": id, secret },
  };
});

declare module "@service/requests/registry" {
  interface Subjects {
    ":api-key": { readonly key: ApiKey };
  }
}

serveSubject(":api-key", ({ store, account }, fields) => {
  const key = store.get(":api-keys", requiredId(fields, "api-key-id"));
  const role = key && projectRole(store, account.id, key["project-id"]);
  if (!key || !role) throw notFound();
  return { key, role };
});

function changeKey(request: SignedIn, key: ApiKey, changes: Partial<ApiKey>) {
  const { store } = request;
  if (!key["revoked-at"]) store.put(":api-keys", key.id, { ...key, ...changes });
  return { updates: dict(keyEntries(request, key["project-id"])) };
}

serveAction(":api-keys/set-label", (request, params, { key }) =>
  changeKey(request, key, { label: optionalText(fieldsOf(params), "label", 200).trim() }),
);

serveAction(":api-keys/revoke", (request, _, { key }) =>
  changeKey(request, key, { "revoked-at": new Date() }),
);
