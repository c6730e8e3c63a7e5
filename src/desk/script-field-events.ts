import type { ScriptId } from "./script-records";

declare module "../core/events" {
  interface Events {
    ":scripts/update-fields": {
      readonly fields: { readonly title?: string; readonly subtitle?: string };
      readonly entity: readonly [":scripts", ScriptId];
    };
  }
}
