import { event, handle } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { getIn, isEmptyMap } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { MenuItems } from "./menu-item";

/** The menu at the pointer, as a right click opens it. */
export type ContextMenuState = {
  readonly position: readonly [x: number, y: number];
  readonly items?: MenuItems | null | undefined;
  /** Opens upwards, since the pointer is low in the window. */
  readonly "above?"?: boolean;
  /** The click was on the text of this paragraph, where a misspelled word may lie. */
  readonly "spellcheck?"?: boolean;
  readonly "paragraph-id"?: ParagraphId;
};

declare module "@client/core/loop/events" {
  interface Events {
    /** Opens a menu in place of the one that is open; closes it without one. */
    ":ui/context-menu": ContextMenuState | null;
  }
}

type Word = { readonly start: number; readonly end: number; readonly text: string; readonly caret: number };

/** The misspelled word that the caret stands in; only the desktop application checks the spelling itself. */
function misspelledWord(state: State, paragraphId: ParagraphId | undefined): Word | undefined {
  if (!paragraphId || !getIn(state, [":env-info", ":desktop?"])) return undefined;
  const selected = getIn(state, [":edit", ":tfm", ":paragraph-id"]);
  const caret = getIn(state, [":edit", ":tfm", ":offset"]);
  if (selected !== paragraphId || typeof caret !== "number") return undefined;
  const ranges = getIn(state, [":edit", ":spellcheck", ":misspellings", paragraphId]);
  // Safe: the spellcheck writes pairs of positions there.
  const range = [...((ranges ?? []) as Iterable<readonly [number, number]>)].find(
    ([start, end]) => start <= caret && caret <= end,
  );
  if (!range) return undefined;
  const content = getIn(state, [":document", ":paragraphs", paragraphId, ":content", ":t"]);
  return { start: range[0], end: range[1], text: String(content ?? "").slice(...range), caret };
}

handle(":ui/context-menu", ({ state }, menu) => {
  const paragraphId = menu?.["paragraph-id"];
  const word = menu?.["spellcheck?"] ? misspelledWord(state, paragraphId) : undefined;
  if (menu && paragraphId && word) {
    const field = ":content" as const;
    const [x, y] = menu.position;
    return {
      "dispatch-first": [
        event(":focus/set", { "paragraph-id": paragraphId, field, length: 0, offset: word.caret }),
      ],
      dispatch: [
        event(":spellcheck/suggest", {
          selection: { offset: word.start, length: word.end - word.start },
          "selection-pos": { top: y + 12, bottom: y + 12, left: x, right: x },
          "paragraph-id": paragraphId,
          field,
          word: word.text,
        }),
      ],
    };
  }
  const isOpen = menu !== null && menu !== undefined && !isEmptyMap(menu);
  const flag = ":context-menu?";
  return {
    "apply-ops": [{ p: [":edit", ":ui", ":context-menu"], set: menu ?? null }],
    dispatch: isOpen
      ? [event(":ui/toggle-on", { flag }), event(":selection/end")]
      : [event(":ui/toggle-off", { flag })],
  };
});
