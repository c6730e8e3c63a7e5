// What was last copied is known to all windows of the browser, and after a reload. Other programs can read whatever is on
// the system's clipboard, so that has no more than one sees; the rest is kept here.
import type { Effects } from "@client/core/loop/effects";
import { type Events, event, handle } from "@client/core/loop/events";
import type { Topic } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { dict, equal, getIn, lookup } from "@model/data";
import type { Document, OrderPath, Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";

declare module "@client/core/loop/events" {
  interface Events {
    /** Looks for what is pasted among what other windows have copied, and pastes it then. */
    ":clipboard/recall": Events[":paste"];
  }
}

/** Copied paragraphs, whole or cut to the selection. */
export type Copied = {
  readonly topic: Topic | null;
  /** As other programs get it. */
  readonly text: string;
  readonly paragraphs: readonly Paragraph[];
  readonly "order-path": OrderPath;
  /** Those that were copied whole, with their alternates. */
  readonly whole: readonly { readonly id: ParagraphId; readonly alternates: readonly Paragraph[] }[];
  readonly translations: Document["translations"];
};

const KEY = "copied";

/** More than a film has. Unsent work needs the room, too. */
const MOST_LETTERS = 200_000;

type Kept = Copied & { readonly "account-id": string | undefined };

export const keepCopied = (state: State, copied: Copied): Effects => {
  const kept: Kept = { ...copied, "account-id": state["current-account"]?.id };
  return { storage: { items: dict([[KEY, copied.text.length > MOST_LETTERS ? null : kept]]) } };
};

/** Whether the paste is of what was copied then. Systems change line ends, and some drop the last. */
export function isOfCopied(
  copied: Partial<Copied> | null | undefined,
  { paragraphs, topic, text }: Events[":paste"],
): copied is Copied {
  const ids = (of: readonly unknown[] = []) => of.map((paragraph) => getIn(paragraph, [":id"]));
  const bare = (of = "") => of.replace(/\r\n/g, "\n").replace(/\n$/, "");
  if (!copied?.paragraphs) return false;
  return paragraphs
    ? equal(topic, copied.topic) && equal(ids(paragraphs), ids(copied.paragraphs))
    : text !== undefined && bare(text) === bare(copied.text);
}

export const recalling = (paste: Events[":paste"]): Effects => ({
  "storage/show": KEY,
  "dispatch-after": [event(":clipboard/recall", paste)],
});

handle(":clipboard/recall", ({ state }, paste) => {
  // Safe: only `keepCopied` writes it.
  const kept = lookup(state["env-info"]?.storage, KEY) as Kept | null | undefined;
  const isOwn = kept?.["account-id"] === state["current-account"]?.id;
  return {
    "apply-ops": isOwn && isOfCopied(kept, paste) ? [setAt([":edit", ":clipboard"], kept)] : [],
    "dispatch-after": [event(":paste", { ...paste, "recalled?": true })],
  };
});
