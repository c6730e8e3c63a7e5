import { event, handle } from "@client/core/loop/events";
import { editedScriptId } from "@client/core/records/script-records";
import { uiSetting } from "@client/core/state/accessors";
import { uploadUrl } from "@client/ui/asset-url";
import { seasonCharacter } from "@features/outline/season/season-state";
import { dict, type Path } from "@model/data";
import { paragraphById } from "@model/document/paragraph";
import { flagged } from "@model/operations/making/flagged";
import { setFieldOps } from "@model/outline/cards";
import { voicesOfCard } from "@model/table-read/reading";
import { narratorKey, voiceKey } from "@model/table-read/voices";
import type { VoicePicker } from "./events";
import { changes, readingOf, tableRead } from "./state";

export const pickerSetting = ":table-read/voice-picker";

const showPicker = (value: VoicePicker | null) => event(":ui/set-value", { setting: pickerSetting, value });

handle(":table-read/voices-listed", (_, { "result-v2": voices = [], "default-voice": first }) => ({
  "apply-ops": changes({ "base-voice-list": voices, ...(first && { "default-voice": first }) }),
}));

handle(":table-read/voices-failed", ({ text }) => {
  const message = text("table-read/voices-failed", "The voices could not be loaded.");
  return { dispatch: [event(":notifications/show", { kind: ":warn", message, "disappear-after": 5000 })] };
});

handle(":table-read/pick-voice", ({ state, newId }, asked) => {
  const { "missing?": isMissing, "narrator?": isNarrator, name = "" } = asked;
  const id = isMissing ? (seasonCharacter(state, name)?.id ?? newId()) : asked["char-id"];
  if (!id && !isNarrator) return { "dispatch-after": [showPicker(null)] };
  const { provider, narrator } = readingOf(state);
  const card = paragraphById(state, id);
  const own = isNarrator ? narrator?.[narratorKey(provider)] : voicesOfCard(card)?.[voiceKey(provider)];
  const voiceId = own ?? (isNarrator ? tableRead(state)["default-voice"]?.["voice-id"] : undefined);
  const gender = card?.gender === ":male" || card?.gender === ":female" ? card.gender.slice(1) : null;
  const isKnown = tableRead(state)["base-voice-list"]?.some(({ labels }) => labels.gender === gender);
  return {
    "dispatch-first":
      id && isMissing ? [event(":outline/add-character", { id, title: name, "quiet?": true })] : [],
    "apply-ops": changes({ "voice-search": "", "label-filters": { gender: isKnown ? gender : null } }),
    "dispatch-after": [showPicker({ "char-id": id ?? null, "voice-id": voiceId, "char-name": name })],
  };
});

handle(":table-read/set-voice", ({ state }, { "voice-id": voiceId }) => {
  // Safe: only `showPicker` writes it.
  const picker = uiSetting(state, pickerSetting) as VoicePicker | null | undefined;
  const scriptId = editedScriptId(state);
  if (!picker || !scriptId) return undefined;
  const { provider } = readingOf(state);
  const shown = showPicker({ ...picker, "voice-id": voiceId });
  if (!picker["char-id"]) {
    const overrides = dict<Path, unknown>([[[":tts", `:${narratorKey(provider)}`], voiceId]]);
    return { dispatch: [event(":scripts/update-info", { "script-id": scriptId, overrides }), shown] };
  }
  const ops = setFieldOps(
    paragraphById(state, picker["char-id"]),
    [":tts", `:${voiceKey(provider)}`],
    voiceId,
  );
  return {
    "document-ops": flagged(ops, "table-read-op?"),
    dispatch: [shown],
  };
});

handle(":table-read/search", (_, { query }) => ({ "apply-ops": changes({ "voice-search": query }) }));

handle(":table-read/filter-label", ({ state }, { key, value }) => ({
  "apply-ops": changes({ "label-filters": { ...tableRead(state)["label-filters"], [key]: value } }),
}));

handle(":table-read/preview-voice", (_, { "preview-url": path }) => ({
  "dispatch-first": [event(":table-read/stop")],
  "audio-player": [[":play", { url: uploadUrl(path) }]],
}));

handle(":table-read/review-voices", ({ state, text }, review) => {
  if (!state.edit?.["table-read"]) return; // its draft was left, or closed to the writer
  const hasFailed = Boolean(review["assignment-failed?"]);
  const notice = event(":notifications/show", {
    kind: ":warn",
    title: text("table-read/some-unassigned", "Some voices couldn’t be assigned"),
    message: text(
      "table-read/assign-first",
      "Choose voices for the unassigned characters before starting the table read.",
    ),
  });
  return {
    "apply-ops": changes({
      "review-voices?": true,
      "auto-assigned-ids": review["auto-assigned-ids"] ?? [],
      "on-review-done": review["on-review-done"],
      "voice-assignment-failed?": hasFailed,
      ...(hasFailed && { "play-status": ":stopped", "loading-reason": null }),
    }),
    dispatch: hasFailed ? [notice] : [],
  };
});

handle(":table-read/review-voices-done", ({ state }) => {
  const start = tableRead(state)["on-review-done"];
  return {
    "apply-ops": changes({ "review-voices?": false }),
    "dispatch-after": [showPicker(null), ...(start ? [start] : [])],
  };
});

handle(":table-read/close-review", ({ state }) => ({
  "apply-ops": changes({ "review-voices?": false }),
  "dispatch-after": [
    showPicker(null),
    ...(tableRead(state)["preparing-id"] ? [event(":table-read/stop")] : []),
  ],
}));
