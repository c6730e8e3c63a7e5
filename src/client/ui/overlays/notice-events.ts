import type { AppEvent } from "@client/core/loop/events";
import type { Keyword, PathSegment } from "@model/data";
import type { ReactNode } from "react";

/** A passing message to the writer. */
export type Notice = {
  /** A later notice with the same id replaces this one, and its sender can dismiss it. */
  readonly "notification-id"?: PathSegment;
  readonly kind?: ":error" | ":warn" | ":success" | ":info";
  readonly title?: string;
  readonly message?: ReactNode;
  /** Finds the message in the writer's language, for a notice that is written where `text` isn't at hand. */
  readonly "text-key"?: string;
  readonly emoji?: string;
  readonly icon?: Keyword;
  readonly shortcut?: Keyword;
  /** A small pill at the top in place of a card in the corner. */
  readonly "flash?"?: boolean;
  readonly "working?"?: boolean;
  /** Only read out: the page shows the same by itself. */
  readonly "heard?"?: boolean;
  /** Milliseconds; null keeps it until it is dismissed. */
  readonly "disappear-after"?: number | null;
  readonly button?: {
    readonly label: string;
    readonly event?: AppEvent;
    readonly events?: readonly AppEvent[];
    readonly "ok?"?: boolean;
  };
  /** The second answer to a question. */
  readonly "other-button"?: { readonly label: string; readonly event: AppEvent };
  readonly "contact-support?"?: boolean;
  /** Also tell the error tracker, as a warning; `report` adds to what it says. */
  readonly "report?"?: boolean;
  readonly report?: { readonly [entry: string]: unknown };
};

declare module "@client/core/loop/events" {
  interface Events {
    ":notifications/show": Notice;
    ":notifications/flash": Notice;
    ":notifications/shortcut-hint": { readonly shortcut: Keyword };
    ":notifications/cancel-disappear": { readonly "notification-id": PathSegment };
    ":notifications/dismiss": {
      readonly "notification-id": PathSegment;
      readonly "force?"?: boolean;
      /** Leaves another one alone that has taken its place meanwhile. */
      readonly "shown-at"?: number;
    };
  }
}
