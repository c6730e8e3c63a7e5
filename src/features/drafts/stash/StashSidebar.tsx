import { useApp, useQuery } from "@client/core/views/view";
import { usePlaceName } from "@client/ui/kept-places";
import { WindowedList } from "@client/ui/lists/WindowedList";
import { InfoBubble } from "@client/ui/overlays/InfoBubble";
import type { ParagraphId } from "@model/document/rich-text";
import { StashCard } from "./StashCard";
import { EditorBar, StashEditor, useEditedItem } from "./StashEditor";
import "./stash.css";

const keyOf = (id: ParagraphId) => id;

function Items() {
  const { text } = useApp();
  const ids = useQuery(":stash/ids");
  const placeName = usePlaceName("stash");
  if (!ids?.length)
    return (
      <InfoBubble title={text("stash/about-title", "The Stash")}>
        {text(
          "stash/about",
          "The stash is a place for discarded text snippets that you want to keep around, just in case. Select a few paragraphs and click the stash icon in the formatting toolbar to place it here.",
        )}
      </InfoBubble>
    );
  return (
    <>
      <InfoBubble title={text("stash/items-title", "Your stash items")} dismissId=":stash/items-info">
        {text("stash/items-info", "Click to edit or drag & drop them back into your script")}
      </InfoBubble>
      <WindowedList
        items={ids}
        itemKey={keyOf}
        itemView={(_, id) => <StashCard id={id} />}
        estimatedHeight={140}
        placeName={placeName}
        paddingBottom="2rem"
      />
    </>
  );
}

export function StashSidebar() {
  const isNarrow = useQuery(":window/narrow?");
  const item = useEditedItem();
  return <div id="sidebar-stash">{isNarrow && item ? <StashEditor /> : <Items />}</div>;
}

export function StashHeader() {
  const { text } = useApp();
  const item = useEditedItem();
  return item ? (
    <EditorBar item={item} isNarrow />
  ) : (
    <h1 className="f4 semibold ml2 mr-auto">{text("stash", "Stash")}</h1>
  );
}
