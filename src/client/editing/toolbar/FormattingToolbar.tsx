import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { enterText } from "@client/core/window/keyboard-back";
import { useEscapeKey } from "@client/ui/overlays/escape";
import { Popover } from "@client/ui/overlays/Popover";
import { classes } from "@client/ui/styles/colors";
import { equal } from "@model/data";
import { mainOrder } from "@model/document/paragraph";
import { type FocusEvent, type ReactNode, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { menuFlags } from "../format-events";
import { EditWithAi } from "./EditWithAi";
import { ElementChooser } from "./ElementChooser";
import { FormatButtons } from "./FormatButtons";
import { IndentTools } from "./IndentTools";
import { SelectionEndTools } from "./SelectionEndTools";
import {
  ClipboardButtons,
  CommentButton,
  InsertButton,
  MarksButton,
  MarksMenu,
  useHasMarks,
  useMayComment,
} from "./selection-tools";
import { Bar, Groups, Tool } from "./Tool";

const useHasHistory = () => [useQuery(":undos?"), useQuery(":redos?")].some(Boolean);

export function HistoryButtons() {
  const { text } = useApp();
  return (
    <>
      <Tool
        icon=":arrow/undo"
        label={text("undo", "Undo")}
        shortcut=":format/undo"
        disabled={!useQuery(":undos?")}
        onClick={event(":undo")}
      />
      <Tool
        icon=":format/redo"
        label={text("redo", "Redo")}
        shortcut=":format/redo"
        disabled={!useQuery(":redos?")}
        onClick={event(":redo")}
      />
    </>
  );
}

function MarksTool() {
  const button = useRef<HTMLButtonElement>(null);
  return (
    <>
      <MarksButton ref={button} />
      <Popover
        open={menuFlags.marks}
        anchor={button}
        anchorCorner="top right"
        popoverCorner="bottom right"
        offset={[0, -8]}
        shadow
      >
        <Bar>
          <MarksMenu />
        </Bar>
      </Popover>
    </>
  );
}

/** Whose text the toolbar serves. */
type Props = {
  readonly editor?: "script" | "note" | "stash";
  /** Next to the bar, or above it where there is no room. */
  readonly beside?: ReactNode;
  readonly children?: ReactNode;
};

function useIsShown(editor: Props["editor"]): boolean {
  const isRendered = useQuery(":page/rendered?");
  const isReloading = useQuery(":drafts/soft-reload?");
  const isSchedule = useQuery(":drafts/schedule?");
  const isBoardShown = useQuery(":ui/toggled?", ":outline/board?");
  const isSearching = useQuery(":search/open?");
  const isPopup = useQuery(":settings/popup-format-palette?");
  const container = useQuery(":tfm/focus");
  const isInProduction = useQuery(":production/mode-open?");
  if (isInProduction || isSchedule || isSearching) return false;
  if (editor === "note") return true;
  if (!isRendered && !isReloading) return false;
  if (editor === "stash") return container === ":stash";
  return (
    (!isPopup || Boolean(isBoardShown)) &&
    container !== ":source-content" &&
    container !== ":note" &&
    container !== ":stash"
  );
}

const useIsSelected = () => [useQuery(":tfm/length"), useQuery(":selection/macro?")].some(Boolean);

/** Without a caret or a selection there is nothing to act on. The field of a link takes the caret out of its text. */
function useHasUse(): boolean {
  const editsLink = useQuery(":ui/toggled?", menuFlags.link);
  const hasText = useQuery(":tfm/has-text?");
  const isMacro = useQuery(":selection/macro?");
  const isSelected = useIsSelected();
  const mayWrite = useQuery(":write-access?");
  const mayComment = useMayComment();
  return Boolean(editsLink || ((hasText || isMacro) && (mayWrite || mayComment || isSelected)));
}

/** In focus mode and beside the comments the bar makes way, unless it has text to work on. */
function useFading(): string | undefined {
  const isFocusMode = useQuery(":focus-mode?");
  const showsComments = useQuery(":sidebar-left")?.tab === ":comments";
  const hasText = useQuery(":tfm/has-text?");
  const path = useQuery(":tfm/order-path");
  const editsLink = useQuery(":ui/toggled?", menuFlags.link);
  const isSelecting = useQuery(":selection/selecting?");
  const isInText = hasText && equal(path, mainOrder);
  if (!isFocusMode && (isInText || !showsComments)) return undefined;
  return classes(!isInText && !editsLink && "is-hidden", isSelecting && "is-passive");
}

/**
 * Whoever comes here by Tab has left the text with Escape. The tools act on what was selected there, and another Escape
 * leads back to it.
 */
function useTextBehind() {
  const { dispatch } = useApp();
  const [hasKeyboard, setHasKeyboard] = useState(false);
  useEscapeKey(hasKeyboard, enterText);
  return {
    onFocus({ target, currentTarget }: FocusEvent<HTMLElement>) {
      // React also brings those of the menus here.
      if (!currentTarget.contains(target)) return;
      setHasKeyboard(true);
      flushSync(() => dispatch(event(":focus/restore", { "selected?": true })));
      target.focus();
    },
    onBlur: () => setHasKeyboard(false),
  };
}

/** The dark bar at the foot of whatever holds it. */
export function FormattingToolbar({ editor = "script", beside, children }: Props) {
  const { text } = useApp();
  const isShown = useIsShown(editor);
  const hasUse = useHasUse();
  const hasHistory = useHasHistory();
  const isSelected = useIsSelected();
  const mayWrite = useQuery(":write-access?");
  const isDocument = useQuery(":plumetta?");
  const { isTouch } = useQuery(":page/surface");
  const hasAi = useQuery(":ai/enabled?");
  const fading = useFading();
  const hasMarks = useHasMarks();
  const isMerge = useQuery(":merge/view?");
  const mayComment = useMayComment();
  const offCentre = (useQuery(":comments-layout")?.width ?? 0) - (useQuery(":left-gutter")?.width ?? 0);
  const textBehind = useTextBehind();
  const isScript = editor === "script";
  const writes = mayWrite && hasUse;
  if (!isShown || !(hasUse || (isScript && mayWrite && hasHistory))) return null;
  const isNote = editor === "note";
  return (
    <div
      className={classes("formatting-toolbar", !isNote && fading)}
      style={isScript ? { right: Math.max(0, offCentre) } : undefined}
    >
      <Bar role="toolbar" aria-label={text("format/toolbar", "Formatting toolbar")} {...textBehind}>
        <Groups>
          {isScript && mayWrite && <HistoryButtons />}
          {writes && (
            <>
              <ElementChooser isInNote={isNote} />
              {isTouch && <IndentTools />}
            </>
          )}
          {writes && (isNote || (isDocument && isScript)) && <InsertButton what="image" />}
          {writes && <FormatButtons withPalette noUpperCase={isNote || isDocument} />}
          {isSelected && isTouch && <SelectionEndTools />}
          {hasUse && <ClipboardButtons noStash={editor === "stash"} />}
          {hasUse && (isMerge || (isScript && !isDocument && hasMarks)) && <MarksTool />}
          {writes && isScript && isDocument && <InsertButton what="footnote" />}
          {writes && isScript && isDocument && hasAi && <EditWithAi />}
          {hasUse && isScript && mayComment && !isMerge && <CommentButton />}
          {hasUse && children}
        </Groups>
      </Bar>
      {beside}
    </div>
  );
}
