import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import type { MutationRequest } from "@client/core/records/mutate";
import { action } from "@client/core/records/mutations";
import { isUiToggled } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import { query, question } from "@client/core/views/queries";
import type { Text } from "@client/core/views/translation";
import { type Dict, lookup } from "@model/data";
import { modalFlag } from "../modal-place";

export type ApiKey = {
  readonly id: string;
  readonly "project-id": string;
  readonly label: string;
  readonly "inserted-at": Date;
  readonly "last-used-at"?: Date | null;
  readonly "revoked-at"?: Date | null;
  /** Its maker is still an admin of the project, and nobody has revoked it. */
  readonly "holds?": boolean;
};

type OfProject = { readonly "project-id": string };
type OfKey = { readonly "api-key-id": string };
type Labelled = OfKey & { readonly label: string };
type KeyList = { readonly ids?: readonly string[]; readonly "remote/loading?"?: boolean };

declare module "@client/core/state/state" {
  interface State {
    readonly "api-keys/by-id"?: Dict<string, ApiKey>;
  }
  interface EditState {
    /** By project, until its maker has copied it. */
    readonly "api-keys/created-secret"?: Dict<string, string | null | undefined> | null;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":api-keys/refresh": OfProject;
    /** The first key also enables the project's API. */
    ":api-keys/create": OfProject;
    ":api-keys/created": OfProject & { readonly secret?: string };
    ":api-keys/start-rename": OfKey;
    ":api-keys/set-label": Labelled;
    ":api-keys/revoke": OfKey;
    ":api-keys/hide-created-secret": OfProject;
    ":api-keys/forget-secrets": null;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":api-keys/create": (params: OfProject) => OfKey & { readonly secret: string };
    ":api-keys/set-label": (params: Labelled) => object;
    ":api-keys/revoke": (params: OfKey) => object;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":api-keys/for-project-id": (of: OfProject) => KeyList | undefined;
    ":api-keys/by-id": (id: string) => ApiKey | undefined;
    ":api-keys/created-secret": (projectId: string) => string | null | undefined;
  }
}

const secretsPath = [":edit", ":api-keys/created-secret"] as const;

export const creatingKey = (projectId: string) => [":api-keys/create-for-project-id", projectId] as const;
export const revokingKey = (id: string) => [":api-keys/revoke", id] as const;
export const editingSetting = (id: string) => [":api-key-editing", id] as const;

query(":api-keys/for-project-id", (of) => ({
  remote: question(":api-keys/for-project-id", of),
  path: [":api-keys/by-project", of["project-id"]],
  "max-age": 5000,
}));
query(":api-keys/by-id", (id) => [":api-keys/by-id", id]);
query(":api-keys/created-secret", (projectId) => [...secretsPath, projectId]);

const reported = (text: Text, request: MutationRequest): readonly MutationRequest[] => [
  {
    ...request,
    "error-notice": { "default-message": text("api-keys/failed", "The key could not be saved.") },
  },
];

handle(":api-keys/refresh", (_, of) => ({
  subscribe: [{ route: question(":api-keys/for-project-id", of), "force?": true }],
}));

handle(":api-keys/create", ({ text }, of) => ({
  mutate: reported(text, {
    action: action(":api-keys/create", of),
    key: creatingKey(of["project-id"]),
    then: event(":api-keys/created", of),
  }),
}));

handle(":api-keys/created", ({ state }, { "project-id": id, secret }) => ({
  "apply-ops": isUiToggled(state, modalFlag) ? [setAt([...secretsPath, id], secret)] : [],
  // The action's status holds a copy of the answer.
  dispatch: [event(":mutate/clear", { key: creatingKey(id) })],
}));

handle(":api-keys/hide-created-secret", (_, { "project-id": id }) => ({
  "apply-ops": [setAt([...secretsPath, id], null)],
}));

handle(":api-keys/forget-secrets", ({ state }) =>
  isUiToggled(state, modalFlag) ? undefined : { "apply-ops": [setAt(secretsPath, null)] },
);
afterChangesOf([[":edit", ":ui", ":toggles", modalFlag]], event(":api-keys/forget-secrets"));

handle(":api-keys/start-rename", (_, { "api-key-id": id }) => ({
  dispatch: [event(":ui/set-value", { setting: editingSetting(id), value: true })],
}));

handle(":api-keys/set-label", ({ state, text }, change) => {
  const id = change["api-key-id"];
  const isSame = lookup(state["api-keys/by-id"], id)?.label === change.label.trim();
  return {
    dispatch: [event(":ui/set-value", { setting: editingSetting(id), value: false })],
    mutate:
      !isSame &&
      reported(text, {
        action: action(":api-keys/set-label", change),
        "keep-as": [":api-keys", id, ":label"],
      }),
  };
});

handle(":api-keys/revoke", ({ text }, of) => ({
  mutate: reported(text, { action: action(":api-keys/revoke", of), key: revokingKey(of["api-key-id"]) }),
}));
