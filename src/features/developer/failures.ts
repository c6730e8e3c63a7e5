// Each makes one part of the client fail, to see what the writer is shown and what is reported.
import type { Command } from "@client/core/loop/commands";
import { command } from "@client/core/loop/commands";
import type { System } from "@client/core/loop/components";
import { type Effects, effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import type { State } from "@client/core/state/state";
import { InvariantError } from "@model/data";
import type { DocumentOperation } from "@model/operations/types";
import { focusedParagraph, NO_CARET } from "./checks";
import { tell, warn } from "./notice";

declare module "@client/core/loop/events" {
  interface Events {
    ":dev/broken-op": null;
    ":dev/crash-loop": { readonly outer: { readonly inner: { readonly data: number } } };
    ":dev/put-nil-on-chan": null;
    ":dev/crash-app-loop": null;
    ":dev/crash-by-remote": null;
    ":dev/crash-quill-text-change": null;
    ":dev/crash-quill-loop": null;
    ":dev/crash-analyzer": null;
    ":dev/crash-server": null;
    ":dev/crash-persist-buffer": null;
    ":dev/disconnect-soon": null;
    ":dev/report-error": null;
    ":dev/close-db": null;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":dev/crash-server": () => object;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Breaks a part of the running system that no other effect reaches. */
    readonly "break-system"?: (system: System) => void;
  }
}

effect("break-system", (run, system) => run(system));

// Safe: it is there to be refused.
const unknownOperation = [":broken", {}] as unknown as DocumentOperation;

handle(":dev/broken-op", () => ({ "document-ops": [unknownOperation] }));
handle(":dev/crash-by-remote", () => ({
  dispatch: [event(":bulk-apply-remote-ops", { ops: [unknownOperation] })],
}));

handle(":dev/crash-loop", (_, payload) => {
  throw new InvariantError("A handler was told to fail", payload);
});

// The queue takes nothing for its own end. This is the least that it hands on.
handle(":dev/put-nil-on-chan", () => ({
  "break-system": (system) => system[":main-events"].put({} as never),
}));

handle(":dev/crash-app-loop", ({ state }) =>
  state["env-info"]?.["desktop?"]
    ? { "host/events": [[":dev/crash-app-loop"]] }
    : warn("Only the desktop app has a loop of its own."),
);

/** The field reports the failure and lives on. */
const breakField = (state: State, broken: Command): Effects => {
  const focused = focusedParagraph(state);
  return focused
    ? {
        ...tell("The field has failed and reported it."),
        "send-commands": [{ "paragraph-id": focused.id, command: broken }],
      }
    : warn(NO_CARET);
};

// Safe: both commands are there to be refused.
handle(":dev/crash-quill-text-change", ({ state }) =>
  breakField(state, command(":quill/change-text", null as never)),
);
handle(":dev/crash-quill-loop", ({ state }) => breakField(state, [":quill/unknown"] as unknown as Command));

handle(":dev/crash-analyzer", () => ({ analyzer: [[":analyzer.dev/crash"]] }));
handle(":dev/crash-server", () => ({
  mutate: [
    {
      action: action(":dev/crash-server"),
      "error-notice": { message: "The service has failed on this request." },
    },
  ],
}));

handle(":dev/crash-persist-buffer", () => ({
  "break-system": (system) => system[":editor.system/persist-buffer"]({ event: null as never }),
}));

handle(":dev/disconnect-soon", () => ({
  dispatch: [{ event: event(":dev/disconnect"), "delay-ms": 3000 }],
}));

handle(":dev/report-error", () => ({ ...tell("Reported."), "error-tracker": { "error-msg": "dev--yo" } }));

// The next command finds no database and opens it anew.
handle(":dev/close-db", () => ({ db: [{ event: [":db/drop-handle"] }] }));
