import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useEscape } from "@client/ui/overlays/escape";
import { Popover } from "@client/ui/overlays/Popover";
import { useEffect, useRef } from "react";
import type { Suggestions } from "./state";

const MOST_SUGGESTIONS = 10;
/** A right click names only its own height; a list above it leaves the pointed line free. */
const LINE = 24;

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
  if (!popover) return null;
  const { top, bottom, ...sides } = popover["selection-pos"];
  return (
    <Popover
      open
      anchor={null}
      anchorCorner="bottom center"
      popoverCorner="top center"
      contextMenuCoords={{ ...sides, top: Math.min(top, bottom - LINE), bottom }}
      zIndex={10000}
      autoFlip
      preventOverflow
    >
      <Corrections popover={popover} />
    </Popover>
  );
}
