import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { UploadUrl } from "@client/ui/asset-url";
import { IconButton, type IconButtonProps } from "@client/ui/buttons/IconButton";
import { AvatarStack } from "@client/ui/displays/AvatarStack";
import { LoadingDots } from "@client/ui/displays/Dots";
import { Icon } from "@client/ui/icons/Icon";
import { classes, standardPalette, themeColor } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import { isKeyword } from "@model/data";
import { setKeys } from "@model/document/analysis/analyse-notes";
import type { Paragraph } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { keysOn } from "@model/outline/cards";
import { statusName } from "@model/statuses/statuses";
import { type CSSProperties, use, useEffect } from "react";
import { pictureIds } from "./picture-events";

const palette: readonly string[] = standardPalette;

/** The name of a colour of the palette; nothing for any other. */
export const hueOf = (color: string | null | undefined): string | undefined =>
  color && palette.includes(themeColor(color)) ? themeColor(color) : undefined;

/** The shades of a hue, for the styles of everything inside. */
export function hueStyle(color: string | null | undefined): CSSProperties | undefined {
  const hue = hueOf(color);
  if (!hue) return undefined;
  const shades = {
    "--wash": `var(--${hue}-10)`,
    "--light": `var(--${hue}-30)`,
    "--bar": `var(--${hue}-40)`,
    "--mark": `var(--${hue}-50)`,
    "--main": `var(--${hue}-60)`,
    "--ink": `var(--${hue}-ink, var(--text))`,
  };
  // Safe: React sets custom properties, which its types don't know.
  return shades as CSSProperties;
}

export const referencedIds = (card: Paragraph | undefined): readonly ParagraphId[] => [
  ...new Set([...setKeys(card?.refs), ...setKeys(card?.["story-values"])]),
];

type Linked = {
  /** Of its storylines and notes, each once. */
  readonly hues: readonly string[];
  readonly characters: readonly Paragraph[];
  readonly locations: readonly Paragraph[];
};

const MOST_SHOWN = 12;

/** Nobody stays in a card that has gone from the page, such as by a co-writer who has dragged it. */
export function useWriterFollows(id: ParagraphId, hasCaret: boolean): void {
  const { dispatch } = useApp();
  useEffect(() => {
    if (hasCaret) return () => dispatch(event(":outline/card-left", { "card-id": id }));
  }, [hasCaret, id, dispatch]);
}

/** What a beat refers to, in this draft or in the season outline. */
export function useLinked(beat: Paragraph | undefined): Linked {
  const cards = useAnswers(":cards/known", referencedIds(beat)).filter((card) => card !== undefined);
  const ofKind = (...kinds: readonly string[]) => cards.filter(({ kind }) => kinds.includes(kind));
  const hues = ofKind(":outline/plot", ":document/note").flatMap(({ color }) => hueOf(color) ?? []);
  return {
    hues: [...new Set(hues)].sort(),
    characters: ofKind(":outline/character").slice(0, MOST_SHOWN),
    locations: ofKind(":outline/location").slice(0, MOST_SHOWN),
  };
}

export const Strips = ({
  hues,
  className,
}: {
  readonly hues: readonly string[];
  readonly className?: string;
}) => (
  <span className={classes("storyline-strips", className)}>
    {hues.map((hue) => (
      <i key={hue} style={hueStyle(hue)} />
    ))}
  </span>
);

/** A small button of a card. A press on it leaves the caret where it is. */
export function CardButton({
  label,
  hasTooltip = true,
  ...button
}: Omit<IconButtonProps, "tooltip"> & { readonly label: string; readonly hasTooltip?: boolean }) {
  return (
    <IconButton
      size={16}
      small
      keepFocus
      aria-label={label}
      tooltip={hasTooltip ? { label, placement: ":bottom" } : undefined}
      {...button}
      className={classes("card-button", button.className)}
    />
  );
}

export function CharacterFace({ character }: { readonly character: Paragraph }) {
  const uploadUrl = use(UploadUrl);
  const scriptId = useQuery(":cards/script-id", character.id);
  const name = character.title?.t.trim() ?? "";
  const isUploading = useQuery(":paragraph/edit-info", character.id)?.["uploading-image?"];
  const imageId = character["image-id"] ?? pictureIds(character)[0];
  return (
    <span className="character-face" style={hueStyle(character.color)} title={name}>
      {isUploading ? (
        <LoadingDots small />
      ) : imageId && scriptId ? (
        <img src={uploadUrl(`/scripts/${scriptId}/${imageId}`)} alt={name} draggable={false} />
      ) : (
        [...name][0]?.toUpperCase()
      )}
    </span>
  );
}

export const Cast = ({ characters }: Pick<Linked, "characters">) =>
  characters.length > 0 && (
    <span className="card-cast">
      {characters.map((character) => (
        <CharacterFace key={character.id} character={character} />
      ))}
    </span>
  );

export const ElementRow = ({ characters, locations }: Linked) =>
  characters.length + locations.length > 0 && (
    <div className="card-row">
      <Cast characters={characters} />
      <span className="truncate">{locations.map(({ title }) => title?.t).join(", ")}</span>
    </div>
  );

/** Nothing for a beat that isn't started, or whose status is unknown. */
export function useBeatStatus(beat: Paragraph | undefined) {
  const id = isKeyword(beat?.status) ? beat.status : ":not-started";
  const status = useQuery(":statuses/by-id", ":beat", id);
  return id === ":not-started" ? undefined : status;
}

export function StatusRow({ beat }: { readonly beat: Paragraph }) {
  const { text } = useApp();
  const status = useBeatStatus(beat);
  const assignees = keysOn(beat.assignees);
  if (!status && assignees.length === 0) return null;
  return (
    <div className="card-row">
      {status && (
        <span className="card-status" style={hueStyle(status.color)}>
          <Icon icon={status.icon ?? ":ui/status_spinner"} size={12} noColor />
          <span className="truncate">{statusName(status, text)}</span>
        </span>
      )}
      <span className="ml-auto flex">
        <AvatarStack accountIds={assignees} size={1.5} maxShown={4} unsetSize />
      </span>
    </div>
  );
}

export function NoteButton({ card, size }: { readonly card: Paragraph; readonly size?: number }) {
  const { text } = useApp();
  const note = useQuery(":cards/known", card["note-id"] ?? "");
  const isSelected = useQuery(":ui/setting-value", ":notes/selected") === note?.id && note !== undefined;
  const mayWrite = useQuery(":outline/editable?");
  const hue = hueOf(note?.color);
  if (!note && !mayWrite) return null;
  return (
    <CardButton
      icon=":cards/note"
      size={size ?? 16}
      label={text("board/open-note", "Open note")}
      color={isSelected ? ":primary" : hue ? `${hue}-60` : note && ":text"}
      onClick={event(":outline/open-card-note", { "card-id": card.id })}
    />
  );
}

export function ImagesButton({
  card,
  bibleId,
}: {
  readonly card: Paragraph;
  readonly bibleId?: string | undefined;
}) {
  const { text } = useApp();
  const count = pictureIds(card).length;
  const info = { "paragraph-id": card.id, "bible-id": bibleId };
  return (
    <CardButton
      icon=":cards/image"
      label={text("board/open-images", "Open images")}
      caption={count > 0 ? String(count) : undefined}
      onClick={event(":main-modal/open", { component: ":card-images", info, "shadow?": true })}
    />
  );
}

export function SuggestionButtons({ beatId }: { readonly beatId: ParagraphId }) {
  const { text } = useApp();
  const of = { "beat-id": beatId };
  return (
    <>
      <CardButton
        icon=":ui/check"
        hoverColor=":green-60"
        label={text("ai/accept-suggestion", "Accept AI suggestion")}
        onClick={event(":ai.outlining.session/accept-beat", of)}
      />
      <CardButton
        icon=":ui/close"
        hoverColor=":red-60"
        label={text("ai/reject-suggestion", "Reject AI suggestion")}
        onClick={event(":ai.outlining.session/reject-beat", of)}
      />
    </>
  );
}

/** Tells of the sub-beats that are hidden under a beat, and shows them again. */
export function HiddenBeats({ under: id }: { readonly under: ParagraphId }) {
  const { dispatch, text } = useApp();
  const count = useQuery(":outline/hidden-under", id).length;
  if (!count) return null;
  return (
    <button
      type="button"
      className="hidden-beats"
      onClick={() => dispatch(event(":outline.beats/toggle-sub-beats", { "beat-id": id }))}
    >
      {count === 1
        ? text("board/sub-beat-hidden", "1 sub-beat hidden")
        : text("board/sub-beats-hidden", "%1 sub-beats hidden", [count])}
    </button>
  );
}

export const DropGap = ({ isOpen }: { readonly isOpen: boolean }) => (
  <div className={classes("drop-gap", isOpen && "is-open")} />
);
