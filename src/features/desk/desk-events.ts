import { handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { setOf } from "@model/data";
import { setDeskState } from "./desk-state";

declare module "@client/core/loop/events" {
  interface Events {
    /** The message with this key is not shown again until the client starts anew. */
    ":desk/dismiss": { readonly item: string };
    ":desk/undismiss": { readonly item: string };
    /** Fetches the desk's records; with `max-age` only when they are older than so many milliseconds. */
    ":desk/fetch": { readonly "force?"?: boolean; readonly "max-age"?: number };
  }
}

for (const [id, change] of [
  [":desk/dismiss", "add"],
  [":desk/undismiss", "delete"],
] as const) {
  handle(id, ({ state }, { item }) => ({
    "apply-ops": setDeskState({
      dismissed: (state["desk/state"]?.dismissed ?? setOf<string>())[change](item),
    }),
  }));
}

handle(":app/after-ready", () => ({ "apply-ops": [setAt([":env-info", ":host-ready?"], true)] }));
