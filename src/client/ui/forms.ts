// The values of named forms. They belong to the open draft, and handlers read them as views do.
import { handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { useQuery } from "@client/core/views/view";
import { getIn, isTruthy, type Keyword, type Path, setOf, ValueSet } from "@model/data";

/**
 * Every form with its values. The folder that owns a form declares it:
 *
 *     declare module "@client/ui/forms" {
 *       interface Forms { ":notes/rename": { readonly "open?"?: boolean; readonly title?: string } }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: the features fill it
export interface Forms {}

type FormId = keyof Forms;

/** A field's keyword, or the path to a value inside a field. */
type FormKey = Keyword | Path;

type InForm = { readonly form: FormId };
type Item = InForm & { readonly key: FormKey; readonly item: unknown };

declare module "@client/core/state/state" {
  interface EditState {
    readonly forms?: unknown;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":forms/set": { [Id in FormId]: { readonly form: Id; readonly value: Forms[Id] | null } }[FormId];
    ":forms/reset": InForm;
    ":forms/set-field": InForm & { readonly key: FormKey; readonly value: unknown };
    ":forms/toggle": InForm & { readonly flag: FormKey };
    ":forms/toggle-off": InForm & { readonly flag: FormKey };
    /** Of a field that holds a set. */
    ":forms/add": Item;
    ":forms/rem": Item;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":forms/data": (form: FormId) => unknown;
    ":forms/value": (form: FormId, key: FormKey) => unknown;
  }
}

const formPath = (form: FormId): Path => [":edit", ":forms", form];

const fieldPath = (form: FormId, key: FormKey): Path => [
  ...formPath(form),
  ...(typeof key === "string" ? [key] : key),
];

// Safe, here and below: only the events of this file write a form.
export const formOf = <Id extends FormId>(state: State, form: Id) =>
  (getIn(state, formPath(form)) ?? undefined) as Forms[Id] | undefined;

export const useForm = <Id extends FormId>(form: Id) =>
  (useQuery(":forms/data", form) ?? undefined) as Forms[Id] | undefined;

query(":forms/data", formPath);
query(":forms/value", fieldPath);

const setting = (p: Path, value: unknown) => ({ "apply-ops": [{ p, set: value ?? null }] });

function itemsAt(state: State, path: Path): ValueSet<unknown> {
  const items = getIn(state, path);
  return items instanceof ValueSet ? items : setOf(Array.isArray(items) ? items : []);
}

handle(":forms/set", (_, { form, value }) => setting(formPath(form), value));
handle(":forms/reset", (_, { form }) => setting(formPath(form), null));
handle(":forms/set-field", (_, { form, key, value }) => setting(fieldPath(form, key), value));
handle(":forms/toggle-off", (_, { form, flag }) => setting(fieldPath(form, flag), false));

handle(":forms/toggle", ({ state }, { form, flag }) => {
  const path = fieldPath(form, flag);
  return setting(path, !isTruthy(getIn(state, path)));
});

handle(":forms/add", ({ state }, { form, key, item }) => {
  const path = fieldPath(form, key);
  return setting(path, itemsAt(state, path).add(item));
});

handle(":forms/rem", ({ state }, { form, key, item }) => {
  const path = fieldPath(form, key);
  return setting(path, itemsAt(state, path).delete(item));
});
