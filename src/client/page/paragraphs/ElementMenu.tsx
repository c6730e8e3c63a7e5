import { event } from "@client/core/loop/events";
import { isApplePlatform } from "@client/core/start/environment";
import { type App, answerNow, useApp, useQuery } from "@client/core/views/view";
import { kindIcon } from "@client/editing/toolbar/ElementChooser";
import { Tool } from "@client/editing/toolbar/Tool";
import { offsetAtPoint } from "@client/richtext/text-offsets";
import { Icon } from "@client/ui/icons/Icon";
import { menuPlace } from "@client/ui/overlays/ContextMenu";
import { lookup, ValueSet } from "@model/data";
import { elementKindTable } from "@model/document/element-kinds";
import { type MouseEvent, memo } from "react";
import type { AtParagraph } from "../places";
import { paragraphMenuItems } from "./paragraph-menu";

function openMenu(app: App, { id, orderPath }: AtParagraph, click: MouseEvent) {
  const paragraph = answerNow(app, ":paragraph-raw", id);
  if (!paragraph) return;
  const items = paragraphMenuItems(app, paragraph, orderPath);
  app.dispatch(event(":ui/context-menu", { ...menuPlace(click), items, "paragraph-id": id }));
}

/** Asks for the corrections of the misspelled word under the pointer; false where there is none. */
function offerCorrections(
  app: App,
  { id, orderPath }: AtParagraph,
  { clientX: x, clientY: y }: MouseEvent,
): boolean {
  const offset = offsetAtPoint(x, y, id) ?? -1;
  const range = answerNow(app, ":spellcheck/misspellings", id)?.find(
    ([start, end]) => start <= offset && offset <= end,
  );
  const word = range && answerNow(app, ":paragraph-raw", id)?.content?.t.slice(...range);
  if (!word) return false;
  const place = { "paragraph-id": id, "order-path": orderPath, field: ":content" } as const;
  app.dispatch(event(":focus/set", { ...place, offset, length: 0 }));
  app.dispatch(
    event(":spellcheck/suggest", {
      ...place,
      word,
      selection: { offset: range[0], length: word.length },
      "selection-pos": { top: y + 12, bottom: y + 12, left: x, right: x },
    }),
  );
  return true;
}

/** Safari makes no right click of a long touch, and doesn't always name the pointer. */
const isByFinger = ({ nativeEvent }: MouseEvent): boolean =>
  nativeEvent instanceof PointerEvent && nativeEvent.pointerType
    ? nativeEvent.pointerType === "touch"
    : !isApplePlatform;

/**
 * A right click on a paragraph. The browser keeps its own menu where only that one helps: over selected text,
 * for a long touch, and with Shift.
 */
export function offerParagraphMenu(app: App, at: AtParagraph, click: MouseEvent): void {
  const { target, currentTarget } = click;
  // React brings clicks on menus here as well.
  if (!(target instanceof Element) || !currentTarget.contains(target) || target.closest("img, input")) return;
  const { isEditable, isTouch } = answerNow(app, ":page/surface");
  const isInEditor = target.closest("[contenteditable=true]") !== null;
  const isSelected = answerNow(app, ":selected?", at.id) || (isInEditor && !getSelection()?.isCollapsed);
  if (!isEditable || (isTouch && isByFinger(click)) || click.shiftKey) return;
  const isCorrecting = target.closest(".spelling") !== null && offerCorrections(app, at, click);
  if (isSelected && !isCorrecting) return;
  click.preventDefault();
  click.stopPropagation();
  if (!isCorrecting) openMenu(app, at, click);
}

const KindButton = memo(function KindButton(at: AtParagraph) {
  const app = useApp();
  const kind = useQuery(":paragraph/kind", at.id);
  const isHidden = useQuery(":settings/value", [":edit", ":hide-element-menu?"]);
  const skills = useQuery(":settings/value", [":skills", ":acquired"]);
  const isKnown = skills instanceof ValueSet && skills.has(":collapse-paragraph-tools");
  if (!kind || isHidden) return null;
  return (
    <button
      type="button"
      id={`element-menu-icon-${at.id}`}
      className={isKnown ? "element-icon" : "element-icon is-new"}
      tabIndex={-1}
      aria-haspopup="menu"
      aria-label={app.text("element-menu/open", "Element menu")}
      onMouseDown={(press) => {
        press.preventDefault();
        app.dispatch(event(":focus/expand-hover", true));
      }}
      onClick={(click) => openMenu(app, at, click)}
    >
      <Icon icon={kindIcon(kind)} size={16} noColor />
    </button>
  );
});

/** Tells the kind of the paragraph that has the caret, and opens its menu. */
export const ElementIcon = (at: AtParagraph) =>
  useQuery(":focus-pos", at.id) ? <KindButton {...at} /> : null;

/** The same menu in the bar of a narrow window, which has no room beside the text. */
export function ElementMenuTool() {
  const app = useApp();
  const id = useQuery(":selection/focus-id");
  const orderPath = useQuery(":selection/order-path");
  const kind = useQuery(":paragraph/kind", id ?? undefined);
  const choices = useQuery(":element-choices", false);
  // The caret may also be in the title of a card or note.
  const isOfText = kind && (lookup(elementKindTable, kind) || choices.some((choice) => choice.kind === kind));
  if (!id || !orderPath || !isOfText) return null;
  return (
    <Tool
      icon=":ui/more"
      label={app.text("element-menu/open", "Element menu")}
      aria-haspopup="menu"
      onClick={(click: MouseEvent) => openMenu(app, { id, orderPath }, click)}
    />
  );
}
