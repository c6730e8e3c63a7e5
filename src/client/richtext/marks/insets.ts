import type { PageEntry } from "@model/document/lines/paginate-paragraph";
import type { RichText } from "@model/document/rich-text";
import type { EditDecorations } from "../editor/edit-decorations";

/** Something that stands between two characters of a field and is no part of its text. */
export type Inset = { readonly at: number; readonly key: string } & (
  | { readonly kind: "page-break"; readonly entry: PageEntry }
  | { readonly kind: "deleted-text" | "deletion-marker"; readonly value: RichText }
  | { readonly kind: "del-marker" }
);

export const insetHtml = ({ kind }: Inset) =>
  ({ tag: kind === "page-break" ? "div" : "span", className: `no-sel inset-${kind}` }) as const;

/** A break comes after the character at its offset; one at 0 stands before the paragraph. */
export const pageBreakInsets = (pages: readonly PageEntry[] = [], length: number): readonly Inset[] =>
  pages
    .filter(({ offset }) => offset > 0)
    .map((entry) => ({
      kind: "page-break",
      at: Math.min(entry.offset + 1, length),
      key: `page ${entry.page}`,
      entry,
    }));

export const deletionInsets = (decorations: EditDecorations = {}, length: number): readonly Inset[] => [
  ...(decorations["delete-marks"] ?? []).map(
    ({ offset, ...value }, index): Inset => ({
      kind: decorations["hover-deletes?"] ? "deletion-marker" : "deleted-text",
      at: Math.min(offset, length),
      key: `${decorations["hover-deletes?"] ? "marker" : "deleted"} ${index}`,
      value,
    }),
  ),
  ...(decorations["del-marker?"] ? [{ kind: "del-marker", at: length, key: "del-marker" } as const] : []),
];
