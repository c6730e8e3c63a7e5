import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useEscape } from "@client/ui/overlays/escape";
import { OverlayLayer } from "@client/ui/overlays/OverlayLayer";
import { type CSSProperties, useEffect, useRef } from "react";
import type { Suggestions } from "./state";

const MOST_SUGGESTIONS = 10;
/** A word below this share of the window gets its list above. */
const LOW = 0.65;
const HALF_WIDTH = 104;

function placeBeside({ bottom, left, right }: Suggestions["selection-pos"]): CSSProperties {
  const { innerWidth: width, innerHeight: height } = window;
  const centre = Math.max(HALF_WIDTH, Math.min(width - HALF_WIDTH, (left + right) / 2));
  return bottom > LOW * height
    ? { left: centre, bottom: height - bottom, marginBottom: "1.6em", maxHeight: bottom - 32 }
    : { left: centre, top: bottom, maxHeight: height - bottom - 8 };
}

/** It never has the keyboard: whoever types on, types into the text. */
function Corrections({ popover }: { readonly popover: Suggestions }) {
  const { dispatch, text } = useApp();
  const { "paragraph-id": id, selection, word } = popover;
  const suggestions = popover.suggestions.slice(0, MOST_SUGGESTIONS);
  const element = useRef<HTMLDivElement>(null);
  useEscape(true, () => dispatch(event(":spellcheck/hide")));
  useEffect(() => {
    const listening = new AbortController();
    const leave = ({ target }: Event) => {
      if (!(target instanceof Node && element.current?.contains(target))) dispatch(event(":spellcheck/hide"));
    };
    for (const kind of ["pointerdown", "wheel"])
      document.addEventListener(kind, leave, { capture: true, passive: true, signal: listening.signal });
    return () => listening.abort();
  }, [dispatch]);
  const item = (label: string, ...events: readonly AppEvent[]) => (
    <button key={label} type="button" role="menuitem" tabIndex={-1} onClick={() => events.forEach(dispatch)}>
      {label}
    </button>
  );
  return (
    <div
      ref={element}
      role="menu"
      aria-label={text("spellcheck/suggestions", "Spelling suggestions")}
      className="spelling-popover"
      style={placeBeside(popover["selection-pos"])}
      onMouseDown={(press) => press.preventDefault()}
    >
      {suggestions.map((suggestion) =>
        item(suggestion, event(":spellcheck/correct", { "paragraph-id": id, selection, word, suggestion })),
      )}
      {suggestions.length > 0 && <hr />}
      {item(text("spellcheck/learn-spelling", "Learn spelling"), event(":spellcheck/learn"))}
      {item(
        text("spellcheck/document", "Spellcheck document"),
        event(":spellcheck.tour/toggle", { "force?": true }),
        event(":text-format-menu/close"),
      )}
    </div>
  );
}

export function SuggestionPopover() {
  const popover = useQuery(":spellcheck/popover");
  return popover ? (
    <OverlayLayer>
      <Corrections popover={popover} />
    </OverlayLayer>
  ) : null;
}
