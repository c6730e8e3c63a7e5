import type { DocumentOperation, PathOperation } from "@model/operations/types";
import type { System } from "./components";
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

type EffectKey = keyof Effects;

/**
 * Carries out one effect. What it throws at once counts as a crash of the event; work that ends later reports
 * by dispatching events.
 */
type EffectRunner<Value = never> = (value: Value, system: System) => void;

const runners = new Map<string, EffectRunner>();

/** Registers the one runner of an effect, which its owner declares in `Effects`. */
export function effect<Key extends EffectKey>(
  key: Key,
  runner: EffectRunner<Exclude<Effects[Key], undefined | null | false>>,
): void {
  runners.set(key, runner as EffectRunner);
}

export const runnerOf = (key: string): EffectRunner | undefined => runners.get(key);
