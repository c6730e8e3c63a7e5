import { effect } from "@client/core/loop/effects";
import { handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";

type ListHandle = { scrollToIndex(index: number, align?: "center"): void };

/** Without a handle the list is forgotten. */
type Registration = { readonly id: string; readonly virtuoso: ListHandle | null };

declare module "@client/core/loop/events" {
  interface Events {
    ":ui.virtuoso/set-ref": Registration;
    ":ui.virtuoso/at-bottom": { readonly id: string; readonly "at-bottom?": boolean };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "virtuoso/register"?: Registration;
    /** Brings a row of a windowed list into view; nothing happens while that list isn't shown. */
    readonly "scroll-to-index"?: { readonly id: string; readonly index: number; readonly align?: "center" };
  }
}

const lists = new Map<string, ListHandle>();

handle(":ui.virtuoso/set-ref", (_, list) => ({ "virtuoso/register": list }));
handle(":ui.virtuoso/at-bottom", (_, { id, "at-bottom?": isAtEnd }) => ({
  "apply-ops": [setAt([":ui", ":virtuoso", id, ":at-bottom?"], isAtEnd)],
}));

effect("virtuoso/register", ({ id, virtuoso: list }) => {
  if (list) lists.set(id, list);
  else lists.delete(id);
});
// Before the next paint: by then a list that the same event has brought is there.
effect("scroll-to-index", ({ id, index, align }, { platform: { window } }) => {
  window.requestAnimationFrame(() => lists.get(id)?.scrollToIndex(index, align));
});
