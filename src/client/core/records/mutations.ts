import type { Keyword } from "@model/data";

/**
 * Every action of the service that isn't an edit, as a function from its arguments to its answer. The folder
 * that owns an action declares it:
 *
 *     declare module "./mutations" {
 *       interface Mutations { ":support/create-request": (request: SupportRequest) => object }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: the features fill it
export interface Mutations {}

export type MutationId = keyof Mutations;
type MutationArguments<Id extends MutationId> = Mutations[Id] extends (...args: infer Args) => unknown
  ? Args
  : never;

declare const built: unique symbol;

/** An action with its arguments, as it is sent; only `action` builds one. */
export type Action = readonly [id: Keyword, ...args: unknown[]] & { readonly [built]: true };

export const action = <Id extends MutationId>(id: Id, ...args: MutationArguments<Id>): Action =>
  [id, ...args] as unknown as Action;
