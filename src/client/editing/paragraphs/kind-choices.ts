import { editedScriptId, type ScriptId } from "@client/core/records/script-records";
import type { AccountSettings } from "@client/core/state/account";
import type { State } from "@client/core/state/state";
import { type Dict, dict, entries, type Keyword, lookup } from "@model/data";
import { containerKind } from "@model/document/containers";
import type { ElementChoice } from "@model/document/element-kinds";
import { documentKinds, elementChoices, nextKind } from "@model/document/kinds-by-template";
import type { OrderPath } from "@model/document/paragraph";
import { flavourId } from "@model/product/build";

/** False takes a built-in key away. */
type KindChoices<Key> = Dict<Key, Keyword | null | false>;
type NextKinds = Dict<Keyword, Keyword | null>;

declare module "@client/core/state/account" {
  interface AccountSettings {
    /** What Enter brings after each kind: in every script, and in single ones. */
    readonly "next-kinds"?: {
      readonly default?: NextKinds;
      readonly custom?: Dict<ScriptId, NextKinds>;
    };
    readonly "key-bindings"?: Dict<
      ScriptId,
      { readonly "kind-nums"?: KindChoices<number>; readonly "kind-chars"?: KindChoices<string> }
    >;
  }
}

export const isPlumetta = (state: State): boolean => (state["env-info"]?.app ?? flavourId) === "plumetta";

const settingsOf = (state: State): AccountSettings => state["current-account"]?.settings ?? {};

const ofScript = <Value>(state: State, byScript: Dict<ScriptId, Value> | undefined): Value | undefined => {
  const id = editedScriptId(state);
  return id && lookup(byScript, id);
};

export function kindAfter(state: State, kind: Keyword): Keyword {
  const chosen = settingsOf(state)["next-kinds"];
  const own = lookup(ofScript(state, chosen?.custom), kind);
  if (own && !lookup(state.document?.["custom-elements"], own)?.["deleted-at"]) return own;
  return nextKind(chosen?.default, kind, { "plumetta?": isPlumetta(state) });
}

type Offered = {
  readonly document: Parameters<typeof elementChoices>[0];
  readonly app: string;
  readonly isInNote?: boolean | undefined;
  readonly bindings?:
    | { readonly "kind-nums"?: KindChoices<number>; readonly "kind-chars"?: KindChoices<string> }
    | undefined;
};

/** The kinds on offer, each with the digit and the letter that choose it once the writer's own bindings are applied. */
export function offeredChoices({
  document,
  app,
  isInNote,
  bindings = {},
}: Offered): readonly ElementChoice[] {
  // A screenplay's own keys mean nothing in its notes.
  if (isInNote && app !== "plumetta") return noteChoices;
  const choices = elementChoices(document, app);
  const isOffered = (kind: Keyword) => choices.some((choice) => choice.kind === kind);
  const keyOf = <Key>(kind: Keyword, builtIn: Key | undefined, chosen: KindChoices<Key> = dict()) => {
    const own = Array.from(entries(chosen)).find(([, bound]) => bound === kind)?.[0];
    if (own !== undefined || builtIn === undefined) return own;
    // An element that took the key may have been deleted since.
    const taker = lookup(chosen, builtIn) ?? undefined;
    return taker === undefined || (taker && !isOffered(taker)) ? builtIn : undefined;
  };
  return choices.map((choice) => ({
    ...choice,
    num: keyOf(choice.kind, choice.num, bindings["kind-nums"]),
    char: keyOf(choice.kind, choice.char, bindings["kind-chars"]),
  }));
}

/** The kind that a letter or a digit chooses. */
export function kindOfKey(choices: readonly ElementChoice[], key: string | number): Keyword | undefined {
  const name = String(key).toLowerCase();
  const found =
    choices.find(({ char }) => char?.toLowerCase() === name) ??
    choices.find(({ num }) => num?.toString() === name);
  return found?.kind;
}

const noteChoices: readonly ElementChoice[] = documentKinds.map((choice, num) => ({ ...choice, num }));

/** The kinds that the focused paragraph can take. */
export const kindChoices = (state: State, isInNote = false): readonly ElementChoice[] =>
  offeredChoices({
    document: state.document,
    app: state["env-info"]?.app ?? flavourId,
    isInNote,
    bindings: ofScript(state, settingsOf(state)["key-bindings"]),
  });

const holdsProse = (state: State, path: OrderPath) =>
  isPlumetta(state) || containerKind(state, path) === ":note";

/** The kind of text about which nothing else is known. */
export function defaultKind(state: State, path: OrderPath): Keyword {
  if (holdsProse(state, path)) return ":general";
  return state.document?.format?.template === ":novel" ? ":novel-general" : ":action";
}

/** The kinds that may stand in an order; some of them are never chosen from a menu. */
export function kindsOffered(state: State, path: OrderPath): ReadonlySet<Keyword> {
  const chosen = kindChoices(state, containerKind(state, path) === ":note").map(({ kind }) => kind);
  return new Set([...chosen, ":image", holdsProse(state, path) ? ":title" : ":dual"]);
}
