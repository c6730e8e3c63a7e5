import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { serviceFacts } from "@model/product/service-facts";

declare module "@client/core/views/queries" {
  interface Queries {
    /** The service has a model, and the writer has AI features on. */
    ":ai/enabled?": () => boolean;
    /** The same, and the service has a model for these too. */
    ":ai/makes?": (what: "pictures?" | "videos?") => boolean;
    /** Where the text goes, also that of a table read. */
    ":ai/model-host": () =>
      | { readonly host?: string | null; readonly "speech-host"?: string | null }
      | undefined;
  }
}

const isEnabled = (extraData: unknown, isWanted: boolean | undefined): boolean =>
  Boolean(isWanted && serviceFacts(extraData)["model?"]);

export const isAiEnabled = (state: State): boolean =>
  isEnabled(state["extra-data"], state["current-account"]?.settings?.["ai-features?"]);

query(":ai/enabled?", () => ({
  inputs: [question(":extra-data"), question(":settings/ai-features?")],
  derive: isEnabled,
}));

query(":ai/makes?", (what) => ({
  inputs: [question(":ai/enabled?"), question(":extra-data")],
  derive: (isOn: boolean, extraData: unknown) => Boolean(isOn && serviceFacts(extraData)[what]),
}));

query(":ai/model-host", () => ({
  remote: question(":ai/model-host"),
  path: [":ai/model-host"],
  "max-age": 60_000,
}));
