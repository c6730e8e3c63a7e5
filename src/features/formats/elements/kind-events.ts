// The writer's own choices about kinds: their keys, and what Enter brings after them.
import { event, handle } from "@client/core/loop/events";
import { editedScriptId } from "@client/core/records/script-records";
import type { Account } from "@client/core/state/account";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { kindAfter, kindChoices, offeredChoices } from "@client/editing/paragraphs/kind-choices";
import type { EditedDraft } from "@features/drafts/queries";
import { type Keyword, lookup, type Path } from "@model/data";
import type { Document } from "@model/document/paragraph";
import { flavourId } from "@model/product/build";

declare module "@client/core/loop/events" {
  interface Events {
    /** Null takes the kind's key away. */
    ":elements/bind-key": { readonly kind: Keyword } & (
      | { readonly by: "num"; readonly key: number | null }
      | { readonly by: "char"; readonly key: string | null }
    );
    ":elements/set-next-kind": { readonly kind: Keyword; readonly next: Keyword };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":elements/next-kind": (kind: Keyword) => Keyword;
    /** A kind, or a section of the advanced options. */
    ":doc-menu/current-kind": () => Keyword | undefined;
  }
}

query(":doc-menu/current-kind", () => [":edit", ":doc-menu", ":current-kind"]);

query(":elements/next-kind", (kind) => ({
  inputs: [
    question(":app"),
    question(":current-account"),
    question(":edited-draft"),
    question(":document/custom-elements"),
  ],
  derive: (
    app: string,
    account: Account | null | undefined,
    draft: EditedDraft | undefined,
    custom: Document["custom-elements"],
  ) => {
    const document = { "custom-elements": custom };
    // Safe: the answer depends on these parts of the state alone.
    return kindAfter(
      { "env-info": { app }, "current-account": account, edit: { draft }, document } as State,
      kind,
    );
  },
}));

const setting = (p: Path, v: unknown) => event(":settings/set", { p, v });

handle(":elements/bind-key", ({ state }, { kind, by, key }) => {
  const scriptId = editedScriptId(state);
  const before = kindChoices(state).find((choice) => choice.kind === kind)?.[by] ?? null;
  if (!scriptId || key === before) return;
  const unbound = offeredChoices({ document: state.document, app: state["env-info"]?.app ?? flavourId });
  const builtIn = unbound.find((choice) => choice.kind === kind)?.[by];
  const keys = [":key-bindings", scriptId, `:kind-${by}s`];
  return {
    dispatch: [
      ...(key === null ? [] : [setting([...keys, key], kind)]),
      // Null removes the setting, and so gives back a built-in key, also to the element that had it before.
      ...(before === null ? [] : [setting([...keys, before], before === builtIn ? false : null)]),
    ],
  };
});

// A kind of the writer's own exists in one script only, so a choice that names it holds only there.
handle(":elements/set-next-kind", ({ state }, { kind, next }) => {
  const scriptId = editedScriptId(state);
  const isCustom = (each: Keyword) => lookup(state.document?.["custom-elements"], each) !== undefined;
  const ofScript = scriptId && [":next-kinds", ":custom", scriptId, kind];
  if (ofScript && (isCustom(kind) || isCustom(next))) return { dispatch: [setting(ofScript, next)] };
  const own = lookup(
    lookup(state["current-account"]?.settings?.["next-kinds"]?.custom, scriptId ?? ""),
    kind,
  );
  return {
    dispatch: [
      ...(ofScript && own ? [setting(ofScript, null)] : []),
      setting([":next-kinds", ":default", kind], next),
    ],
  };
});
