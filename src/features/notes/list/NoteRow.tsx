import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Pill } from "@client/ui/displays/Pill";
import { Icon } from "@client/ui/icons/Icon";
import { useContextMenu } from "@client/ui/overlays/ContextMenu";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { classes } from "@client/ui/styles/colors";
import { hueOf } from "@features/outline/cards/card-parts";
import { BIBLE_ICON, useDevelopIcon } from "../note-kinds";
import { useNoteMenu } from "../note-menu";
import { ChecklistRing, Spinner, Title } from "../parts";
import { type Entry, isNoteEntry } from "./arrange";

export function EntryIcon({ entry, size = 16 }: { readonly entry: Entry; readonly size?: number }) {
  const hue = hueOf(entry.color);
  if (entry.item.source?.["processing?"]) return <Spinner size={size} />;
  const icon = entry.item.source?.["failed?"] ? ":ui/warn" : entry.isBible ? BIBLE_ICON : entry.kind.icon;
  return <Icon icon={icon} size={size} color={hue ? `${hue}-50` : ":muted"} />;
}

export function NoteRow({
  entry,
  isHighlighted,
  moves = [],
}: {
  readonly entry: Entry;
  readonly isHighlighted: boolean;
  /** The entries that change its place. */
  readonly moves?: readonly MenuItem[];
}) {
  const { item, isBible } = entry;
  const { id } = item;
  const { dispatch, text } = useApp();
  const isOpen = useQuery(":notes/selected") === id;
  const isResearched = useQuery(":research-mode/note-id") === id;
  const isBrief = useQuery(":notes/brief-id") === id;
  const isDocument = useQuery(":plumetta?");
  const isNarrow = useQuery(":window/narrow?");
  const developIcon = useDevelopIcon();
  const isNote = isNoteEntry(entry);
  const menu = [...moves, ...useNoteMenu(isNote && !isBible ? item : undefined)];
  const offerMenu = useContextMenu(menu);
  const open = isNote
    ? event(":notes/select", { id, focus: isNarrow ? ":none" : ":title-end" })
    : event(":notes/open-note-or-card-note", { "card-or-note-id": id });
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the row's own button opens the same menu
    <div
      className={classes(
        "note-row",
        `notes-list-item-${id}`,
        (isOpen || isResearched) && "is-open",
        isHighlighted && "is-highlighted",
      )}
      onContextMenu={menu.length > 0 ? offerMenu : undefined}
    >
      <button
        type="button"
        className="note-row-main"
        aria-current={isOpen || isResearched}
        onClick={() => dispatch(open)}
      >
        <EntryIcon entry={entry} />
        <Title title={entry.title} indexes={entry.indexes} />
        {isBrief && <Pill propagate>{text("notes/brief", "Brief")}</Pill>}
        {item["pinned?"] && <Icon icon=":sidebar/pin-fill" size={12} color=":strong-muted" />}
        {(isOpen || isResearched) && (
          <Icon icon={isResearched ? developIcon : ":beats/book-open"} size={14} noColor />
        )}
      </button>
      <ChecklistRing ids={isNote ? item["paragraph-order"] : undefined} />
      {isNote && !isNarrow && (
        <span className="note-row-tools">
          {!isResearched && (
            <IconButton
              icon={developIcon}
              size={16}
              small
              tooltip={
                isDocument
                  ? text("notes/start-developing", "Start developing")
                  : text("notes/fullscreen", "Open fullscreen")
              }
              onClick={event(":research-mode/open", { "note-id": id })}
            />
          )}
          {menu.length > 0 && (
            <MenuButton aria-label={text("notes/menu", "Note menu")} items={menu} autoFlip />
          )}
        </span>
      )}
    </div>
  );
}
