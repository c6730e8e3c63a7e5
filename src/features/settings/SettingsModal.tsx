import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { useWorkplace } from "@client/core/window/workplace";
import { placeView } from "@client/shell/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import type { Keyword } from "@model/data";
import { panelFlag, tabSetting } from "./modal-events";
import { closeSettings } from "./modal-place";
import { elementEntriesView, panelOf } from "./registry";
import { arrowKeys, ListEntry, SettingsEntry } from "./SettingsEntry";
import { availableEntries, type Entry, entryFor, groups } from "./tabs";

type ListProps = { readonly available: readonly Entry[]; readonly current: Entry | undefined };

const openTab = (tab: Keyword) => event(":settings-menu/open-tab", { tab });

function GroupTabs({ available, current }: ListProps) {
  const { dispatch, text } = useApp();
  const shown = groups.filter(({ id }) => available.some(({ group }) => group === id));
  return (
    <div role="tablist" className="dialog-tabs" onKeyDown={arrowKeys("ArrowLeft", "ArrowRight")}>
      {shown.map(({ id, label }) => (
        <button
          key={id}
          type="button"
          role="tab"
          aria-selected={id === current?.group}
          tabIndex={id === current?.group ? 0 : -1}
          onClick={() => dispatch(openTab(id))}
        >
          {text(`settings.group/${id.slice(1)}`, label)}
        </button>
      ))}
    </div>
  );
}

function Entries({ available, current }: ListProps) {
  const { text } = useApp();
  const ElementEntries = current?.group === ":elements" ? elementEntriesView() : undefined;
  const entries = available.filter(({ group }) => group === current?.group);
  return (
    <nav
      aria-label={text("settings/title", "Settings")}
      className="settings-entries"
      onKeyDown={arrowKeys("ArrowUp", "ArrowDown")}
    >
      {ElementEntries ? (
        <ElementEntries />
      ) : (
        entries.map(({ tab, label, icon }) => (
          <SettingsEntry
            key={tab}
            label={text(`settings.tab/${tab.slice(1)}`, label)}
            icon={icon}
            isCurrent={tab === current?.tab}
            onClick={openTab(tab)}
          />
        ))
      )}
      {useQuery(":current-account") && (
        <ListEntry
          label={text("settings/sign-out", "Sign out")}
          icon=":settings/sign-out"
          isQuiet
          className="is-last"
          onClick={event(":logout", { "prompt?": true })}
        />
      )}
    </nav>
  );
}

function SettingsModal() {
  const { text } = useApp();
  const context = useQuery(":settings-menu/context");
  const projectId = useQuery(":settings-menu/project-id");
  // The record tells the role, and with it whether there is a Project group.
  useAnswers(":projects", projectId ? [projectId] : []);
  // Safe: only `:settings-menu/open-tab` writes it.
  const requested = useQuery(":ui/setting-value", tabSetting) as Keyword | undefined;
  const isNarrow = Boolean(useQuery(":window/narrow?"));
  const isPanelAlone = Boolean(useQuery(":ui/toggled?", panelFlag)) && isNarrow;
  const showsPanel = isPanelAlone || !isNarrow;
  const list = { available: availableEntries(context), current: entryFor(context, requested) };
  const Panel = list.current && panelOf(list.current.tab);
  const title = list.current && text(`settings.tab/${list.current.tab.slice(1)}`, list.current.label);
  // Only what shows: much of what is set on other tabs can't be undone, and would let the step before it go.
  useWorkplace(showsPanel && (title ?? false));
  return (
    <div id="settings-modal" className={classes("settings-dialog", isNarrow && "is-narrow")}>
      <h2 id="settings-modal-title" className="off-screen">
        {text("settings/title", "Settings")}
      </h2>
      <header className="settings-top">
        {isPanelAlone ? (
          <IconButton
            icon=":phosphor/caret-left"
            size={18}
            caption={title}
            aria-label={text("back", "Back")}
            onClick={event(":ui/toggle-off", { flag: panelFlag })}
          />
        ) : (
          <GroupTabs {...list} />
        )}
        <IconButton icon=":ui/close" size={18} aria-label={text("close", "Close")} onClick={closeSettings} />
      </header>
      {!isPanelAlone && <Entries {...list} />}
      {showsPanel && (
        <section key={list.current?.tab} aria-label={title} className="settings-panel">
          {Panel && <Panel />}
        </section>
      )}
    </div>
  );
}

placeView("settings/modal", SettingsModal);
