import { event } from "@client/core/loop/events";
import { isGuest } from "@client/core/state/account";
import { useMay } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { FormatButtons } from "@client/editing/toolbar/FormatButtons";
import { HistoryButtons } from "@client/editing/toolbar/FormattingToolbar";
import { ClipboardButtons } from "@client/editing/toolbar/selection-tools";
import { Bar, Groups, Separator, Tool } from "@client/editing/toolbar/Tool";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { getIn } from "@model/data";
import { headingKindOrder } from "@model/document/element-kinds";
import type { BoardSettings } from "../queries";
import { BOARD_FILTER_ID } from "../search/search-events";

const toggle = (key: keyof BoardSettings) => event(":settings/toggle", { path: [":board", `:${key}`] });
const upwards = { size: 20, small: false, anchorCorner: "top right", menuCorner: "bottom right" } as const;

function SubBeatsMenu() {
  const { text } = useApp();
  const levels = headingKindOrder.map((kind, index) => ({
    label: `H${index + 1}`,
    "on-click": event(":outline.beats/toggle-hide-all-sub-kinds", { kind }),
  }));
  return (
    <MenuButton
      {...upwards}
      icon=":phosphor/eye"
      tooltip={{ label: text("board/hide-sub-beats", "Hide sub beats"), placement: ":top" }}
      items={[
        {
          label: text("board/show-all-sub-beats", "Show all sub beats"),
          "on-click": event(":outline.beats/unhide-all-beats"),
        },
        { label: text("board/hide-all-sub-beats", "Hide all sub beats..."), popover: { items: levels } },
      ]}
    />
  );
}

function MoreMenu() {
  const { text } = useApp();
  const isSeason = useQuery(":drafts/bible?");
  const isCreating = Boolean(
    getIn(useQuery(":mutation-status", ":scripts.new/create-episodes"), [":pending?"]),
  );
  const hasOwnColumns = useQuery(":outline/beat-order").length > 0;
  const createEpisodes = {
    label: text("board/create-episodes", "Create episodes"),
    "disabled?": isCreating || !hasOwnColumns,
    "loading?": isCreating,
    "on-click": event(":scripts.new/episodes-prompt"),
  };
  const isMember = !isGuest(useQuery(":current-account"));
  const others = [
    isMember && {
      label: text("board/create-template", "Create template"),
      "on-click": event(":outline.templates/start"),
    },
    {
      label: text("board/add-missing", "Add missing scene beats"),
      "on-click": event(":outline.beats/add-missing-scene-beats"),
    },
  ];
  return (
    <MenuButton
      {...upwards}
      tooltip={{ label: text("board/more", "More..."), placement: ":top" }}
      items={isSeason ? [createEpisodes] : others}
    />
  );
}

/** What the cards show, and which of them stand out. */
function CardTools() {
  const { text } = useApp();
  const isDocument = useQuery(":plumetta?");
  const settings = useQuery(":board/settings") ?? {};
  const isBirdsEye = Boolean(useQuery(":board/birds-eye?"));
  const filterCount = useQuery(":cards/filter-ids").length;
  const isFiltering = Boolean(useQuery(":cards/autocompleter")?.["filter?"]);
  const setting = (key: keyof BoardSettings) => ({ active: Boolean(settings[key]), onClick: toggle(key) });
  return (
    <>
      {isDocument && <SubBeatsMenu />}
      <Tool
        icon=":phosphor/circle-dashed"
        label={text("board/show-statuses", "Show all statuses")}
        {...setting("show-statuses?")}
      />
      <Tool
        icon=":cards/comment"
        label={text("board/show-comments", "Show all comments")}
        {...setting("show-comments?")}
      />
      {!isDocument && (
        <Tool
          icon=":beats/world"
          label={text("board/show-elements", "Show elements")}
          {...setting("show-elements?")}
        />
      )}
      <Separator />
      <Tool
        icon=":phosphor/bird"
        label={text("board/birds-eye", "Bird's Eye view")}
        shortcut=":board/toggle-birds-eye"
        active={isBirdsEye}
        onClick={event(":board/toggle-birds-eye")}
      />
      <Tool
        id="tfm-open-all-beats"
        icon=":arrow/expand"
        label={text("board/open-all", "Open all beats with a synopsis")}
        onClick={event(":board/open-all-beats")}
      />
      <Tool
        icon=":arrow/collapse"
        label={text("board/close-all", "Close all beats")}
        onClick={event(":outline.board/close-all")}
      />
      <Tool
        icon=":ui/user"
        label={text("board/my-beats", "Highlight beats assigned to me")}
        shortcut=":board/toggle-my-beats"
        {...setting("my-beats?")}
      />
      {!isDocument && (
        <Tool
          icon={settings["key-beats?"] ? ":ui/star-fill" : ":ui/star"}
          label={text("board/key-beats", "Highlight key beats")}
          shortcut=":board/toggle-key-beats"
          {...setting("key-beats?")}
        />
      )}
      <Tool
        id={BOARD_FILTER_ID}
        icon=":beats/filter"
        label={text("filter-beats", "Filter beats")}
        caption={filterCount > 0 ? String(filterCount) : undefined}
        shortcut=":board/toggle-filter"
        active={filterCount > 0 || isFiltering}
        onClick={event(":cards/open-autocompleter", { "filter?": true })}
      />
    </>
  );
}

function ArcZoom() {
  const { text } = useApp();
  return (
    <>
      <Tool
        icon=":phosphor/magnifying-glass-minus"
        label={text("menu.view/zoom-out", "Zoom out")}
        shortcut={{ key: "-", "mod?": true }}
        onClick={event(":outline.arc/zoom-out")}
      />
      <Tool
        icon=":phosphor/magnifying-glass-plus"
        label={text("menu.view/zoom-in", "Zoom in")}
        shortcut={{ key: "=", "mod?": true }}
        onClick={event(":outline.arc/zoom-in")}
      />
    </>
  );
}

function BoardTools() {
  const { text } = useApp();
  const isSeason = useQuery(":drafts/bible?");
  const hasArc = !useQuery(":plumetta?") && !isSeason;
  const isEditable = useQuery(":outline/editable?");
  // In a season that is for its episodes, which are made in the project, as its schedule is.
  const hasMore = useMay(":projects/create-schedule") || !isSeason;
  const layout = useQuery(":board/layout");
  // The treatment and the arc show no cards.
  const hasCards = useQuery(":outline/columns").length > 0 && layout === ":columns";
  return (
    <Groups>
      {isEditable && (
        <Tool
          icon=":phosphor/columns-plus-right"
          label={text("board/new-column", "New column")}
          caption={isSeason ? text("board/add-episode", "Add episode") : text("board/add-act", "Add act")}
          fontSize="f7"
          shortcut=":board/add-act"
          onClick={event(":outline.beats/add-act")}
        />
      )}
      {hasCards && <CardTools />}
      {layout === ":arc" && <ArcZoom />}
      {(hasArc || (isEditable && hasMore)) && (
        <>
          {hasArc && (
            <Tool
              icon=":sidebar/track"
              label={text("board/arc-view", "Arc view")}
              active={layout === ":arc"}
              onClick={event(":outline/show-board", { layout: layout === ":arc" ? ":columns" : ":arc" })}
            />
          )}
          {isEditable && hasMore && <MoreMenu />}
        </>
      )}
    </Groups>
  );
}

function TextTools() {
  const { text } = useApp();
  return (
    <>
      <Tool
        icon=":arrow/left"
        label={text("board/back-to-menu", "Return to board menu")}
        onClick={event(":board/show-menu")}
      />
      <Separator />
      <HistoryButtons />
      <Separator />
      <FormatButtons withPalette noUpperCase={useQuery(":plumetta?")} />
      <Separator />
      <ClipboardButtons noStash />
    </>
  );
}

/** The board's tools, or those for text while the caret is in a beat. */
export function BoardToolbar() {
  const { text } = useApp();
  const isInBeat = useQuery(":paragraph/kind", useQuery(":selection/focus-id") ?? "") === ":outline/beat";
  if (useQuery(":search/open?")) return null;
  return (
    <div className="formatting-toolbar">
      <Bar role="toolbar" aria-label={text("format/toolbar", "Formatting toolbar")}>
        {isInBeat ? <TextTools /> : <BoardTools />}
      </Bar>
    </div>
  );
}
