import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { makeRoomBelow } from "@client/editing/scrolling/room-below";
import { Popover } from "@client/ui/overlays/Popover";
import { useHeard } from "@client/ui/overlays/use-heard";
import {
  autocompleteCompletionRest,
  autocompleteSelectedSuggestion,
  isAutocompleteVisible,
} from "@model/document/keys/autocompleter";
import type { Paragraph } from "@model/document/paragraph";
import { type ComponentProps, type RefObject, useEffect, useLayoutEffect, useRef } from "react";
import { CHAR_EM } from "./paragraph-box";

type OptionProps = {
  readonly id: string;
  readonly text: string;
  readonly isChosen: boolean;
  readonly choose: () => void;
};

function Option({ id, text, isChosen, choose }: OptionProps) {
  const row = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const list = row.current?.parentElement;
    if (isChosen && row.current && list) list.scrollTop = row.current.offsetTop - list.clientHeight / 2;
  }, [isChosen]);
  return (
    // biome-ignore lint/a11y: the keys stay with the text, which moves the choice
    <div ref={row} id={id} role="option" aria-selected={isChosen} onClick={choose}>
      {text}
    </div>
  );
}

/** Padding of the list and of a row, so that a suggestion stands right under the letters that it completes. */
const INSET_PX = 12;

type BoxProps = ComponentProps<"div"> & {
  readonly ref: RefObject<HTMLDivElement | null>;
  readonly anchor: Props["anchor"];
};

/** Makes room before its panel is placed, since one that finds none below the line stays above it. */
function Box({ anchor, ...props }: BoxProps) {
  const { ref } = props;
  useLayoutEffect(() => makeRoomBelow(anchor.current, ref.current!.offsetHeight), [anchor, ref]);
  return <div {...props} />;
}

type Props = { readonly paragraph: Paragraph; readonly anchor: RefObject<HTMLElement | null> };

/** Names, places and transitions that complete what is being typed. */
export function CompletionList({ paragraph: { id, kind }, anchor }: Props) {
  const { dispatch, text } = useApp();
  const { fontSize } = useQuery(":page/surface");
  const completer = useQuery(":autocompleter", id);
  const list = useRef<HTMLDivElement>(null);
  const isShown = isAutocompleteVisible(completer);
  // Whoever presses elsewhere, as on a menu, has chosen nothing, and means that by the next Escape.
  useEffect(() => {
    if (!isShown) return;
    const dismiss = ({ target }: PointerEvent) => {
      if (list.current?.contains(target as Node)) return;
      dispatch(event(":autocompleter/reset", { "paragraph-id": id, "dismiss?": true }));
    };
    window.addEventListener("pointerdown", dismiss, { capture: true });
    return () => window.removeEventListener("pointerdown", dismiss, { capture: true });
  }, [isShown, id, dispatch]);
  const chosen = autocompleteSelectedSuggestion(completer);
  const rest = autocompleteCompletionRest(completer);
  useHeard(
    rest && !completer?.["arrived?"] ? [text("completions/enter-writes", "Enter writes %1", [chosen])] : [],
    (come) => come,
    completer?.query,
  );
  if (!completer || !isShown) return null;
  // A finished heading offers only itself, and the list would just cover the next line.
  if (completer.suggestions?.length === 1 && rest === "") return null;
  const side = kind === ":transition" ? "right" : "left";
  const shift = (side === "left" ? (completer.offset ?? 0) * CHAR_EM * fontSize : 0) - INSET_PX;
  const listId = `autocompleter-${id}-listbox`;
  return (
    <Popover
      key={shift}
      open
      anchor={anchor}
      anchorCorner={`bottom ${side}`}
      popoverCorner={`top ${side}`}
      fitAbove
      preventOverflow
      offset={[shift, 0]}
      renderDelay={0}
      transitionClass=":none"
    >
      <Box
        ref={list}
        anchor={anchor}
        id={listId}
        role="listbox"
        className="completion-list"
        style={{ fontSize }}
        onMouseDown={(press) => press.preventDefault()}
      >
        {completer.suggestions?.map((text, index) => (
          <Option
            key={text}
            id={`${listId}-option-${index}`}
            text={text}
            isChosen={text === chosen}
            choose={() => dispatch(event(":autocompleter/choose", { "paragraph-id": id, index }))}
          />
        ))}
      </Box>
    </Popover>
  );
}
