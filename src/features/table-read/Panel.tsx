/*
 * Lays out the table read panel: what is being read with its playback buttons, the settings, and
 * tabs for characters and exports. An open picker replaces all of that with the voice list until
 * it is closed, except during a review, when the review dialog shows the voices. The views only
 * read state and dispatch events; playback itself is driven by the handlers of those events.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { BetaBadge } from "@client/ui/displays/small-views";
import { Icon, type IconProps } from "@client/ui/icons/Icon";
import { Switch } from "@client/ui/inputs/Switch";
import { SegmentedChoice, Select } from "@client/ui/pickers/Select";
import type { Keyword } from "@model/data";
import { capitalsOf } from "@model/document/letter-case";
import { capitalised } from "@model/document/text-patterns";
import { spokenText } from "@model/table-read/reading";
import { CharactersList, PickerBack, usePicker, VoiceList } from "./Cast";
import { ExportButton, ExportsList } from "./Exports";
import { useExports, useRead, useReadSettings } from "./queries";

function Transport() {
  const { text } = useApp();
  const status = useRead("play-status");
  // Loading counts as on, so the middle button shows a spinner but still stops the read when
  // pressed.
  const isOn = status === ":playing" || status === ":loading";
  // A plain function that returns an element, not a component, so it may be made anew on each
  // render without remounting the buttons.
  const skip = (icon: IconProps["icon"], tooltip: string, asked: AppEvent) => (
    <IconButton size={18} icon={icon} tooltip={tooltip} onClick={asked} />
  );
  // Both backward buttons send this flag; the scene button without it moves forward, while the
  // paragraph button sends "next?" for that.
  const back = { "previous?": true };
  return (
    <div className="table-read-transport">
      {skip(
        ":phosphor/caret-double-left",
        text("table-read/previous-scene", "Previous scene"),
        event(":table-read.play/next-scene", back),
      )}
      {skip(
        ":phosphor/skip-back",
        text("table-read/previous", "Previous paragraph"),
        event(":table-read.play/play", back),
      )}
      <IconButton
        circle
        color="on-primary"
        size={16}
        className={status === ":loading" ? "table-read-play is-loading" : "table-read-play"}
        icon={status === ":loading" ? ":ui/spinner" : isOn ? ":phosphor/pause" : ":phosphor/play"}
        tooltip={isOn ? text("table-read/pause", "Pause") : text("table-read/play", "Play")}
        onClick={isOn ? event(":table-read/stop") : event(":table-read/resume")}
      />
      {skip(
        ":phosphor/skip-forward",
        text("table-read/next", "Next paragraph"),
        event(":table-read.play/play", { "next?": true }),
      )}
      {skip(
        ":phosphor/caret-double-right",
        text("table-read/next-scene", "Next scene"),
        event(":table-read.play/next-scene"),
      )}
    </div>
  );
}

function NowPlaying() {
  const { text } = useApp();
  // Hooks must run on every render, so the queries below need some id even before a paragraph is
  // current.
  const id = useRead("current-id") ?? "";
  const isLoading = useRead("play-status") === ":loading";
  const reason = useRead("loading-reason");
  const paragraph = useQuery(":paragraph-raw", id);
  const page = useQuery(":analysis/page-label", id);
  // An empty list of speakers joins to empty text, which is why the heading falls back to the
  // narrator with || and not ??. Two speakers are shown with " & " between them.
  const speakers = useQuery(":table-read/speakers", id)?.map(capitalised).join(" & ");
  const language = useQuery(":document/language");
  // Scene headings are shown in capitals by the rules of the document's language; other paragraphs
  // show the text that is spoken. Before the paragraph is known this is undefined and prints as
  // nothing.
  const words =
    paragraph?.kind === ":scene" ? capitalsOf(paragraph, language) : paragraph && spokenText(paragraph);
  return (
    <section className="table-read-card">
      <b className="truncate">
        {isLoading
          ? text("table-read/preparing", "Preparing Table Read")
          : speakers || text("table-read/narrator", "Narrator")}
      </b>
      <small className="truncate">
        {isLoading ? reason : `${page === undefined ? "" : `P.${page} - `}${words ?? ""}`}
      </small>
      <Transport />
    </section>
  );
}

const speeds = [1, 1.1, 1.25, 1.5, 1.75, 2].map((value) => ({
  value,
  label: value === 2 ? "2.0x" : `${value}x`,
}));
/**
 * The flag says hidden, so the settings are open until someone folds them.
 */
const hideSettings = ":table-reads/hide-settings?";

/**
 * Edits the settings in place under the path from useReadSettings. Keys are written as keywords
 * with a colon but read without it, so ":playback-speed" comes back as "playback-speed". Unset
 * values show as speed 1, all elements and autoplay on.
 */
function Settings() {
  const { dispatch, text } = useApp();
  const { path, settings } = useReadSettings();
  const isHidden = useQuery(":ui/toggled?", hideSettings);
  const set = (key: Keyword, v: unknown) => dispatch(event(":settings/set", { p: [...path, key], v }));
  const speed = settings["playback-speed"] ?? 1;
  const labels = {
    autoplay: text("table-read/autoplay-next-line", "Autoplay Next Scene"),
    speed: text("table-read/playback-speed", "Playback speed:"),
    elements: text("table-read/vocalized-elements", "Vocalized elements"),
  };
  const elements = [
    { value: ":all", label: text("table/read-all-elements", "All elements") },
    { value: ":scene", label: text("table/read-scenes-action-dialogue", "Scenes, Action and Dialogue") },
    { value: ":dialogues", label: text("dialogue", "Dialogue") },
  ];
  // Autoplay is stored as its opposite, "no-autoplay-next?", so a missing value means on. The
  // switch therefore negates what it reads, while the toggle event flips the stored flag itself.
  return (
    <section className="table-read-settings">
      <button
        type="button"
        aria-expanded={!isHidden}
        onClick={() => dispatch(event(":ui/toggle", { flag: hideSettings }))}
      >
        {text("settings", "Settings")}
        <Icon size={14} icon={isHidden ? ":phosphor/caret-right" : ":phosphor/caret-down"} />
      </button>
      {!isHidden && (
        <>
          <div>
            <label htmlFor="table-read-autoplay">{labels.autoplay}</label>
            <Switch
              id="table-read-autoplay"
              on={!settings["no-autoplay-next?"]}
              onClick={() => dispatch(event(":settings/toggle", { path: [...path, ":no-autoplay-next?"] }))}
            />
          </div>
          <div>
            <span>{labels.speed}</span>
            <Select
              compact
              align=":right"
              aria-label={labels.speed}
              entries={speeds}
              activeValue={speed}
              activeLabel={`${speed}x`}
              onSelect={({ value }) => set(":playback-speed", value)}
            />
          </div>
          <div>
            <span>{labels.elements}</span>
            <Select
              compact
              align=":right"
              aria-label={labels.elements}
              entries={elements}
              activeValue={settings.vocalized ?? ":all"}
              onSelect={({ value }) => set(":vocalized", value)}
            />
          </div>
        </>
      )}
    </section>
  );
}

function Lists() {
  const { text } = useApp();
  const tab = useQuery(":ui/setting-value", ":table-read/tab");
  const count = useExports().exports.length;
  const entries = [
    { value: ":characters", label: text("board/characters", "Characters") },
    { value: ":exports", label: `${text("exports", "Exports")} ${count || ""}`.trim() },
  ];
  return (
    <>
      <SegmentedChoice small flag=":table-read/tab" default=":characters" entries={entries} />
      {tab === ":exports" ? <ExportsList /> : <CharactersList />}
    </>
  );
}

export function TableReadPanel() {
  const { text } = useApp();
  const picker = usePicker();
  const isReviewing = useRead("review-voices?");
  // This check has to stay below the hooks, since the number of hooks called may not change when a
  // picker opens.
  if (picker && !isReviewing) {
    return (
      <div className="table-read-panel">
        <header>
          <PickerBack />
          <span className="truncate mr-auto">
            {text("table-read/voice-for", "Voice for ")}
            <b>{picker["char-name"]}</b>
          </span>
        </header>
        <VoiceList picker={picker} />
      </div>
    );
  }
  return (
    <div className="table-read-panel">
      <header>
        <BetaBadge />
        <ExportButton />
      </header>
      <NowPlaying />
      <Settings />
      <Lists />
    </div>
  );
}
