import type { BackReference } from "@client/analyzer/messages";
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { StaticText } from "@client/richtext/StaticText";
import { LinkButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { CountWithNoun } from "@client/ui/displays/small-views";
import { Icon } from "@client/ui/icons/Icon";
import { fuzzySearch } from "@client/ui/lists/fuzzy";
import { useAnswers } from "@client/ui/use-answers";
import { compareNames } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { nameOfBeat } from "@model/document/paragraph-text";
import type { ParagraphId } from "@model/document/rich-text";
import { useState } from "react";
import { type NoteKind, noteKind } from "../note-kinds";
import { KindChips, SearchField, Title } from "../parts";

/** A note or a card, with its paragraphs that link to the open note. */
type Holder = {
  readonly item: Paragraph;
  readonly title: string;
  readonly kind: NoteKind;
  readonly paragraphIds: readonly ParagraphId[];
  readonly indexes?: readonly number[];
};

function Excerpt({ id }: { readonly id: ParagraphId }) {
  const content = useQuery(":paragraph-raw", id)?.content;
  return content?.t && <StaticText content={content} />;
}

function HolderRow({ holder }: { readonly holder: Holder }) {
  const { dispatch, text } = useApp();
  const [isOpen, setIsOpen] = useState(false);
  const { item, title, kind, paragraphIds, indexes } = holder;
  const open = () => dispatch(event(":notes/open-note-or-card-note", { "card-or-note-id": item.id }));
  return (
    <li>
      <div className="note-row">
        <button type="button" className="note-row-main" onClick={open}>
          <Icon icon={kind.icon} size={16} color=":muted" />
          <Title title={title} indexes={indexes} />
          {item["pinned?"] && <Icon icon=":sidebar/pin-fill" size={12} color=":strong-muted" />}
        </button>
        <IconButton
          icon={isOpen ? ":caret/down" : ":caret/right"}
          size={12}
          small
          aria-label={text("notes/show-passages", "Show passages")}
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        />
      </div>
      {isOpen && (
        // biome-ignore lint/a11y: the row above opens the same
        <div className="backlink-excerpts" onClick={open}>
          {[...new Set(paragraphIds)].map((id) => (
            <Excerpt key={id} id={id} />
          ))}
        </div>
      )}
    </li>
  );
}

const byPinAndTitle = (a: Holder, b: Holder): number =>
  Number(Boolean(b.item["pinned?"])) - Number(Boolean(a.item["pinned?"])) || compareNames(a.title, b.title);

function BacklinkList({ references }: { readonly references: readonly BackReference[] }) {
  const { text } = useApp();
  const [query, setQuery] = useState("");
  const [chip, setChip] = useState("");
  const categories = useQuery(":notes/shown-categories");
  const items = useAnswers(":paragraph-raw", [...new Set(references.map((each) => each["backref-id"]))]);
  const cards = useAnswers(
    ":paragraph-raw",
    items.map((item) => item?.["card-id"] ?? ""),
  );
  const holders = items.flatMap((item, index): Holder[] => {
    if (!item) return [];
    const paragraphIds = references
      .filter((each) => each["backref-id"] === item.id)
      .map((each) => each["paragraph-id"]);
    return [
      {
        item,
        title: nameOfBeat(item),
        kind: noteKind(text, item, cards[index], categories),
        paragraphIds,
      },
    ];
  });
  const found = query.trim()
    ? fuzzySearch(query, holders, ({ title }) => title).map(({ item, indexes }) => ({ ...item, indexes }))
    : holders.toSorted(byPinAndTitle);
  const shown = found.filter(({ kind }) => !chip || kind.id === chip);
  const hidden = references.length - shown.flatMap(({ paragraphIds }) => paragraphIds).length;
  const showAll = () => {
    setQuery("");
    setChip("");
  };
  return (
    <>
      <SearchField id="notes-backrefs-search" value={query} onText={setQuery} />
      <KindChips
        kinds={holders.map(({ kind }) => kind)}
        categories={categories}
        chosen={chip}
        onChoose={setChip}
      />
      <ul>
        {shown.map((holder) => (
          <HolderRow key={holder.item.id} holder={holder} />
        ))}
      </ul>
      {hidden > 0 && (
        <LinkButton removeDecorations onClick={showAll}>
          {text("notes/show-more", "Show %1 more", [hidden])}
        </LinkButton>
      )}
    </>
  );
}

/** What links to a note, or to the card that it belongs to. */
export function Backlinks({ note }: { readonly note: Paragraph }) {
  const { dispatch, text } = useApp();
  const flag = [":notes/backlinks?", note.id];
  const isOpen = Boolean(useQuery(":ui/toggled?", flag));
  const references = useAnswers(":notes.refs/ref", [note.id, note["card-id"] ?? ""]).flatMap((found) => [
    ...(found ?? []),
  ]);
  if (references.length === 0) return null;
  return (
    <div className="backlinks">
      <button
        type="button"
        className="note-group"
        aria-expanded={isOpen}
        onClick={() => dispatch(event(":ui/toggle", { flag }))}
      >
        <span>
          <CountWithNoun count={references.length} noun={text("notes/backlink", "Backlink")} />
        </span>
        <Icon icon={isOpen ? ":caret/down" : ":caret/right"} size={10} noColor />
      </button>
      {isOpen && <BacklinkList references={references} />}
    </div>
  );
}
