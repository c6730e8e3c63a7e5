import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import type { ElementList } from "@model/outline/cards";
import { CardButton } from "../cards/card-parts";
import { collapsedFlag } from "../edits";
import { ElementCard } from "./ElementCard";

type Props = {
  readonly list: ElementList;
  readonly label: string;
  readonly emptyLabel: string;
  readonly addLabel: string;
  readonly add: AppEvent;
};

function WorldList({ list, label, emptyLabel, addLabel, add }: Props) {
  const { dispatch } = useApp();
  const flag = collapsedFlag(list);
  const isCollapsed = Boolean(useQuery(":ui/toggled?", flag));
  const isEditable = useQuery(":outline/editable?");
  const bibleId = useQuery(":drafts/bible-draft-id") ?? undefined;
  const shared = useQuery(":drafts/bible-list", list);
  const own = (useQuery(":outline/list", list) ?? []).filter((id) => !shared.includes(id));
  return (
    <section id={`sidebar-story-elements-${list === "plots" ? "storylines" : list}`} className="world-list">
      <header>
        <button
          type="button"
          aria-expanded={!isCollapsed}
          onClick={() => dispatch(event(":ui/toggle", { flag }))}
        >
          <Icon icon={isCollapsed ? ":caret/right" : ":caret/down"} size={14} color=":muted" />
          {label}
        </button>
        {isEditable && !isCollapsed && <CardButton icon=":ui/plus" label={addLabel} onClick={add} />}
      </header>
      {!isCollapsed && (
        <>
          {shared.map((id) => (
            <ElementCard key={id} id={id} list={list} bibleId={bibleId} />
          ))}
          {own.map((id) => (
            <ElementCard key={id} id={id} list={list} />
          ))}
          {shared.length + own.length === 0 && <p>{emptyLabel}</p>}
        </>
      )}
    </section>
  );
}

/** The storylines, characters and locations; those of the season outline come first. */
export function WorldPanel() {
  const { text } = useApp();
  const [characters, noCharacters] = useQuery(":drafts/bible?")
    ? [
        text("board/recurring-characters", "Recurring Characters"),
        text("board/no-recurring-characters", "No recurring characters yet"),
      ]
    : [text("board/characters", "Characters"), text("board/no-characters", "No characters yet")];
  return (
    <div className="world-panel">
      <WorldList
        list="plots"
        label={text("board/storylines", "Storylines")}
        emptyLabel={text("board/no-plots", "No storylines yet")}
        addLabel={text("board/add-plot", "Add storyline")}
        add={event(":outline/add-plot")}
      />
      <WorldList
        list="characters"
        label={characters}
        emptyLabel={noCharacters}
        addLabel={text("board/add-character", "Add character")}
        add={event(":outline/add-character")}
      />
      <WorldList
        list="locations"
        label={text("board/locations", "Locations")}
        emptyLabel={text("board/no-locations", "No locations yet")}
        addLabel={text("board/add-location", "Add location")}
        add={event(":outline/add-location")}
      />
    </div>
  );
}
