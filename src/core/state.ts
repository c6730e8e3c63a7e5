import type { Document } from "../document/paragraph";

/** The one immutable map that a client shows. Each feature declares the keys that it owns. */
export interface State {
  readonly document?: Document;
}
