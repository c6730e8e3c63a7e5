import { event } from "@client/core/loop/events";
import type { Text } from "@client/core/views/translation";
import { useApp, useQuery } from "@client/core/views/view";
import { HistoryButtons } from "@client/editing/toolbar/FormattingToolbar";
import { useSidebar } from "@client/shell/sidebar/Sidebar";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { Select } from "@client/ui/pickers/Select";
import { classes } from "@client/ui/styles/colors";
import type { ParagraphId } from "@model/document/rich-text";
import { tagName } from "@model/production/tags";
import type { KeyboardEvent } from "react";
import { inboxEntries, separator } from "../board/row-menus";
import { INSPECTOR_FLAG } from "../state";
import { boardName } from "../versions/VersionMenu";
import { useItem, useMayWrite, useScheduledScripts } from "../views/use-item";
import { type BoardViewKind, NAME_INPUT_ID, newViewTitle } from "../views/view-events";
import { kindOfMode } from "../views/view-state";
import { TargetNavigator } from "./assignments";
import { FilterBar, FilterMenu } from "./FilterBar";
import { NarrowPanels } from "./NarrowPanels";
import { ChoiceMenu, entryChoices, entryLabel } from "./parts";
import { ViewSettings } from "./ViewSettings";

const kindLabel = (text: Text, kind: BoardViewKind): string =>
  ({
    ":board": text("schedule/boards", "Board"),
    ":dood": "DOOD",
    ":calendar": text("schedule/calendar", "Calendar"),
  })[kind];

const Step = ({ children }: { readonly children: string }) => (
  <span className="schedule-step">
    <span className="truncate">{children}</span>
    <Icon icon=":caret/right" size={12} />
  </span>
);

const Title = ({ children }: { readonly children: string }) => (
  <h2 className="schedule-title truncate">{children}</h2>
);

function NameInput({ name }: { readonly name: string }) {
  const { dispatch, text } = useApp();
  const end = ({ key }: KeyboardEvent) => {
    if (key === "Enter") dispatch(event(":schedule.views/save-name"));
    if (key === "Escape") dispatch(event(":schedule.views/cancel-edit-name"));
  };
  const label = text("schedule/untitled-view", "Untitled View");
  return (
    <input
      id={NAME_INPUT_ID}
      className="field"
      autoComplete="off"
      placeholder={label}
      aria-label={label}
      defaultValue={name}
      onFocus={({ target }) => target.select()}
      onChange={({ target }) => dispatch(event(":schedule.views/update-edit-name", { name: target.value }))}
      onKeyDown={end}
    />
  );
}

function ViewMenu({ kind }: { readonly kind: BoardViewKind }) {
  const { text } = useApp();
  const { name } = useQuery(":schedule/view", kind);
  const saved = useQuery(":schedule/saved-views", kind);
  const mayWrite = useMayWrite();
  const showing = (id: ParagraphId | null) => event(":schedule.views/set-active", { mode: kind, id });
  if (!mayWrite && saved.length === 0) return <Title>{kindLabel(text, kind)}</Title>;
  return (
    <>
      {name !== undefined && <Step>{kindLabel(text, kind)}</Step>}
      <ChoiceMenu
        label={name ?? kindLabel(text, kind)}
        items={[
          saved.length > 0 && { label: text("default", "Default"), "on-click": showing(null) },
          ...saved.map((view) => ({ key: view.id, label: view.name, "on-click": showing(view.id) })),
          mayWrite && saved.length > 0 && separator,
          mayWrite && {
            label: newViewTitle(text, kind),
            "on-click": event(":schedule.views/prompt-create-board-view", { "view-kind": kind }),
          },
        ]}
      />
    </>
  );
}

function ResourceHeader() {
  const { text } = useApp();
  const tagId = useQuery(":schedule/active-view")["tag-id"];
  const tag = useQuery(":schedule/categories").find(({ id }) => id === tagId);
  const name = useQuery(":schedule/view", ":resource").name ?? (tag && tagName(text, tag));
  const title = text("schedule/resources", "Resources");
  return (
    <>
      {name !== undefined && <Step>{title}</Step>}
      <Title>{name ?? title}</Title>
      {useMayWrite() && (
        <IconButton
          icon=":phosphor/plus"
          size={16}
          small
          tooltip={
            tag
              ? text("schedule/create-in", "Create new %1 ...", [tagName(text, tag)])
              : text("schedule/create-resource", "Create new resource...")
          }
          onClick={event(":schedule/add-resource", { "tag-id": tag?.id })}
        />
      )}
      <TargetNavigator />
    </>
  );
}

function SheetHeader() {
  const { text } = useApp();
  const scriptId = useQuery(":schedule/active-view")["script-id"];
  const scripts = useScheduledScripts();
  const script = scripts.find(({ id }) => id === scriptId);
  const title = text("schedule/sheets", "Sheets");
  if (!script) return <Title>{title}</Title>;
  return (
    <>
      <Step>{title}</Step>
      <ChoiceMenu
        label={script.title}
        items={scripts.map(({ id, title: label }) => ({
          key: id,
          label,
          "on-click": event(":schedule/open-script-sheets", { "script-id": id }),
        }))}
      />
    </>
  );
}

function VersionRow({ scriptId, entryId }: { readonly scriptId: string; readonly entryId: ParagraphId }) {
  const entries = useQuery(":schedule/script-entries", scriptId);
  return (
    <div className="schedule-subbar">
      <ChoiceMenu
        label={entryLabel(entries.find(({ id }) => id === entryId))}
        items={entryChoices(entries, ({ id }) =>
          event(":schedule/open-script-sheets", { "script-id": scriptId, "entry-id": id }),
        )}
      />
    </div>
  );
}

function TitleArea() {
  const { text } = useApp();
  const mode = useQuery(":schedule/mode");
  if (mode === ":unscheduled") return <Title>{text("schedule/unscheduled", "Unscheduled")}</Title>;
  if (mode === ":resource") return <ResourceHeader />;
  return mode === ":sheet" ? <SheetHeader /> : <ViewMenu kind={mode} />;
}

function CategorySelect() {
  const { dispatch, text } = useApp();
  const categories = useQuery(":schedule/categories");
  const show = (value: unknown) =>
    dispatch(
      event(":schedule/set-dood-category", {
        "tag-id": categories.find(({ id }) => id === value)?.id ?? null,
      }),
    );
  const all = text("schedule/all", "All");
  return (
    <Select
      entries={categories.map((tag) => ({ label: tagName(text, tag), value: tag.id }))}
      activeValue={useQuery(":schedule/active-view")["tag-id"]}
      activeLabel={all}
      noneLabel={all}
      align=":right"
      aria-label={text("schedule/category", "Category")}
      onSelect={({ value }) => show(value)}
      onClear={() => show(null)}
    />
  );
}

type OfBoard = { readonly boardId: ParagraphId };

function ActionsMenu({ boardId }: OfBoard) {
  const app = useApp();
  const { text } = app;
  const mode = useQuery(":schedule/mode");
  const viewId = useQuery(":schedule/view", kindOfMode(mode)).id;
  const mayWrite = useMayWrite();
  const renameBoard = {
    label: text("schedule/rename-board", "Rename schedule version"),
    "on-click": event(":schedule/prompt-rename-board", { "board-id": boardId }),
  };
  if (mode === ":unscheduled")
    return (
      mayWrite && (
        <MenuButton
          aria-label={text("schedule/inbox-actions", "Inbox actions")}
          items={[renameBoard, separator, ...inboxEntries(app)]}
        />
      )
    );
  const changes = [
    mode !== ":dood" && mode !== ":resource" && renameBoard,
    viewId !== undefined && {
      label: text("schedule/rename-view", "Rename view"),
      "on-click": event(":schedule.views/?rename", { "view-id": viewId }),
    },
    mode === ":resource" && {
      label: text("schedule/mark-unknown-available", "Mark unknown as always available"),
      "on-click": event(":schedule.resource/mark-unknown-available"),
    },
  ].filter((item) => item && mayWrite);
  // A calendar has no paper of its own.
  const print = mode !== ":calendar" && {
    label: text("print", "Print"),
    icon: ":phosphor/printer" as const,
    "on-click": event(":schedule/print-view"),
  };
  if (changes.length === 0 && !print) return null;
  return (
    <MenuButton
      aria-label={text("schedule/view-actions", "View actions")}
      items={[...changes, changes.length > 0 && print && separator, print]}
    />
  );
}

function Controls({ boardId }: OfBoard) {
  const { text } = useApp();
  const mode = useQuery(":schedule/mode");
  const isOfResources = mode === ":dood" || mode === ":resource";
  const isNarrow = useQuery(":window/narrow?");
  return (
    <>
      {mode === ":dood" && <CategorySelect />}
      <IconButton
        icon=":phosphor/info"
        size={16}
        small
        tooltip={text("schedule/inspect-board", "Inspect this board")}
        onClick={[
          event(":schedule/select-row", { "row-id": boardId }),
          ...(isNarrow ? [event(":ui/toggle-on", { flag: INSPECTOR_FLAG })] : []),
        ]}
      />
      {!isOfResources && mode !== ":unscheduled" && <FilterMenu kind={mode} />}
      <MenuButton
        icon=":phosphor/sliders-horizontal"
        tooltip={text("schedule/display-settings", "Display Settings")}
        disabled={isOfResources}
        popoverFlag=":schedule/settings-open?"
        preventOverflow
        rawElement={<ViewSettings kind={kindOfMode(mode)} />}
      />
      <ActionsMenu boardId={boardId} />
    </>
  );
}

export function ScheduleToolbar({ boardId }: { readonly boardId: ParagraphId | undefined }) {
  const { text } = useApp();
  const { mode, "script-id": scriptId, "entry-id": entryId } = useQuery(":schedule/active-view");
  const naming = useQuery(":schedule/naming");
  const hasLeftPin = useSidebar("sidebar")?.isFloating;
  const hasRightPin = useSidebar("sidebar-right")?.isFloating;
  const isNarrow = useQuery(":window/narrow?");
  const isFingerFirst = useQuery(":system/finger-first?");
  const mayWrite = useMayWrite();
  const board = useItem(boardId, ":schedule/board");
  return (
    <div
      id="editor-bar"
      role="toolbar"
      aria-label={text("schedule/toolbar", "Schedule toolbar")}
      className="flex-n"
    >
      <div
        className={classes(
          "editor-bar schedule-bar",
          hasLeftPin && "has-left-pin",
          hasRightPin && "has-right-pin",
        )}
      >
        {isNarrow ? <NarrowPanels /> : board && <Step>{boardName(text, board)}</Step>}
        {naming ? <NameInput name={naming["edit-name"]} /> : <TitleArea />}
        <span className="ml-auto" />
        {(isNarrow || isFingerFirst) && mayWrite && !naming && <HistoryButtons />}
        {!naming && boardId && <Controls boardId={boardId} />}
      </div>
      {scriptId && entryId && <VersionRow scriptId={scriptId} entryId={entryId} />}
      {mode !== ":unscheduled" && <FilterBar kind={mode} />}
    </div>
  );
}
