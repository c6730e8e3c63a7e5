import { event, handle } from "@client/core/loop/events";
import { alternatesOrder } from "@model/alternates/alternates";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, paragraphById } from "@model/document/paragraph";
import { richTextKeys } from "@model/document/paragraph-parts";
import { emptyRichText, type ParagraphId } from "@model/document/rich-text";
import { focusedId, focusPosition, placeOfLeft } from "../focus/focus-ops";
import { isOpenLine } from "./kind-events";

declare module "@model/document/paragraph" {
  interface Paragraph {
    /** Of an alternate: the paragraph that it is a version of. */
    readonly "parent-id"?: ParagraphId;
    /** Of an alternate that the assistant wrote: what it was asked for. */
    readonly pattern?: unknown;
    readonly "pattern-data"?: unknown;
  }
}

handle(":alts/create", ({ state, text }, payload) => {
  const { "paragraph-id": id, content, pattern, "pattern-data": data } = payload;
  const paragraph = paragraphById(state, id);
  // Whoever chooses a wording in a panel sees whose it is; a key may mean a line and meet a card.
  if (!paragraph || !(content || isOpenLine(state, paragraph))) return;
  // That of an alternate stands beside it, since the panel shows none below one.
  const line = (paragraph["alt?"] && paragraphById(state, paragraph["parent-id"])) || paragraph;
  const source = payload.version?.kind === paragraph.kind ? payload.version : paragraph;
  const texts = richTextKeys(paragraph).map((key) => [key, source[key] ?? emptyRichText] as const);
  const alternate = newParagraph(paragraph.kind, {
    ...Object.fromEntries(texts),
    content: content ?? paragraph.content ?? emptyRichText,
    "alt?": true,
    "parent-id": line.id,
    ...(paragraph["right?"] && { "right?": true }),
    ...(pattern !== undefined && { pattern, "pattern-data": data }),
  });
  const path = childOrder(line.id, ":alts");
  // The caret stays where it is in the paragraph, or comes back there from one of its alternates. In an alternate that
  // no panel shows, such as under its history, the next letters would be lost.
  const left = state.edit?.selection?.["on-page"];
  const back = focusedId(state) === id ? id : line.id;
  const focus = payload["focus-alt?"]
    ? { "paragraph-id": alternate.id, "order-path": path }
    : left?.["paragraph-id"] === back
      ? placeOfLeft(left)
      : { "paragraph-id": back, ...focusPosition(state, back) };
  return {
    "dispatch-first": [
      event(":insert-paragraphs-after", {
        "paragraph-id": line.id,
        path,
        field: ":alts",
        "after-paragraph-id": (content && !payload["first?"] && line.alts?.at(-1)) || null,
        paragraphs: [alternate],
        "dismissed?": true,
      }),
      event(":focus/set", { ...focus, ...payload["focus-pos"] }),
    ],
    dispatch: [
      event(":notifications/flash", { message: text("alts/created", "Alternate created"), emoji: "⧉" }),
    ],
  };
});

handle(":alts/set-tab", (_, { "paragraph-id": id, "session-id": session = null }) => ({
  analyzer: [
    [":analyzer/init-order-path", { "order-path": alternatesOrder(id, session), "editor-info": {} }],
  ],
  dispatch: [event(":ui/set-value", { setting: [":alts/tab", id], value: session })],
  "when-drawn": [event(":ui.scroll/end", { "element-id": "alts-container" })],
}));
