import { event, handle } from "@client/core/loop/events";
import { cleanText, needsCleaning } from "@client/core/views/texts";
import { entries } from "@model/data";
import { orderParagraphs } from "@model/document/paragraph";
import { markSegments, type RichText } from "@model/document/rich-text";
import type { DocumentOperation, TextChange } from "@model/operations/types";
import { tell } from "./notice";

declare module "@client/core/loop/events" {
  interface Events {
    /** Looks for characters that break lines or searches, and with `fix?` replaces them in one step. */
    ":dev.fix/normalize-ps": { readonly "fix?"?: boolean };
    /** Turns the line breaks inside the open text's paragraphs into blanks. */
    ":admin/scrub-nls": null;
  }
}

const characters = new Intl.Segmenter();

/** Replaces single characters, which keep their marks. The last one comes first, so that no place moves. */
export const cleaningOf = (value: RichText): TextChange =>
  markSegments((text, marks, [start]) => {
    const m = Object.keys(marks).length > 0 ? { m: marks } : {};
    return Array.from(characters.segment(text), ({ segment: d, index }): TextChange => {
      const i = cleanText(d);
      const p = start + index;
      return i === d ? [] : [{ p, d, ...m }, ...(i ? [{ p, i, ...m }] : [])];
    });
  }, value)
    .flat()
    .reverse()
    .flat();

handle(":dev.fix/normalize-ps", ({ state }, payload) => {
  const operations = [...entries(state.document?.paragraphs)].flatMap(
    ([id, { content }]): DocumentOperation[] => {
      const change = content && needsCleaning(content.t) ? cleaningOf(content) : [];
      return change.length > 0 ? [[":change-content", { "paragraph-id": id, change }]] : [];
    },
  );
  const count = operations.length === 1 ? "1 paragraph" : `${operations.length} paragraphs`;
  return {
    ...tell(payload?.["fix?"] ? `${count} cleaned.` : `${count} would change.`),
    inspect: { label: `${count} to clean`, value: operations },
    "document-ops": payload?.["fix?"] ? operations : [],
  };
});

handle(":admin/scrub-nls", ({ state }) => ({
  dispatch: orderParagraphs(state).flatMap(({ id, content }) => {
    const change = [...(content?.t ?? "").matchAll(/\n/g)].flatMap(({ index: p }) => [
      { p, d: "\n" },
      { p, i: " " },
    ]);
    return change.length > 0 ? [event(":change-content", { "paragraph-id": id, change })] : [];
  }),
}));
