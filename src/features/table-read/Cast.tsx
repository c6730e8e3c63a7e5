/*
 * Draws the two views in which voices are given to speakers: the cast list and the voice list. A
 * click on a cast row dispatches a pick event, and the picker, read back from a UI setting, tells
 * the panel and the review dialog to show the voices instead. Search text and label filters take
 * the same route: they are dispatched as events and read back through useRead, so the components
 * here keep no state of their own. Voice lookups depend on the provider from the read settings,
 * because a speaker's voice is stored under a key made from it.
 */
import { event } from "@client/core/loop/events";
import { useMayChangeScript } from "@client/core/views/use-may";
import { useApp, useQuery } from "@client/core/views/view";
import { useOpenScript } from "@client/shell/use-open-script";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { FilterField } from "@client/ui/inputs/FilterField";
import { fuzzySearch } from "@client/ui/lists/fuzzy";
import { Select } from "@client/ui/pickers/Select";
import { classes } from "@client/ui/styles/colors";
import { CharacterFace } from "@features/outline/cards/card-parts";
import { capitalised } from "@model/document/text-patterns";
import { voicesOfCard } from "@model/table-read/reading";
import { type LabelKey, narratorKey, type Voice, voiceKey } from "@model/table-read/voices";
import type { VoicePicker } from "./events";
import { type CastMember, useRead, useReadSettings } from "./queries";
import { narratorOf } from "./state";
import { pickerSetting } from "./voice-events";

// Safe: only the picker's events write it.
export const usePicker = () => useQuery(":ui/setting-value", pickerSetting) as VoicePicker | null | undefined;

/**
 * Turns hyphens and underscores into spaces, so "middle-aged" and "middle_aged" both read "middle
 * aged"; a missing label becomes empty text. LabelFilter offers its options in this form and
 * VoiceList compares in it, so both have to go through this function.
 */
const labelText = (label: string | undefined): string => (label ?? "").replace(/[-_]/g, " ");
const labelsOf = (voice: Voice): string[] => Object.values(voice.labels).map(labelText);

/**
 * Up to four labels are listed in full. From five on, the first three are followed by a count of
 * the rest, so five labels end in "+ 2".
 */
function shortLabels(voice: Voice): string {
  const labels = labelsOf(voice);
  return labels.length > 4 ? `${labels.slice(0, 3).join(", ")} + ${labels.length - 3}` : labels.join(", ");
}

type RowProps = CastMember & {
  readonly voiceId: string | null | undefined;
  readonly isNarrator?: boolean;
  readonly isMarked?: boolean;
};

function CharacterRow({ name, card, voiceId, isNarrator = false, isMarked }: RowProps) {
  const { dispatch, text } = useApp();
  const usual = useRead("default-voice");
  const own = useRead("base-voice-list")?.find((each) => each["voice-id"] === voiceId);
  // A voice found in the list wins. An id that is not in the list, and a narrator without an id,
  // fall back to the default voice, shown with "(Default)"; a character without an id gets no
  // voice and reads "Unassigned".
  const voice = own ?? (voiceId || isNarrator ? usual : undefined);
  const shownName = name.trim() || text("untitled", "Untitled");
  // Both rights are asked for in every row, since hooks may not depend on isNarrator; the button
  // then uses the one that fits the row.
  const mayWrite = useQuery(":write-access?");
  // The narrator's voice is a setting of the script.
  const mayChangeScript = useMayChangeScript();
  // With neither a card nor the narrator flag, the name is all that identifies the speaker, so
  // "missing?" marks that case for the handler.
  const pick = {
    "char-id": card?.id,
    "narrator?": isNarrator,
    "missing?": !card && !isNarrator,
    name: shownName,
  };
  return (
    <button
      type="button"
      className={classes("table-read-row", isMarked && "is-marked")}
      disabled={!(isNarrator ? mayChangeScript : mayWrite)}
      onClick={() => dispatch(event(":table-read/pick-voice", pick))}
    >
      <span className="table-read-face" aria-hidden>
        <CharacterFace character={card ?? { id: "", kind: ":outline/character", title: { t: shownName } }} />
      </span>
      <span className="table-read-words">
        <b className="truncate">{shownName}</b>
        <small className="truncate">
          {text("table-read/voice-style", "Voice Style: ")}
          {voice ? (
            `"${voice.name}${own ? "" : " (Default)"}"`
          ) : (
            <i>{text("table-read/unassigned", "Unassigned")}</i>
          )}
        </small>
        {voice && <small className="truncate strong-muted">{shortLabels(voice)}</small>}
      </span>
      <Icon icon=":phosphor/caret-right" size={16} color="muted" />
    </button>
  );
}

/**
 * The narrator comes first, then the cast. A speaker without a card is keyed by name, as there is
 * no id to use.
 */
export function CharactersList({ isReview = false }: { readonly isReview?: boolean }) {
  const { text } = useApp();
  const { provider } = useReadSettings();
  // Used only to mark rows during a review; a speaker without a card is not marked, because the
  // ids are compared with card ids.
  const assigned = useRead("auto-assigned-ids");
  const narratorVoice = narratorOf(useOpenScript())?.[narratorKey(provider)];
  return (
    <div className="table-read-list">
      <CharacterRow isNarrator name={text("table-read/narrator", "Narrator")} voiceId={narratorVoice} />
      {useQuery(":table-read/cast")?.map(({ name, card }) => (
        <CharacterRow
          key={card?.id ?? name}
          name={name}
          card={card}
          voiceId={voicesOfCard(card)?.[voiceKey(provider)]}
          isMarked={isReview && card && assigned?.includes(card.id)}
        />
      ))}
    </div>
  );
}

function VoiceRow({ voice, isChosen }: { readonly voice: Voice; readonly isChosen: boolean }) {
  const { text } = useApp();
  // The event names the voice but not the speaker, so these rows belong only where a picker is
  // open.
  const choose = event(":table-read/set-voice", { "voice-id": voice["voice-id"] });
  return (
    <div className="table-read-row">
      <IconButton
        small
        size={16}
        icon=":phosphor/play"
        tooltip={text("table-read/preview", "Hear %1", [voice.name])}
        onClick={event(":table-read/preview-voice", { "preview-url": voice["preview-url"] })}
      />
      <span className="table-read-words">
        <b className="truncate">{voice.name}</b>
        <small>{voice.description ?? labelsOf(voice).join(", ")}</small>
      </span>
      {isChosen ? (
        <SecondaryButton small pill active icon=":phosphor/check" aria-pressed>
          {text("table-read/voice-selected", "Selected")}
        </SecondaryButton>
      ) : (
        <IconButton
          small
          size={16}
          icon=":phosphor/check"
          tooltip={text("table-read/choose", "Choose %1", [voice.name])}
          onClick={choose}
        />
      )}
    </div>
  );
}

/**
 * The keys serve both as the filter menus drawn and as the labels tested in VoiceList, so an entry
 * added here takes effect in both.
 */
const filters: readonly (readonly [key: LabelKey, name: string])[] = [
  ["gender", "Gender"],
  ["accent", "Accent"],
  ["age", "Age"],
  ["use_case", "Tone"],
];

/**
 * Offers the distinct values that the listed voices have for one label, and draws nothing when
 * there are none. The options come from the whole list, not the filtered one, so choosing a value
 * does not shrink the menus. "Clear" appears only while a value is chosen, and its empty value is
 * dispatched as null.
 */
function LabelFilter({
  labelKey: key,
  name: english,
}: {
  readonly labelKey: LabelKey;
  readonly name: string;
}) {
  const { dispatch, text } = useApp();
  const name = text(`table-read.filter/${key}`, english);
  const chosen = useRead("label-filters")?.[key];
  // Returning an empty array lets flatMap drop voices without this label, and the Set removes
  // duplicates.
  const options = new Set(useRead("base-voice-list")?.flatMap(({ labels }) => labelText(labels[key]) || []));
  if (options.size === 0) return null;
  const entries = Array.from(options, (value) => ({ value, label: capitalised(value) }));
  return (
    <Select
      compact
      aria-label={name}
      color={chosen ? "primary" : undefined}
      entries={chosen ? [...entries, { value: "", label: text("clear", "Clear") }] : entries}
      activeValue={chosen}
      activeLabel={chosen ? capitalised(chosen) : name}
      onSelect={({ value }) =>
        dispatch(event(":table-read/filter-label", { key, value: String(value) || null }))
      }
    />
  );
}

export function VoiceList({ picker }: { readonly picker: VoicePicker }) {
  const { dispatch, text } = useApp();
  const query = useRead("voice-search") ?? "";
  const chosen = useRead("label-filters");
  // A voice has to match every filter that is set; an unset one lets all voices through. With only
  // gender chosen, accent, age and tone are not tested.
  const fitting = (useRead("base-voice-list") ?? []).filter(({ labels }) =>
    filters.every(([key]) => !chosen?.[key] || chosen[key] === labelText(labels[key])),
  );
  const textsOf = (voice: Voice) => [voice.name, voice.description, labelsOf(voice).join(", ")];
  // A blank query skips the search and keeps the list's own order.
  const found = query.trim() ? fuzzySearch(query, fitting, textsOf).map(({ item }) => item) : fitting;
  const isChosen = (voice: Voice) => voice["voice-id"] === picker["voice-id"];
  const placeholder = text("table-read/search-voices", "Search voices...");
  return (
    <>
      <FilterField
        autoFocus
        activeId={undefined}
        placeholder={placeholder}
        onText={(typed) => dispatch(event(":table-read/search", { query: typed }))}
      />
      <div className="table-read-filters">
        {filters.map(([key, name]) => (
          <LabelFilter key={key} labelKey={key} name={name} />
        ))}
      </div>
      <div className="table-read-list">
        {[...found.filter(isChosen), ...found.filter((voice) => !isChosen(voice))].map((voice) => (
          <VoiceRow key={voice["voice-id"]} voice={voice} isChosen={isChosen(voice)} />
        ))}
        {found.length === 0 && (
          <p className="tc muted pv3">{text("table-read/no-voices", "No voices found.")}</p>
        )}
      </div>
    </>
  );
}

/**
 * Leaves the voice list through the same event that opens it, told apart by the "close?" flag.
 */
export function PickerBack() {
  const { text } = useApp();
  const close = event(":table-read/pick-voice", { "close?": true });
  return (
    <IconButton small size={16} icon=":phosphor/arrow-left" tooltip={text("back", "Back")} onClick={close} />
  );
}
