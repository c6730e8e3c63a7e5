/*
 * Draws the toolbars around the text in a narrow layout, with formats at the top and element,
 * history and closing tools at the bottom. Write access is decided first: without it, a smaller
 * bar with clipboard and comment tools takes over. What appears follows from queries on each
 * render, so the bars keep no state of their own. Presses on either bar go through keepCaret,
 * because the tools act on the caret or selection that a press could otherwise take away.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { menuFlags } from "@client/editing/format-events";
import { ElementChooser } from "@client/editing/toolbar/ElementChooser";
import { FormatButtons } from "@client/editing/toolbar/FormatButtons";
import { HistoryButtons } from "@client/editing/toolbar/FormattingToolbar";
import { IndentTools } from "@client/editing/toolbar/IndentTools";
import { SelectionEndTools } from "@client/editing/toolbar/SelectionEndTools";
import {
  ClipboardButtons,
  CommentButton,
  InsertButton,
  useMayComment,
} from "@client/editing/toolbar/selection-tools";
import { Groups, keepCaret } from "@client/editing/toolbar/Tool";
import { ElementMenuTool } from "@client/page/paragraphs/ElementMenu";
import { LinkButton } from "@client/ui/buttons/buttons";
import { useOpen } from "@client/ui/overlays/open-flag";
import type { ReactNode } from "react";
import { SyncWarning } from "./SyncDot";

/**
 * The sync warning stands outside the groups, so both kinds of top bar carry it whatever tools
 * they are given.
 */
const FormatBar = ({ children }: { readonly children: ReactNode }) => (
  <div
    role="toolbar"
    aria-label={useApp().text("format/toolbar", "Formatting toolbar")}
    className="narrow-bar is-top is-formats"
    onMouseDown={keepCaret}
  >
    <Groups>{children}</Groups>
    <SyncWarning />
  </div>
);

/** Over what a reviewer or a commenter has selected. */
function CommentingBar() {
  const isInText = useQuery(":tfm/has-text?");
  const length = useQuery(":tfm/length");
  const isMacro = useQuery(":selection/macro?");
  const mayComment = useMayComment();
  // A macro counts as selected whatever its length, while a text needs a length above zero. A bare
  // caret in a text, with length 0, therefore shows no bar.
  if (!mayComment || !(isMacro || (isInText && length))) return null;
  return (
    <FormatBar>
      <ClipboardButtons />
      <CommentButton />
    </FormatBar>
  );
}

/** While the caret is in a text: its formats above, its kind and the way out below. */
export function NarrowWritingBars() {
  const { text } = useApp();
  const focusId = useQuery(":selection/focus-id");
  // The title check below needs this too: without a focus and without a selected note, two equally
  // empty values could pass for a match.
  const hasCaret = Boolean(focusId);
  // A note's title stands in the very bar that the formats would cover.
  const isInTitle = useQuery(":ui/setting-value", ":notes/selected") === focusId && hasCaret;
  // Its field takes the caret out of the text.
  const isLinking = useOpen(menuFlags.link);
  const isMacro = useQuery(":selection/macro?");
  // Decides the end of the bottom bar. With a length of 5, or on a macro, the selection's own
  // tools stand there; with length 0 it is the element menu and Done, which clears the selection
  // and then blurs.
  const hasSelection = Boolean(useQuery(":tfm/length")) || isMacro;
  const isNote = Boolean(useQuery(":tfm/note?"));
  const isStash = useQuery(":tfm/focus") === ":stash";
  const isDocument = useQuery(":plumetta?");
  const mayWrite = useQuery(":write-access?");
  // This exit has to stay below the queries above, since React needs the same hooks in the same
  // order on each render.
  if (!mayWrite) return <CommentingBar />;
  // The link field counts as well, because the focus id may be empty while it has the caret, and
  // the bars would vanish in the middle of linking.
  if (!(hasCaret || isMacro || isLinking)) return null;
  return (
    <>
      {!isInTitle && (
        <FormatBar>
          <FormatButtons withPalette noUpperCase={isNote || isDocument} />
          <ClipboardButtons noStash={isStash} />
          {(isNote || (isDocument && !isStash)) && <InsertButton what="image" />}
          {isDocument && !isNote && !isStash && <InsertButton what="footnote" />}
          <CommentButton />
        </FormatBar>
      )}
      <div
        role="toolbar"
        aria-label={text("edit-toolbar", "Editing toolbar")}
        className="narrow-bar is-bottom"
        onMouseDown={keepCaret}
      >
        <ElementChooser isInNote={isNote} />
        <span className="flex">
          <HistoryButtons />
          <IndentTools />
          {!hasSelection && <ElementMenuTool />}
        </span>
        {hasSelection ? (
          <SelectionEndTools />
        ) : (
          <LinkButton
            color=":text"
            removeDecorations
            onClick={[event(":selection/clear"), event(":focus/blur")]}
          >
            {text("done", "Done")}
          </LinkButton>
        )}
      </div>
    </>
  );
}
