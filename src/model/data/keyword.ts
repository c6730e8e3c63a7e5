/** A keyword of the stored data, with its colon: `":scene"`, `":ui/open"`. */
export type Keyword = `:${string}`;

/** A text that carries the kind of its id: plain texts fit, ids of another kind don't. */
export type Id<Kind extends string> = string & { readonly __id?: Kind };

const KEYWORD = /^:[A-Za-z*+!?<=>_$&%.-][\w*+!?<=>$&%.#:-]*(\/[\w*+!?<=>$&%.#:-]+)?$/;
const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/;

export const isKeyword = (value: unknown): value is Keyword =>
  typeof value === "string" && value.charCodeAt(0) === 58 && KEYWORD.test(value);

export const isUuid = (value: unknown): value is string =>
  typeof value === "string" && value.length === 36 && value.charCodeAt(8) === 45 && UUID.test(value);

/** The key of a record that a keyword names: `":kind"` gives `"kind"`. */
export const nameOf = <Name extends string>(keyword: `:${Name}`): Name => keyword.slice(1) as Name;

export const keywordOf = <Name extends string>(name: Name): `:${Name}` => `:${name}`;
