import { useApp, useQuery } from "@client/core/views/view";
import { getIn, type Keyword } from "@model/data";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { useState } from "react";
import { Icon, type IconId } from "../icons/Icon";
import { fuzzySearch } from "../lists/fuzzy";
import type { Corner } from "../overlays/position";
import { useAnswers } from "../use-answers";
import { MultiPicker, type PickerOptions } from "./MultiPicker";

type SelectProps = PickerOptions & {
  readonly chosen: { has(id: ParagraphId): boolean };
  readonly onAdd: (id: ParagraphId) => void;
  readonly onRemove: (id: ParagraphId) => void;
  readonly disabled?: boolean | undefined;
  readonly pickOne?: boolean | undefined;
};

type NotesSelectProps = SelectProps & {
  readonly placeholder?: string | undefined;
  readonly inputSize?: number | undefined;
  readonly iconClass?: string | undefined;
  readonly anchorPos?: Corner | undefined;
  readonly contentPos?: Corner | undefined;
};

/** Picks among the document's notes. */
export function NotesSelect(props: NotesSelectProps) {
  const { text } = useApp();
  const usual = props.disabled
    ? text("select/all-notes-excluded", "All notes will be excluded")
    : text("select/search-notes", "Search notes to exclude...");
  return (
    <ParagraphSelect
      {...props}
      ids={useQuery(":notes/ids") ?? []}
      name="notes-select"
      icon=":sidebar/note"
      placeholder={props.placeholder ?? usual}
    />
  );
}

/** Picks among the outline's beats. */
export function BeatSelect(props: SelectProps) {
  const { text } = useApp();
  const placeholder = props.pickOne
    ? text("select/select-beat", "Select the beat to include...")
    : text("select/search-beats", "Search beats...");
  return (
    <ParagraphSelect
      {...props}
      ids={useQuery(":outline/beat-order") ?? []}
      name="beat-select"
      icon={useQuery(":plumetta?") ? ":ui/block" : ":beats/beat"}
      placeholder={
        props.disabled ? text("select/all-beats-excluded", "All beats will be excluded") : placeholder
      }
      keepsOffering
    />
  );
}

type ParagraphSelectProps = NotesSelectProps & {
  readonly ids: readonly ParagraphId[];
  readonly name: string;
  readonly icon: IconId;
  readonly placeholder: string;
  /** The list stays open after a choice. */
  readonly keepsOffering?: boolean;
};

function ParagraphSelect(props: ParagraphSelectProps) {
  const { chosen, disabled, icon, ids, keepsOffering, name, onAdd, onRemove, pickOne, ...options } = props;
  const { text } = useApp();
  const [typed, setTyped] = useState("");
  const all = useAnswers(":paragraph-raw", ids).flatMap((paragraph, index) =>
    // What a source contains is kept as a note, but isn't one to the writer.
    paragraph && !getIn(paragraph, [":source-id"])
      ? [{ id: ids[index]!, title: nameOfBeat(paragraph) || text("untitled", "Untitled") }]
      : [],
  );
  const picked = all.filter(({ id }) => chosen.has(id));
  const others = all.filter(({ id }) => !chosen.has(id));
  const matches = typed.trim()
    ? fuzzySearch(typed, others, ({ title }) => title).map(({ item }) => item)
    : others;
  const openFlag: Keyword = `:${name}/open?`;
  return (
    <MultiPicker
      {...options}
      inputId={`${name}-input`}
      openFlag={openFlag}
      icon={disabled ? ":cards/no-color" : icon}
      inputSize={props.inputSize ?? 30}
      placeholder={picked.length > 0 ? "" : props.placeholder}
      aria-label={props["aria-label"] ?? props.placeholder}
      disabled={disabled || (pickOne && picked.length > 0)}
      chips={
        disabled
          ? []
          : picked.map(({ id, title }) => ({ key: id, label: title, onRemove: () => onRemove(id) }))
      }
      chipStyle={{ maxWidth: "43%" }}
      text={typed}
      onText={setTyped}
      rows={matches.map(({ id, title }) => ({
        key: id,
        content: (
          <>
            <Icon icon={icon} size={16} color=":strong-muted" />
            <span className="truncate">{title}</span>
          </>
        ),
        onPick: () => void onAdd(id),
      }))}
      offersAtOnce={picked.length === 0 || Boolean(keepsOffering)}
      empty={text("select/no-results", "No results")}
    />
  );
}
