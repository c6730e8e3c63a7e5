import type { Keyword, Path } from "@model/data";

/**
 * Every question that views ask, as a function from its arguments to its answer. The folder that owns a
 * query declares it:
 *
 *     declare module "./queries" {
 *       interface Queries { ":comments/by-id": (id: CommentId) => Comment | undefined }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: the features fill it
export interface Queries {}

export type QueryId = keyof Queries;
export type QueryArguments<Id extends QueryId> = Queries[Id] extends (...args: infer Args) => unknown
  ? Args
  : never;
export type Answer<Id extends QueryId> = Queries[Id] extends (...args: never) => infer Result
  ? Result
  : never;

/** A query with its arguments; `question` builds one. `answer` is only for the compiler. */
export type Question<Result = unknown> = readonly [id: Keyword, ...args: unknown[]] & {
  readonly answer?: Result;
};

export const question = <Id extends QueryId>(id: Id, ...args: QueryArguments<Id>): Question<Answer<Id>> =>
  [id, ...args] as unknown as Question<Answer<Id>>;

type Answers<Inputs> = {
  [Place in keyof Inputs]: Inputs[Place] extends Question<infer Result> ? Result : never;
};

/** A place in the state, a value derived from other answers, or data that the service fills in. */
export type QuerySpec<Result = unknown, Inputs extends readonly Question[] = readonly Question[]> =
  | Path
  | {
      readonly inputs: Inputs;
      /** Gets the inputs' answers, in their order. */
      readonly derive: (...answers: Answers<Inputs>) => Result;
      /** Views are told only when the answer differs by value: for cheap answers with costly views. */
      readonly "check-equals?"?: boolean;
    }
  | RemoteSpec
  /** Known to the service alone. */
  | { readonly "server-only": true };

/** Data of the service that is kept at a state path; older than `max-age` milliseconds it is fetched again. */
export type RemoteSpec = { readonly remote: Question; readonly path: Path; readonly "max-age": number };

const specs = new Map<Keyword, (...args: never[]) => QuerySpec>();

/** Registers how a query is answered. */
export function query<Id extends QueryId, const Inputs extends readonly Question[]>(
  id: Id,
  spec: (...args: QueryArguments<Id>) => QuerySpec<Answer<Id>, Inputs>,
): void {
  specs.set(id as Keyword, spec as unknown as (...args: never[]) => QuerySpec);
}

export const specOf = (id: Keyword) => specs.get(id);
