import { type AppEvent, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import { query } from "@client/core/views/queries";
import { getIn, type Keyword } from "@model/data";

type MainModalRequest = {
  /** Names what the modal shows. */
  readonly component: Keyword;
  readonly info?: unknown;
  /** A click beside the content closes it. */
  readonly "shadow?"?: boolean;
  readonly "shadow-color"?: string;
  readonly "shadow-event"?: AppEvent;
};

declare module "@client/core/loop/events" {
  interface Events {
    ":main-modal/open": MainModalRequest & { readonly dispatch?: AppEvent };
    /** From the shadow it closes only what may be closed that way; with a component only that one. */
    ":main-modal/close": { readonly "shadow?"?: boolean; readonly component?: Keyword };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":main-modal": () => (Partial<MainModalRequest> & { readonly "open?": boolean }) | undefined;
  }
}

declare module "@features/desk/desk-state" {
  interface DeskState {
    readonly "main-modal"?: Partial<MainModalRequest> & { readonly "open?": boolean };
  }
}

const path = [":desk/state", ":main-modal"] as const;

query(":main-modal", () => path);

handle(":main-modal/open", (_, { dispatch, ...modal }) => ({
  "apply-ops": [
    setAt(path, { ...modal, "open?": true, "shadow?": Boolean(modal["shadow?"] || modal["shadow-event"]) }),
  ],
  dispatch: dispatch ? [dispatch] : [],
}));

handle(":main-modal/close", ({ state }, payload) => {
  if (payload?.["shadow?"] && !getIn(state, [...path, ":shadow?"])) return undefined;
  if (payload?.component && payload.component !== getIn(state, [...path, ":component"])) return undefined;
  return { "apply-ops": [setAt(path, { "open?": false })] };
});
