import type { DocumentOperation, PathOperation } from "../operations/types";
import type { AppEvent } from "./events";

export type Delayed = { readonly event: AppEvent; readonly "delay-ms"?: number };

/** What a handler asks for. Each key is run by the runner that its owner registers; nil and false run nothing. */
export interface Effects {
  readonly "dispatch-first"?: readonly AppEvent[];
  readonly "document-ops"?: readonly DocumentOperation[];
  readonly "apply-ops"?: readonly PathOperation[];
  readonly dispatch?: readonly (AppEvent | Delayed)[];
  readonly "dispatch-after"?: readonly AppEvent[];
}

export type EffectKey = keyof Effects;
