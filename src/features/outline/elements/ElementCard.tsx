import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { hasFiles } from "@client/shell/file-drop";
import { LoadingDots } from "@client/ui/displays/Dots";
import { Icon } from "@client/ui/icons/Icon";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { keepDrag, staysInside } from "@client/ui/lists/drags";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { ColorPicker } from "@client/ui/pickers/ColorPicker";
import { classes } from "@client/ui/styles/colors";
import type { Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { ElementList } from "@model/outline/cards";
import { type DragEvent, type KeyboardEvent, memo, useId, useRef, useState } from "react";
import { CardField } from "../cards/CardField";
import { cardElementId } from "../cards/card-events";
import {
  CardButton,
  CharacterFace,
  DropGap,
  hueOf,
  hueStyle,
  ImagesButton,
  NoteButton,
} from "../cards/card-parts";
import { carry } from "../drags";
import { storedColor } from "./element-events";
import { GenderPicker } from "./GenderPicker";

type Props = {
  readonly id: ParagraphId;
  readonly list: ElementList;
  /** It belongs to the season outline, and can only be read here. */
  readonly bibleId?: string | undefined;
};

type Shown = { readonly card: Paragraph; readonly isEditable: boolean };

const texts = {
  plots: { title: "Untitled storyline", content: "Synopsis...", remove: "Remove Plot" },
  locations: { title: "Unnamed location", content: "Description...", remove: "Remove Location" },
  characters: { title: "Unnamed character", content: "Bio...", remove: "Remove Character" },
} as const;

function Portrait({ card, isEditable }: Shown) {
  const { dispatch, text } = useApp();
  const chooser = useRef<HTMLInputElement>(null);
  if (!isEditable) return <CharacterFace character={card} />;
  const choose = (input: HTMLInputElement) => {
    const file = input.files?.[0];
    if (file)
      dispatch(event(":cards/upload-character-pic", { "paragraph-id": card.id, file, "main?": true }));
    input.value = "";
  };
  return (
    <>
      <button
        type="button"
        className="flex"
        aria-label={text("board/choose-picture", "Choose picture")}
        onClick={() => chooser.current?.click()}
      >
        <CharacterFace character={card} />
      </button>
      <input
        ref={chooser}
        type="file"
        hidden
        accept="image/png,image/gif,image/jpeg"
        onChange={({ target }) => choose(target)}
      />
    </>
  );
}

function Color({ card, isEditable }: Shown) {
  const { dispatch } = useApp();
  const change = (color?: string) =>
    dispatch(event(":cards/set-color", { "paragraph-id": card.id, color: storedColor(color) }));
  return <ColorPicker color={hueOf(card.color)} disabled={!isEditable} onChange={change} />;
}

function CharacterControls({ card, isEditable }: Shown) {
  const { dispatch, text } = useApp();
  const of = { "paragraph-id": card.id };
  const name = card["script-name"];
  const nameId = useId();
  return (
    <div className="element-own">
      {typeof name === "string" && (
        <>
          <label htmlFor={nameId}>{text("board/script-name", "Script name")}</label>
          <CommittedInput
            id={nameId}
            value={name}
            disabled={!isEditable}
            onCommit={(typed) =>
              dispatch(event(":outline.characters/set-script-name", { ...of, name: typed }))
            }
          />
        </>
      )}
      <GenderPicker
        gender={card.gender}
        disabled={!isEditable}
        onChange={(gender) => dispatch(event(":outline.characters/set-gender", { ...of, gender }))}
      />
      <Color card={card} isEditable={isEditable} />
    </div>
  );
}

function Body({ card, isEditable, list, bibleId }: Shown & Props) {
  const { dispatch, text } = useApp();
  const addScriptName = list === "characters" &&
    !card["script-name"] && {
      label: text("board/add-script-name", "Add script name"),
      "on-click": event(":outline.characters/set-script-name", {
        "paragraph-id": card.id,
        name: card.title?.t ?? "",
      }),
    };
  const remove = {
    label: text(`board.${list}/remove`, texts[list].remove),
    icon: ":ui/trash",
    "on-click": event(":board/remove-element", { id: card.id }),
  } as const;
  return (
    <>
      <CardField
        card={card}
        field=":content"
        className="element-text"
        placeholder={text(`board.${list}/content`, texts[list].content)}
        isEditable={isEditable}
      />
      <footer>
        {isEditable && (
          <MenuButton
            items={[remove, addScriptName]}
            aria-label={text("board/card-menu", "Card menu")}
            autoFlip
          />
        )}
        <ImagesButton card={card} bibleId={bibleId} />
        {(!bibleId || card["note-id"]) && <NoteButton card={card} />}
        <span className="ml-auto flex-c">
          {list === "plots" && <Color card={card} isEditable={isEditable} />}
          {list === "locations" && (
            <button
              type="button"
              className="element-switch"
              disabled={!isEditable}
              onClick={() => dispatch(event(":board/toggle-location-ie", { "location-id": card.id }))}
            >
              {card.ie === ":ext" ? "EXT" : "INT"}
            </button>
          )}
        </span>
      </footer>
      {list === "characters" && <CharacterControls card={card} isEditable={isEditable} />}
    </>
  );
}

/** What a card doesn't take would go into the text. */
const keepFiles = (drag: DragEvent) => hasFiles(drag) && keepDrag(drag);
const refusal = { onDragOver: keepFiles, onDrop: keepFiles };

/** A card takes cards of its own list, which land after it, and pictures. */
function useElementDrops({ id, list }: Props) {
  const { dispatch } = useApp();
  const [hasFile, setHasFile] = useState(false);
  const type = `kestrane-${list}`;
  const handlers = {
    onDragStart(drag: DragEvent) {
      drag.dataTransfer.setData(type, "ok");
      carry(drag, [...drag.currentTarget.querySelectorAll(".element-card")]);
      dispatch(event(":outline.world/drag", { "item-id": id }));
    },
    onDragOver(drag: DragEvent) {
      if (drag.dataTransfer.types.includes(type) || hasFiles(drag)) keepDrag(drag);
      setHasFile(hasFiles(drag));
    },
    onDragEnter(drag: DragEvent) {
      if (hasFiles(drag)) keepDrag(drag);
      dispatch(
        event(":outline.world/drag-over", { "item-id": drag.dataTransfer.types.includes(type) ? id : null }),
      );
    },
    onDragLeave: (drag: DragEvent) => staysInside(drag) || setHasFile(false),
    onDrop(drag: DragEvent) {
      keepDrag(drag);
      setHasFile(false);
      const [file] = drag.dataTransfer.files;
      if (file) dispatch(event(":cards/upload-character-pic", { "paragraph-id": id, file }));
      else dispatch(event(":outline.world/drop", { "to-id": id }));
    },
  };
  return { hasFile, handlers };
}

/** A storyline, character or location. */
export const ElementCard = memo(function ElementCard(props: Props) {
  const { id, list, bibleId } = props;
  const { dispatch, text } = useApp();
  const card = useQuery(":cards/known", id);
  const info = useQuery(":paragraph/edit-info", id);
  const isEditable = useQuery(":outline/editable?") && !bibleId;
  const isDragged = useQuery(":outline/dragged?", ":element", id);
  const isDropPlace = useQuery(":outline/drop-place?", ":card", id);
  const { hasFile, handlers } = useElementDrops(props);
  if (!card) return null;
  const isOpen = Boolean(info?.["card-open?"]) && info?.["editing-in"] === ":board";
  const isMovable = isEditable && !isOpen;
  const placeholder = text(`board.${list}/title`, texts[list].title);
  const open = () => dispatch(event(":outline/open-card", { "card-id": id }));
  const openByKey = (key: KeyboardEvent) => {
    if (key.key !== "Enter" || key.target !== key.currentTarget) return;
    key.preventDefault();
    open();
  };
  return (
    <div id={cardElementId(id)} draggable={isMovable} {...(isMovable ? handlers : refusal)}>
      <article
        className={classes(
          "element-card",
          `is-${list}`,
          isOpen && "is-open",
          isDragged && "is-faded",
          hasFile && "has-file",
        )}
        style={hueStyle(card.color)}
        aria-label={card.title?.t || placeholder}
        tabIndex={isOpen ? undefined : 0}
        onKeyDown={openByKey}
        onClick={({ target }) => isOpen || (target as Element).closest("button, input") || open()}
      >
        <header>
          {list === "characters" && <Portrait card={card} isEditable={isEditable} />}
          <CardField
            card={card}
            field=":title"
            className="card-title"
            placeholder={placeholder}
            isEditable={isEditable && isOpen}
          />
          {list !== "characters" && info?.["uploading-image?"] && <LoadingDots small />}
          {bibleId && (
            <Icon
              icon=":beats/bible"
              size={20}
              color=":muted"
              tooltip={text("board/from-bible", "From the season outline")}
            />
          )}
          {isOpen && (
            <CardButton
              icon=":caret/down"
              label={text("board/close-card", "Close card")}
              hasTooltip={false}
              onClick={event(":board/close-card", { "card-id": id })}
            />
          )}
        </header>
        {isOpen && <Body {...props} card={card} isEditable={isEditable} />}
      </article>
      <DropGap isOpen={isDropPlace} />
    </div>
  );
});
