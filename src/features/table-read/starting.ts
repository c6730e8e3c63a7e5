// From the wish to hear something to the start of a read: the mode, then the voices.

import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { onTopic } from "@client/core/routes/topics";
import { isDocumentFlavour, isNarrowWindow, sceneIds } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import type { Text } from "@client/core/views/translation";
import { focusedId } from "@client/editing/focus/focus-ops";
import { askService } from "@client/sync/ask-service";
import { uploadUrl } from "@client/ui/asset-url";
import { dict, indexOfId, setOf } from "@model/data";
import { orderIds, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { scriptLanguage } from "@model/document/script-language";
import type { PathOperation } from "@model/operations/types";
import { serviceFacts } from "@model/product/service-facts";
import { playlist, readableParagraphs, sceneOf, voiceCheck } from "@model/table-read/reading";
import type { Start } from "./events";
import { changes, isListener, readingOf, readPath, readSettings, tableRead } from "./state";

export const toast = (message: string, emoji?: string): AppEvent =>
  event(":notifications/flash", { "notification-id": "table-read", message, ...(emoji && { emoji }) });

export const loading = (reason: string) => changes({ "play-status": ":loading", "loading-reason": reason });

export const forgetRead: PathOperation = { p: readPath, set: null };

const showModal = (isOpen: boolean) =>
  event(":forms/set", { form: ":table-read/settings", value: { "open?": isOpen } });

function open(state: State): Effects {
  const read = tableRead(state);
  const shown = paragraphById(state, read["current-id"])?.id ?? sceneIds(state)[0] ?? orderIds(state)[0];
  const panel = isNarrowWindow(state)
    ? showModal(true)
    : event(":sidebar-right/open", { mode: ":table-read" });
  return {
    "apply-ops": changes({ "on?": true, "play-status": read["play-status"] ?? ":stopped" }),
    "dispatch-after": [
      ...(isDocumentFlavour(state) ? [] : [panel]),
      event(":table-read/set-current", { "paragraph-id": shown }),
    ],
    mutate: listVoices(state),
  };
}

const listVoices = (state: State): Effects["mutate"] =>
  !tableRead(state)["base-voice-list"] && [
    {
      action: action(":table-read/list-voices"),
      then: event(":table-read/voices-listed", {}),
      "on-error": event(":table-read/voices-failed", {}),
    },
  ];

/** "Play" goes on there when the read is opened again. */
function close(state: State, keepsSidebar: boolean | undefined): Effects {
  const { "current-id": currentId = null, "ended-at": end = null } = tableRead(state);
  const leavesMode = !keepsSidebar && state.edit?.["sidebar-right"]?.mode === ":table-read";
  return {
    "audio-player": [[":pause"]],
    "apply-ops": [
      forgetRead,
      ...changes({ "current-id": currentId, "ended-at": end }),
      ...(leavesMode ? [setAt([":edit", ":sidebar-right", ":mode"], null)] : []),
    ],
    "dispatch-after": [
      showModal(false),
      event(":table-read/pick-voice", { "close?": true }),
      ...(leavesMode ? [event(":layout/recalculate-format")] : []),
    ],
  };
}

handle(":table-read/toggle", ({ state }, asked) => {
  const opens = asked?.["open?"] || (!asked?.["close?"] && !tableRead(state)["on?"]);
  return opens ? open(state) : close(state, asked?.["keep-sidebar?"]);
});

onTopic(":drafts", {
  exit(state) {
    if (!state.edit?.["table-read"]) return undefined;
    const { "apply-ops": closed, ...rest } = close(state, false);
    return { ...rest, "reset-ops": [...(closed || []), forgetRead] };
  },
});

handle(":table-read/set-current", (_, { "paragraph-id": id }) => ({
  "apply-ops": changes({ "current-id": id ?? null, "current-marks": dict(id ? [[id, true]] : []) }),
}));

export const orderOf = (state: State, start: ParagraphId, isOnce: boolean | undefined) => {
  const { vocalized, "no-autoplay-next?": staysInScene } = readSettings(state);
  return playlist(state, { start, isOnce, vocalized, staysInScene });
};

/** The scene and, when the read goes on, the two after it: their voices are assigned while it loads. */
function castScope(state: State, id: ParagraphId, goesOn: boolean): readonly ParagraphId[] {
  const sceneId = sceneOf(state, id);
  if (!sceneId) return orderIds(state);
  const order = orderIds(state);
  const scenes = sceneIds(state);
  const next = scenes[scenes.indexOf(sceneId) + (goesOn ? 3 : 1)];
  return order.slice(indexOfId(order, sceneId), next && indexOfId(order, next));
}

handle(":table-read/play-from", ({ state, newId, text }, asked) => {
  const id = paragraphById(state, asked?.["paragraph-id"] ?? focusedId(state))?.id;
  if (!id || state.topic?.[0] !== ":drafts") return undefined;
  const isOnce = Boolean(asked?.["once?"]) || isDocumentFlavour(state);
  const start = { "read-id": newId(), "start-from": id, "once?": isOnce };
  const scope = castScope(state, id, !isOnce && !readSettings(state)["no-autoplay-next?"]);
  return {
    "dispatch-first": [
      event(":table-read/set-current", { "paragraph-id": id }),
      ...(isOnce || tableRead(state)["on?"] ? [] : [event(":table-read/toggle", { "open?": true })]),
    ],
    "audio-player": [[":pause"]],
    "apply-ops": [
      ...loading(text("table-read/initiating", "Initiating...")),
      ...changes({ "preparing-id": start["read-id"], "once?": isOnce, "ended-at": null }),
    ],
    "dispatch-after": [event(":table-read/prepare-audios", { "paragraph-ids": scope, start })],
  };
});

handle(":table-read/prepare-audios", ({ state, text }, preparation) => {
  const { start } = preparation;
  const { missing, voiceless } = voiceCheck(readingOf(state), preparation["paragraph-ids"]);
  if (isDocumentFlavour(state) || isListener(state) || missing.length + voiceless.length === 0)
    return start && { "dispatch-after": [event(":table-read/start", start)] };
  const isHeard = start && !start.mode;
  return {
    "dispatch-first": [event(":outline/add-characters", { names: missing, "undo?": true })],
    "apply-ops": isHeard ? loading(text("table-read/assigning", "Assigning voices...")) : [],
    "dispatch-after": [
      event(":table-read/assign-voices", preparation),
      ...(start && !tableRead(state)["on?"]
        ? [toast(text("table-read/assigning", "Assigning voices..."))]
        : []),
    ],
  };
});

handle(":table-read/assign-voices", (context, { "paragraph-ids": scope, start }) => {
  const reading = readingOf(context.state);
  const ids = voiceCheck(reading, scope).voiceless.map(({ id }) => id);
  const request = { characters: ids.map((id) => ({ id })), provider: reading.provider };
  if (!start) return { "dispatch-after": [askService(context, ":table-read/assign-voices", request)] };
  const begin = event(":table-read/start", start);
  if (ids.length === 0) {
    const warning = event(":track-warning", { "error-msg": "table-read--assign-empty-characters" });
    return { "dispatch-after": [warning, begin] };
  }
  const review = { "on-review-done": begin };
  const answers = {
    then: start.mode ? event(":table-read/review-voices", { ...review, "auto-assigned-ids": ids }) : begin,
    "on-error": event(":table-read/review-voices", { ...review, "assignment-failed?": true }),
  };
  const stop = event(":table-read/stop");
  return {
    "dispatch-after": [askService(context, ":table-read/assign-voices", { ...request, ...answers }, stop)],
    // The review lists voices by name.
    mutate: listVoices(context.state),
  };
});

const nothingToRead = (text: Text) =>
  event(":notifications/show", {
    kind: ":warn",
    message: text("table-read/nothing-to-read", "No readable paragraphs found. Check your settings"),
    "disappear-after": 3000,
  });

function startExport(context: HandlerContext): Effects {
  const { state, text } = context;
  const request = { "paragraph-ids": readableParagraphs(state), provider: readingOf(state).provider };
  if (request["paragraph-ids"].length === 0) return { dispatch: [nothingToRead(text)] };
  const message = serviceFacts(state["extra-data"])["local-mail?"]
    ? text(
        "table-read/export-here",
        "Generating read through. You will find it under “Exports” when it's finished.",
      )
    : text(
        "table-read/export-mailed",
        "Generating read through. You will receive it via email when it's finished.",
      );
  return {
    "dispatch-first": [event(":table-read/tell-language")],
    "apply-ops": changes({ "waiting-export?": true }),
    "dispatch-after": [
      event(":notifications/show", { message, "disappear-after": 5000 }),
      askService(context, ":table-read/read-through", request, event(":table-read/exports-changed", {})),
    ],
    dispatch: [event(":track-metrics", { event: "table-read--read-through-started" })],
  };
}

function startRead({ state, text }: HandlerContext, start: Start): Effects | undefined {
  const { "read-id": id, "start-from": from, "once?": isOnce } = start;
  if (!id || !from || id !== tableRead(state)["preparing-id"]) return undefined;
  const order = orderOf(state, from, isOnce);
  if (order.length === 0) return { "dispatch-after": [event(":table-read/stop"), nothingToRead(text)] };
  const none = setOf<ParagraphId>();
  return {
    "dispatch-first": [event(":table-read/tell-language")],
    "apply-ops": [
      ...loading(text("table-read/loading-audios", "Loading audio...")),
      ...changes({
        "preparing-id": null,
        "read-id": id,
        "wait-id": null,
        order,
        cursor: 0,
        "stopped?": false,
      }),
      ...changes({ buffer: dict(), items: dict(), "url-items": dict() }),
      ...changes({ loaded: none, retried: none, errored: none, rejected: none }),
    ],
    "dispatch-after": [event(":table-read.play/play")],
    dispatch: [event(":track-metrics", { event: isOnce ? "read-aloud--started" : "table-read--started" })],
  };
}

handle(":table-read/start", (context, start) =>
  start.mode ? startExport(context) : startRead(context, start),
);

/** English voices read other languages, too, but nobody would understand them. */
handle(":table-read/tell-language", ({ state, text }) => {
  const isEnglish = !serviceFacts(state["extra-data"])["english-voices?"] || scriptLanguage(state) === "en";
  if (isEnglish || tableRead(state)["told-language?"]) return undefined;
  const message = text(
    "table-read/english-voices",
    "The voices know English only, and read every word as if it were English.",
  );
  return {
    "apply-ops": changes({ "told-language?": true }),
    dispatch: [event(":notifications/show", { kind: ":warn", message, "disappear-after": 8000 })],
  };
});

handle(":table-read/export", ({ state }) => ({
  "dispatch-after": [
    event(":table-read/prepare-audios", {
      "paragraph-ids": orderIds(state),
      start: { mode: ":read-through" },
    }),
  ],
}));

handle(":table-read/exports-changed", (_, { updates, error }) => ({
  "apply-ops": changes({ "waiting-export?": false }),
  "dispatch-after": [
    ...(updates ? [event(":remote/loaded", { "pushed-updates": updates })] : []),
    ...(error ? [event(":notifications/show", { kind: ":warn", message: error })] : []),
  ],
}));

handle(":table-read/play-export", (_, { token }) => ({
  "dispatch-first": [event(":table-read/stop")],
  "audio-player": [[":play", { url: uploadUrl(`/table_reads/${token}`) }]],
}));

handle(":table-read/toggle-export-modal", ({ state }) => ({
  "apply-ops": changes({ "export-modal-open?": !tableRead(state)["export-modal-open?"] }),
}));

handle(":table-read/close-exports", () => ({
  "apply-ops": changes({ "export-modal-open?": false }),
  "dispatch-after": [event(":table-read/stop")],
}));
