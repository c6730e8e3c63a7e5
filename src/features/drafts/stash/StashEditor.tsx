import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { FormattingToolbar } from "@client/editing/toolbar/FormattingToolbar";
import { ParagraphBlock } from "@client/page/paragraphs/ParagraphBlock";
import { surfaceStyle } from "@client/page/paragraphs/paragraph-box";
import { SelectionKeys } from "@client/selection/SelectionKeys";
import { useSidebar } from "@client/shell/sidebar/Sidebar";
import { IconButton } from "@client/ui/buttons/IconButton";
import { classes } from "@client/ui/styles/colors";
import { childOrder, type Paragraph } from "@model/document/paragraph";
import { useMemo } from "react";
import { StashTitle } from "./StashTitle";

export function useEditedItem(): Paragraph | undefined {
  const { "editing?": isEditing, "edited-id": id } = useQuery(":stash/state") ?? {};
  return useQuery(":paragraph-raw", (isEditing && id) || "");
}

const caretToEnd = ({ id }: Paragraph) => event(":focus/set", { "order-path": childOrder(id) });

/** The title of the open item, between the ways out of it. */
export function EditorBar({ item, isNarrow }: { readonly item: Paragraph; readonly isNarrow?: boolean }) {
  const { dispatch, text } = useApp();
  const isReturnable = useQuery(":stash/state")?.["returnable?"];
  const label = isReturnable
    ? text("stash/return", "Return stash to script")
    : text("stash/no-return", "Can't return stash to script. Previous point not found.");
  return (
    <>
      <IconButton
        icon={isNarrow ? ":arrow/left" : ":ui/close"}
        aria-label={isNarrow ? text("back", "Back") : text("close", "Close")}
        onClick={event(":stash/edit", { id: null, "close?": true })}
      />
      <StashTitle item={item} onEnter={() => dispatch(caretToEnd(item))} />
      {useQuery(":write-access?") && (
        <IconButton
          icon=":arrow/undo"
          disabled={!isReturnable}
          tooltip={{ label, placement: ":bottom" }}
          onClick={event(":stash/return-to-script", { "stash-id": item.id })}
        />
      )}
    </>
  );
}

function ItemText({ item }: { readonly item: Paragraph }) {
  const { dispatch } = useApp();
  const orderPath = useMemo(() => childOrder(item.id), [item.id]);
  const fontClass = useQuery(":layout/font-class");
  const surface = useQuery(":page/surface");
  return (
    <div id="note-contents" className={classes("stash-text", fontClass)} style={surfaceStyle(surface)}>
      {item["paragraph-order"]?.map((id, index) => (
        <ParagraphBlock key={id} id={id} orderPath={orderPath} isFirst={index === 0} />
      ))}
      {/* biome-ignore lint/a11y: Enter in the title leads there as well */}
      <div className="stash-below" onClick={() => dispatch(caretToEnd(item))} />
    </div>
  );
}

/** The open item as text to write in. A narrow window has its bars outside, and no page beside it. */
export function StashEditor() {
  const { text } = useApp();
  const item = useEditedItem();
  const isNarrow = useQuery(":window/narrow?");
  const isBesidePin = useSidebar("sidebar-right")?.isFloating;
  if (!item) return null;
  return (
    <section className="stash-editor" aria-label={text("stash", "Stash")}>
      {!isNarrow && (
        <header className={classes(isBesidePin && "is-beside-pin")}>
          <EditorBar item={item} />
        </header>
      )}
      <ItemText key={item.id} item={item} />
      {isNarrow ? <SelectionKeys /> : <FormattingToolbar editor="stash" />}
    </section>
  );
}
