import type { ReactNode } from "react";

/** The row at the foot of every dialog: the primary button, further ways, "Cancel". */
export const DialogButtons = ({ children }: { readonly children: ReactNode }) => (
  <footer className="dialog-buttons">{children}</footer>
);
