// The page, the guards and the analyzer all go by the chosen translation.
import { query } from "../views/queries";
import type { State } from "./state";

declare module "./state" {
  interface EditState {
    readonly "translation-mode"?: {
      readonly "open?"?: boolean;
      /** Only while the mode is open. With one the page has two columns. */
      readonly "translation-id"?: string | null;
      readonly "waiting-ai-run?"?: boolean;
    };
  }
}

declare module "../views/queries" {
  interface Queries {
    ":translation-mode/translation-id": () => string | null | undefined;
  }
}

export const shownTranslationId = (state: State): string | undefined =>
  state.edit?.["translation-mode"]?.["translation-id"] ?? undefined;

query(":translation-mode/translation-id", () => [":edit", ":translation-mode", ":translation-id"]);
