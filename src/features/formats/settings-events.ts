/*
 * Declares the one event that carries a kind to switch to.
 */
import type { Keyword } from "@model/data";

declare module "@client/core/loop/events" {
  interface Events {
    ":doc-menu/switch-kind": { readonly kind: Keyword };
  }
}
