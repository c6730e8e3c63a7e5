import type { ReactNode } from "react";

/** A paragraph in two versions, side by side: a row of a page that has the class "has-columns". */
export const ColumnRow = ({ children }: { readonly children: readonly [ReactNode, ReactNode] }) => (
  <div className="column-row">{children}</div>
);
