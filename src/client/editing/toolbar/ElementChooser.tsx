import { type AppEvent, event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { isCovered } from "@client/core/window/covered";
import { isOfInputMethod } from "@client/core/window/pressed-key";
import { followSight, windowInSight } from "@client/core/window/sight";
import { textBoxOf } from "@client/richtext/text-offsets";
import { ShortcutKeys } from "@client/ui/displays/ShortcutKeys";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { useKeysOfText, usePanelKeys } from "@client/ui/overlays/Menu";
import { OverlayLayer } from "@client/ui/overlays/OverlayLayer";
import { Popover } from "@client/ui/overlays/Popover";
import { positionAtAnchor } from "@client/ui/overlays/position";
import { useHeard } from "@client/ui/overlays/use-heard";
import { classes } from "@client/ui/styles/colors";
import { type Keyword, lookup, nameOf } from "@model/data";
import { defaultFormat } from "@model/document/document-format";
import { type ElementChoice, elementKindTable } from "@model/document/element-kinds";
import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { type ReactNode, useLayoutEffect, useRef } from "react";
import { kindOfKey } from "../paragraphs/kind-choices";
import { makeRoomBelow } from "../scrolling/room-below";
import { followFirstLetter } from "./first-letter";
import { Bar, keepCaret, Tool } from "./Tool";

const otherIcons: ReadonlyMap<Keyword, IconId> = new Map([
  [":source/page", ":elements/text"],
  [":research/question", ":elements/text"],
  [":research/answer", ":elements/text"],
  [":start-act", ":elements/start_act"],
  [":end-act", ":elements/end_act"],
  [":title", ":elements/text"],
  [":advert", ":elements/dual"],
  [":novel-chapter", ":elements/heading-1"],
  [":novel-general", ":elements/general"],
]);

export const kindIcon = (kind: Keyword): IconId =>
  otherIcons.get(kind) ?? (lookup(elementKindTable, kind) ? `:elements/${nameOf(kind)}` : ":elements/custom");

type Named = Pick<ElementChoice, "label" | "short-label"> & { readonly kind: Keyword };

/** The names of a writer's own kinds stay as they are; one may have none yet. */
export function kindLabel(text: Text, { kind, label }: Named): string {
  const builtIn = lookup(defaultFormat.elements, kind);
  const name = (label ?? builtIn?.label)?.trim();
  if (!name) return text("elements/custom", "Custom element");
  return builtIn ? text(`elements.kind/${kind.slice(1)}`, name) : name;
}

const shortLabel = (text: Text, choice: Named): string =>
  choice["short-label"]
    ? text(`elements.short/${choice.kind.slice(1)}`, choice["short-label"])
    : kindLabel(text, choice);

function TurnIntoItems() {
  const { dispatch, text } = useApp();
  const item = (icon: IconId, label: string, isBeat: boolean) => (
    <button
      type="button"
      role="menuitem"
      className="menu-item has-action"
      onClick={() => {
        dispatch(event(":element-mode/toggle", { "close?": true }));
        dispatch(event(":notes/turn-into", isBeat ? { "into-beat?": true } : {}));
      }}
    >
      <Icon icon={icon} size={16} />
      {label}
    </button>
  );
  return (
    <>
      <hr className="menu-separator bn" />
      {item(":cards/note", text("note/turn-into-note", "Turn into Note"), false)}
      {item(":ui/block", text("note/turn-into-beat", "Turn into Beat"), true)}
    </>
  );
}

function ElementList({ close, children }: { readonly close: AppEvent; readonly children: ReactNode }) {
  const { dispatch, text } = useApp();
  const list = useRef<HTMLDivElement>(null);
  const keys = usePanelKeys(list, { isOff: false, isNested: false, close: () => dispatch(close) });
  useKeysOfText(list, () => dispatch(close));
  return (
    <div
      ref={list}
      role="menu"
      tabIndex={-1}
      aria-label={text("elements/choose", "Choose element")}
      className="menu dark-mode element-list"
      onMouseDown={keepCaret}
      onKeyDown={keys}
    >
      {children}
    </div>
  );
}

/** The kind of the focused paragraph, and the list to choose another from. */
export function ElementChooser({ isInNote = false }: { readonly isInNote?: boolean }) {
  const { dispatch, text } = useApp();
  const id = useQuery(":tfm/paragraph-id");
  const kind = useQuery(":paragraph/kind", id ?? undefined);
  const choices = useQuery(":element-choices", isInNote);
  const isOpen = Boolean(useQuery(":element-mode/tfm?"));
  const isMacro = useQuery(":selection/macro?");
  const isDocument = useQuery(":plumetta?");
  const isInSource = useQuery(":tfm/focus") === ":source-content";
  const button = useRef<HTMLButtonElement>(null);
  const current = choices.find((choice) => choice.kind === kind) ?? (kind && lookup(elementKindTable, kind));
  const close = event(":element-mode/toggle", { "close?": true });
  const choose = (chosen: Keyword) => {
    if (!isMacro) return dispatch(event(":element-mode/key", { kind: chosen, "exit?": true }));
    dispatch(event(":selection/set-kind", { kind: chosen, "from-menu?": true }));
    dispatch(event(":element-mode/toggle", { "close?": true }));
  };
  const label = text("elements/choose", "Choose element");
  const caption = kind && current && shortLabel(text, { ...current, kind });
  return (
    <>
      <Tool
        ref={button}
        className="format-kind"
        icon={kind && current ? kindIcon(kind) : isDocument ? ":elements/text" : ":elements/action"}
        size={16}
        small
        label={label}
        caption={isInNote ? undefined : caption || " "}
        aria-label={caption ? text("labelled", "%1: %2", [caption, label]) : label}
        disabled={!current || kind === ":dual"}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={event(":element-mode/toggle", { "paragraph-id": id, "tfm?": true })}
      />
      <Popover
        open={isOpen}
        anchor={button}
        anchorCorner="top left"
        popoverCorner="bottom left"
        offset={[-4, -10]}
        preventOverflow
        shadowEvent={close}
      >
        <ElementList close={close}>
          {choices
            .filter((choice) => choice.kind !== ":image" || kind === ":image")
            .map((choice) => (
              <button
                key={choice.kind}
                type="button"
                role="menuitemradio"
                aria-checked={choice.kind === kind}
                className={classes("menu-item has-action", choice.kind === kind && "is-selected")}
                onClick={(click) => {
                  click.stopPropagation();
                  choose(choice.kind);
                }}
              >
                <Icon icon={kindIcon(choice.kind)} size={16} />
                {kindLabel(text, choice)}
                {choice.num !== undefined && (
                  <span className="row-end">
                    <ShortcutKeys small chord={{ key: String(choice.num), "mod?": true }} />
                  </span>
                )}
              </button>
            ))}
          {/* A source must keep its words. */}
          {isInNote && !isInSource && <TurnIntoItems />}
        </ElementList>
      </Popover>
    </>
  );
}

const modifierKeys = new Set(["Shift", "Control", "Alt", "Meta", "CapsLock"]);

/** A character, or the beginning of one: an accent, or a key that an input method takes. */
const writesText = (key: string): boolean =>
  [...key].length === 1 || key === "Dead" || key === "Process" || key === "Unidentified";

type BarProps = { readonly id: ParagraphId; readonly orderPath: OrderPath };

/** At the window's foot floats the toolbar. */
const TOOLBAR_ROOM = 96;
const below = ["bottom left", "top left"] as const;
const above = ["top left", "bottom left"] as const;

function OpenElementBar({ id, orderPath }: BarProps) {
  const app = useApp();
  const { dispatch, text } = app;
  const kind = useQuery(":paragraph/kind", id);
  const highlighted = useQuery(":element-mode/focused-kind") ?? kind;
  const choices = useQuery(":element-choices", Boolean(useQuery(":tfm/note?")));
  const bar = useRef<HTMLDivElement>(null);
  const current = choices.find((choice) => choice.kind === highlighted);
  const letters = choices.flatMap((choice) =>
    choice.char ? `${choice.char} ${shortLabel(text, choice)}` : [],
  );
  useHeard(
    [
      current ? shortLabel(text, current) : "",
      text("elements/by-letter", "A letter chooses the element: %1", [letters.join(", ")]),
    ],
    (come) => come,
  );

  // The caret stays in the text, but the keys come here first. A layout effect, as the next key may follow at once.
  useLayoutEffect(() => {
    if (!kind) return;
    const take = (pressed: KeyboardEvent) => {
      const { key } = pressed;
      if (modifierKeys.has(key) || pressed.ctrlKey || pressed.metaKey || isCovered(window)) return;
      // Whoever writes on keeps the first letter. A capital begins a sentence, and chooses no kind.
      const isCapital = pressed.shiftKey || key !== key.toLowerCase();
      // On a Mac the key of an input method has the name of a letter as well, but begins a word.
      const choosesNone = isOfInputMethod(pressed) || isCapital || !kindOfKey(choices, key);
      if (writesText(key) && choosesNone) return dispatch(event(":element-mode/toggle", { "close?": true }));
      pressed.preventDefault();
      pressed.stopPropagation();
      if (key === "Enter")
        dispatch(event(":element-mode/choose", { "paragraph-id": id, "order-path": orderPath, kind }));
      else if (key === "ArrowUp" || key === "ArrowDown")
        dispatch(event(":element-mode/move", { key, current: kind, elements: choices }));
      else {
        dispatch(event(":element-mode/key", { key, "order-path": orderPath }));
        const chosen = kindOfKey(choices, key);
        if (chosen) followFirstLetter(app, pressed, { id, before: kind, chosen });
      }
    };
    window.addEventListener("keydown", take, true);
    return () => window.removeEventListener("keydown", take, true);
  }, [app, dispatch, id, orderPath, kind, choices]);

  useLayoutEffect(() => {
    const height = bar.current?.offsetHeight ?? 0;
    // The line above is the one that was just written. The bar stands below, and the page moves up to make room.
    makeRoomBelow(textBoxOf(id), height);
    const place = () => {
      const box = textBoxOf(id);
      const end = (box?.getBoundingClientRect().bottom ?? 0) + height;
      const [at, of] = end < windowInSight(window).bottom - TOOLBAR_ROOM ? below : above;
      positionAtAnchor(at, of, box, bar.current, [0, at === "top left" ? -8 : -4], { keepInWindow: true });
    };
    place();
    return followSight(window, place);
  }, [id]);

  return (
    <Bar
      ref={bar}
      className="is-floating element-bar"
      role="toolbar"
      aria-label={text("elements/choose", "Choose element")}
    >
      {choices.map((choice) => (
        <button
          key={choice.kind}
          type="button"
          aria-pressed={choice.kind === highlighted}
          className={classes("icon-button has-text f7", choice.kind === highlighted && "is-active")}
          onClick={() => dispatch(event(":element-mode/key", { kind: choice.kind }))}
        >
          <Icon icon={kindIcon(choice.kind)} size={16} noColor />
          {shortLabel(text, choice)}
          {choice.char && <kbd>{choice.char}</kbd>}
        </button>
      ))}
    </Bar>
  );
}

/** Enter in an empty paragraph asks for its kind: a letter chooses one, the arrows and Enter too. */
export function ElementBar() {
  const isActive = useQuery(":element-mode/active?");
  const id = useQuery(":element-mode/paragraph-id");
  const orderPath = useQuery(":selection/order-path");
  if (!isActive || !id || !orderPath) return null;
  return (
    <OverlayLayer>
      <OpenElementBar id={id} orderPath={orderPath} />
    </OverlayLayer>
  );
}
