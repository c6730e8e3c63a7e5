// What was last copied is known to all windows of the browser, and after a reload. Other programs can read whatever is on
// the system's clipboard, so that has no more than one sees; the rest is kept here.
import type { Effects } from "@client/core/loop/effects";
import { type Events, event, handle } from "@client/core/loop/events";
import type { Topic } from "@client/core/routes/topics";
import { carryOver } from "@client/core/state/carried-state";
import { setAt } from "@client/core/state/set-at";
import type { EditState, State } from "@client/core/state/state";
import { COPIED } from "@client/core/storage/local-storage";
import { keepOverReload } from "@client/core/window/over-reload";
import { dict, equal, getIn, lookup } from "@model/data";
import { type Document, type OrderPath, type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { PathOperation } from "@model/operations/types";

declare module "@client/core/loop/events" {
  interface Events {
    /** Looks for what is pasted among what other windows have copied, and pastes it then. */
    ":clipboard/recall": Events[":paste"];
    /** What this window had copied before it was loaded anew. */
    ":clipboard/found": NonNullable<EditState["clipboard"]>;
  }
}

/** Copied paragraphs, whole or cut to the selection. */
export type Copied = {
  readonly "account-id": string | undefined;
  readonly topic: Topic | null;
  /** As other programs get it. */
  readonly text: string;
  readonly paragraphs: readonly Paragraph[];
  readonly "order-path": OrderPath;
  /** Those that were copied whole, with their alternates. */
  readonly whole: readonly { readonly id: ParagraphId; readonly alternates: readonly Paragraph[] }[];
  readonly translations: Document["translations"];
  /** They were cut, and wait to be pasted. */
  readonly "cut?": boolean;
};

/** More than a film has. Unsent work needs the room, too. */
const MOST_LETTERS = 200_000;

/** Another account may have signed in since. */
const isOwn = (state: State, copied: Partial<Copied> | null | undefined): boolean =>
  copied?.["account-id"] === state["current-account"]?.id;

const fits = (copied: Partial<Copied> | undefined): boolean => (copied?.text?.length ?? 0) <= MOST_LETTERS;

export const keepCopied = (copied: Copied): Effects => ({
  storage: { items: dict([[COPIED, fits(copied) ? copied : null]]) },
});

// A window knows its own copies in every draft, and after a reload.
carryOver("clipboard");
keepOverReload(
  COPIED,
  (state) => {
    const copied = state.edit?.clipboard;
    return isOwn(state, copied) && fits(copied) ? copied : undefined;
  },
  (copied) => event(":clipboard/found", { ...copied, "cut?": false }),
);
handle(":clipboard/found", (_, copied) => ({ "apply-ops": [setAt([":edit", ":clipboard"], copied)] }));

/**
 * Whether the paste is of what was copied then. Systems change line ends, and some drop the last. Without any words it may
 * be a picture of another page.
 */
export function isOfCopied(
  state: State,
  copied: Partial<Copied> | null | undefined,
  { paragraphs, topic, text }: Events[":paste"],
): copied is Copied {
  // The same lines may have been copied elsewhere since, in other words.
  const words = (of: readonly unknown[]) =>
    of.map((paragraph) => [getIn(paragraph, [":id"]), getIn(paragraph, [":content", ":t"]) ?? ""]);
  const bare = (of = "") => of.replace(/\r\n/g, "\n").replace(/\n$/, "");
  if (!copied?.paragraphs || !isOwn(state, copied)) return false;
  return paragraphs
    ? equal(topic, copied.topic) && equal(words(paragraphs), words(copied.paragraphs))
    : Boolean(text?.trim()) && bare(text) === bare(copied.text);
}

const isBack = (state: State): boolean | undefined =>
  state.edit?.clipboard?.["back-as"]?.some((id) => paragraphById(state, id));

/** Whether the line was cut and stands nowhere. From another window it comes under a new id. */
export const isAway = (state: State, id: ParagraphId | undefined): boolean =>
  !paragraphById(state, id) && (!state.edit?.clipboard?.["elsewhere?"] || isBack(state) === false);

/** Notes the lines as which that comes back. When they are gone again, the next paste brings all of it. */
export function comingBack(state: State, lines: readonly Paragraph[]): readonly PathOperation[] {
  if (isBack(state) !== false) return [];
  const before = state.edit?.clipboard?.["back-as"] ?? [];
  return [setAt([":edit", ":clipboard", ":back-as"], [...before, ...lines.map(({ id }) => id)])];
}

export const recalling = (paste: Events[":paste"]): Effects => ({
  "storage/show": COPIED,
  "dispatch-after": [event(":clipboard/recall", paste)],
});

handle(":clipboard/recall", ({ state }, paste) => {
  // Safe: only `keepCopied` writes it.
  const copied = lookup(state["env-info"]?.storage, COPIED) as Copied | null | undefined;
  const isFound = isOfCopied(state, copied, paste);
  return {
    "apply-ops": isFound
      ? [
          setAt([":edit", ":clipboard"], {
            ...copied,
            "elsewhere?": true,
            ...(copied["cut?"] && { "back-as": [] }),
          }),
        ]
      : [],
    "dispatch-after": [event(":paste", { ...paste, "recalled?": true })],
  };
});
