// Small views that the list, the panel and the pickers share.
import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { PAGE_CONTAINER_ID } from "@client/editing/scrolling/scroll-effects";
import { ProgressRing } from "@client/ui/displays/Progress";
import { Icon } from "@client/ui/icons/Icon";
import { FuzzyList, type FuzzyListProps, matchRuns } from "@client/ui/lists/FuzzyList";
import { OverlayLayer } from "@client/ui/overlays/OverlayLayer";
import { Tooltip } from "@client/ui/overlays/Tooltip";
import { useAnswers } from "@client/ui/use-answers";
import type { Keyword } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import type { ComponentProps } from "react";
import { isCategory, kindRank, type NoteKind } from "./note-kinds";

/**
 * One shared array, so a default of "no ids" is the same object on each render and does not look
 * like a change to code that compares references.
 */
export const noIds: readonly ParagraphId[] = [];

export const Spinner = ({ size = 16 }: { readonly size?: number }) => (
  <span className="note-spinner" role="status" aria-label={useApp().text("loading", "Loading")}>
    <Icon icon=":ui/spinner" size={size} noColor />
  </span>
);

export function Title({ title, indexes }: { readonly title: string; readonly indexes?: readonly number[] }) {
  const { text } = useApp();
  if (!title) return <em className="truncate">{text("untitled", "Untitled")}</em>;
  // Without indexes the whole title is one unmarked run: "Act one" becomes [["Act one", false]].
  const runs = indexes?.length ? matchRuns(title, indexes) : [[title, false] as const];
  // biome-ignore lint/suspicious/noArrayIndexKey: the runs of a text have no other name
  const marked = runs.map(([run, isMatch], index) => (isMatch ? <mark key={index}>{run}</mark> : run));
  return <span className="truncate">{marked}</span>;
}

type SearchProps = ComponentProps<"input"> & { readonly onText: (text: string) => void };

/**
 * The caller's props are spread first, so the class, label, placeholder and change handler set
 * here win over them. The caller gets the bare text through onText.
 */
export function SearchField({ onText, ...input }: SearchProps) {
  const label = useApp().text("search", "Search");
  return (
    <label className="notes-search">
      <Icon icon=":sidebar/search" size={16} noColor />
      <input
        {...input}
        className="bare-input"
        autoComplete="off"
        placeholder={label}
        aria-label={label}
        onChange={({ target }) => onText(target.value)}
      />
    </label>
  );
}

type ChipsProps = {
  /** Of all that is listed. */
  readonly kinds: readonly NoteKind[];
  readonly categories: readonly { readonly id: string; readonly name?: string }[];
  /** Empty for all. */
  readonly chosen: string;
  readonly onChoose: (id: string) => void;
};

/**
 * Offers one chip for each kind that occurs in the list, then the categories, with "All" in front
 * under the empty id.
 */
export function KindChips({ kinds, categories, chosen, onChoose }: ChipsProps) {
  const { text } = useApp();
  // Keyed by id, so twenty notes of one kind give one chip. Categories are filtered out here
  // because they come in separately.
  const present = new Map(kinds.filter((kind) => !isCategory(kind)).map((kind) => [kind.id, kind]));
  const chips = [...[...present.values()].sort((a, b) => kindRank(a.id) - kindRank(b.id)), ...categories];
  // With fewer than two chips there is nothing to choose between. If one is chosen the row stays,
  // or there would be no "All" to undo the choice.
  if (chips.length < 2 && !chosen) return null;
  // Names are cut to 16 characters, and an empty one reads "Untitled".
  return (
    <div className="note-chips">
      {[{ id: "", name: text("all", "All") }, ...chips].map(({ id, name }) => (
        <button key={id} type="button" aria-pressed={id === chosen} onClick={() => onChoose(id)}>
          {name?.slice(0, 16) || text("untitled", "Untitled")}
        </button>
      ))}
    </div>
  );
}

/**
 * Shows how much of a note's checklist is done, counting just the direct rows in the given ids.
 */
export function ChecklistRing({ ids = noIds }: { readonly ids: readonly ParagraphId[] | undefined }) {
  const label = useApp().text("notes/checklist-progress", "Checklist progress");
  const kinds = useAnswers(":paragraph/kind", ids);
  // The answers come in the order of the ids, so the same index links a row to its kind. Only
  // checklist rows are then looked up in full.
  const items = useAnswers(
    ":paragraph-raw",
    ids.filter((_, index) => kinds[index] === ":list-check"),
  );
  // Also guards the division below, which would have 0 as its divisor.
  if (items.length === 0) return null;
  // With five rows, four of them checklist items and three checked, the ring shows 3 / 4 = 0.75.
  // An item that is not found counts as open.
  const done = items.filter((item) => item?.["checked?"]).length;
  return (
    <Tooltip label={label} placement=":bottom">
      <span className="checklist-ring">
        <ProgressRing fraction={done / items.length} radius={8} strokeWidth={2.5} noText aria-label={label} />
      </span>
    </Tooltip>
  );
}

/** Lets the writer choose a PDF, which then takes the way of a dropped one. */
export function useFileChooser(): () => void {
  const { dispatch } = useApp();
  // The returned function has to be called from a click or key press, because browsers open a file
  // dialog only in answer to the user. The input is never added to the page.
  return () => {
    const input = document.createElement("input");
    input.type = "file";
    input.accept = "application/pdf";
    input.onchange = () => {
      // No order path or paragraph goes with the file, unlike a drop onto a note.
      const file = input.files?.[0];
      dispatch(event(":notes/drop-file", { file, "mime-type": file?.type }));
    };
    input.click();
  };
}

/**
 * An entry of the picker, which shows the label but searches the words, so a note can be found by
 * text that its label lacks.
 */
export type Choice = {
  readonly id: string;
  readonly label: string;
  readonly subtext?: string;
  /** All that a search looks at. */
  readonly words: string;
  readonly "fuzzy/icon"?: Keyword;
};

type PickerProps = Pick<
  FuzzyListProps<Choice>,
  "items" | "onSelect" | "onCreate" | "createNoun" | "maxResults"
> & {
  readonly placeholder: string;
  readonly onClose: () => void;
};

/** A search that floats over the page, also beside a sidebar. No modal: the caret must be able to return in the very event that closes it. */
export function Picker({ onClose, ...list }: PickerProps) {
  const page = document.getElementById(PAGE_CONTAINER_ID)?.getBoundingClientRect();
  // Pads the ground so that the picker centres over the page and not the window. A page from 240
  // to 1200 in a window of 1280 gives "240px 80px"; with no page element there is no padding.
  const beside = page && `${page.left}px ${window.innerWidth - page.right}px`;
  // The width leaves 32 pixels free in a small window: 400 gives 368, while 1280 gives the full
  // 512. Creating is offered only when the caller passes onCreate.
  return (
    <OverlayLayer>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape closes it as well */}
      <div className="notes-picker-ground" style={{ paddingInline: beside }} onMouseDown={onClose}>
        <div className="notes-picker" role="dialog" aria-label={list.placeholder}>
          <FuzzyList
            {...list}
            field=":label"
            searchKey=":words"
            fuzzyOpts={{ threshold: 0.3 }}
            initialLimit={64}
            createNew={Boolean(list.onCreate)}
            width={Math.min(512, window.innerWidth - 32)}
            maxHeight="45vh"
            large
            noDismissOnSelect
            onDismiss={onClose}
          />
        </div>
      </div>
    </OverlayLayer>
  );
}
