// The views that can be printed. A feature registers one for each of its kinds and dispatches `:print-view/open`.
import type { ComponentType } from "react";

/** Each feature declares its kinds, with the data that the view gets: `":shot-list": ShotListPrint`. */
// biome-ignore lint/suspicious/noEmptyInterface: the features fill it
export interface PrintViews {}

type PrintKind = keyof PrintViews;

type PrintOptions = {
  readonly title: string;
  readonly filename?: string;
  readonly "landscape?"?: boolean;
  /** The PDF goes to a distribution of this date instead of the printer. */
  readonly "distro?"?: boolean;
  readonly date?: unknown;
  /** The browser's own command prints already. */
  readonly "printed?"?: boolean;
};

export type PrintRequest = {
  [Kind in PrintKind]: PrintOptions & { readonly kind: Kind; readonly data: PrintViews[Kind] };
}[PrintKind];

/** A request of any kind, as the state holds it. */
export type OpenPrint = PrintOptions & { readonly id: string; readonly kind: string; readonly data: unknown };

export type PrintViewProps<Data> = { readonly data: Data; readonly title: string };

const views = new Map<string, ComponentType<PrintViewProps<unknown>>>();

/** The view is drawn whole, in the light theme, and printed once its pictures have loaded. */
export function placePrintView<Kind extends PrintKind>(
  kind: Kind,
  view: ComponentType<PrintViewProps<PrintViews[Kind]>>,
): void {
  // A request's type pairs each kind with its data.
  views.set(kind, view as ComponentType<PrintViewProps<unknown>>);
}

export const printViewOf = (kind: string) => views.get(kind);
