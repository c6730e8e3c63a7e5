import type { System } from "@client/core/loop/components";
import { event } from "@client/core/loop/events";
import { keyChord, keyDescriptor, writesSign } from "@client/core/window/pressed-key";
import { endsLine, type KeyContext, paragraphKey } from "@model/document/keys/paragraph-keys";
import { paragraphById } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import { exchangeOf } from "@model/operations/text/text-change";
import { isPlumetta } from "../paragraphs/kind-choices";
import { currentOrder, focusedId, focusPosition } from "./focus-ops";
import { rangeIn } from "./text-place";

/**
 * Does in the text at the caret what the key would do in its editor, but for arrows and what makes typed text nicer.
 * `brought` is a text that it has from the clipboard or an input method.
 */
export function writeWithoutEditor(
  { dispatch, ":app-state": app }: System,
  pressed: KeyboardEvent,
  brought: string | undefined,
): void {
  const id = focusedId(app.value);
  const paragraph = paragraphById(app.value, id);
  if (!id || !paragraph) return;
  // Safe: a caret stands in rich text alone.
  const field = (focusPosition(app.value, id)?.field ?? ":content") as KeyContext["field"];
  const path = currentOrder(app.value);
  const value = () => fieldValue(paragraphById(app.value, id), field);
  const range = () => rangeIn(app.value, id, field) ?? [0, 0];
  const replace = (start: number, end: number, text = "") => {
    const change = exchangeOf(value(), start, end, text ? [{ p: start, i: text }] : []);
    dispatch(event(":change-content", { "paragraph-id": id, "order-path": path, field, change }));
  };
  const insertText = (text: string) => replace(...range(), text);
  const view = {
    get text() {
      return value().t;
    },
    get selection() {
      const [offset, end] = range();
      return { offset, length: end - offset };
    },
    marksAtCaret: {},
    insertText,
    replaceText: (text: string) => replace(0, value().t.length, text),
  };
  // Safe: `send` has checked the payload against the id.
  const send: KeyContext["send"] = (name, payload) => dispatch(event(name, ...([payload] as never)));
  const context = { send, "order-path": path, field, paragraph, view, "plumetta?": isPlumetta(app.value) };
  const { key } = pressed;
  if (brought !== undefined) {
    insertText(brought.replace(/\s*\n\s*/g, " "));
    return;
  }
  const chord = keyChord(keyDescriptor(pressed)) ?? key;
  if (key === "Delete" || endsLine(chord, paragraph.kind)) dispatch(event(":focus/catch-up"));
  if (!paragraphKey(chord, context)) return;
  if ([...key].length === 1 && writesSign(pressed)) insertText(key);
  else if (key === "Backspace" || key === "Delete") {
    const [start, end] = range();
    const [before, after] = [value().t.slice(0, start), value().t.slice(end)].map((text) => [...text]);
    if (start < end) replace(start, end);
    else if (key === "Delete") replace(start, start + (after?.[0]?.length ?? 0));
    else replace(start - (before?.at(-1)?.length ?? 0), start);
  }
}
