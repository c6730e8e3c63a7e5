import { query } from "../core/queries";

/** A part of the window beside the page; what has no width or is missing takes no room. */
export type SideArea = { readonly width?: number; readonly "unpinned?"?: boolean };

declare module "../core/queries" {
  interface Queries {
    ":left-gutter": () => SideArea | null | undefined;
    ":sidebar-left": () => SideArea | null | undefined;
    ":view-format/gutter-left": () => SideArea | null | undefined;
  }
}

query(":left-gutter", () => [":edit", ":left-gutter"]);
query(":sidebar-left", () => [":edit", ":sidebar"]);
query(":view-format/gutter-left", () => [":edit", ":view-format", ":gutter-left"]);
