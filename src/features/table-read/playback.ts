// A read is an order with a cursor. The clip at the cursor plays as soon as it is loaded; the next few are asked for.

import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { followState } from "@client/core/loop/state-followers";
import { editedScriptId } from "@client/core/records/script-records";
import { isChannelConnected, sceneIds } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { noteRemoteOps } from "@client/core/state/undo-steps";
import { askService } from "@client/sync/ask-service";
import { uploadUrl } from "@client/ui/asset-url";
import { dict, equal, indexOfId, type Keyword, lookup } from "@model/data";
import {
  mainOrder,
  orderIds,
  orderParagraphs,
  type Paragraph,
  paragraphById,
} from "@model/document/paragraph";
import type { Field, ParagraphId } from "@model/document/rich-text";
import type { DocumentOperation, PathOperation } from "@model/operations/types";
import {
  audioPath,
  audioRequest,
  existingAudioId,
  hasWordsToRead,
  REFUSED_CLIP_PATH,
  readableParagraphs,
  sceneOf,
} from "@model/table-read/reading";
import type { ReadyAudio } from "./events";
import { forgetRead, loading, orderOf, toast } from "./starting";
import { type AudioItem, changes, isListener, readingOf, readPath, readSettings, tableRead } from "./state";

const BUFFER_LENGTH = 5;
const PATIENCE_MS = 60_000;

const stop = event(":table-read/stop");
const play = event(":table-read.play/play");

const adding = (key: Keyword, add: ParagraphId): PathOperation => ({ p: [...readPath, key], add });

const isRunning = (state: State): boolean => {
  const read = tableRead(state);
  return !read["preparing-id"] && (read["play-status"] === ":playing" || read["play-status"] === ":loading");
};

const idAtCursor = (state: State): ParagraphId | undefined => {
  const { order, cursor = 0 } = tableRead(state);
  return order?.[cursor];
};

const isAwaited = (state: State, id: ParagraphId): boolean =>
  isRunning(state) && tableRead(state)["play-status"] === ":loading" && idAtCursor(state) === id;

/** Whether the clip that was asked for still has the paragraph's words and voice. */
function isBuffered(state: State, paragraph: Paragraph): boolean {
  const { buffer, items } = tableRead(state);
  const reading = readingOf(state);
  if (equal(lookup(buffer, paragraph.id), audioRequest(reading, paragraph))) return true;
  const item = lookup(items, paragraph.id);
  return Boolean(item && item["audio-id"] === existingAudioId(reading, paragraph));
}

const showing = (id: ParagraphId): readonly AppEvent[] => [
  event(":table-read/set-current", { "paragraph-id": id }),
  event(":focus/scroll-to", { "paragraph-id": id, "order-path": mainOrder, "behind?": true }),
];

handle(":table-read/fill-buffer", (context) => {
  const { state } = context;
  const { order = [], cursor = 0, "read-id": readId, "stopped?": isStopped } = tableRead(state);
  const reading = readingOf(state);
  const due = orderParagraphs(state, null, order.slice(cursor, cursor + BUFFER_LENGTH))
    .filter((paragraph) => !isBuffered(state, paragraph))
    .map((paragraph) => ({ paragraph, audioId: existingAudioId(reading, paragraph) }))
    .filter(({ audioId }) => audioId || !(isStopped || isListener(state)));
  const audios = due.flatMap(({ paragraph, audioId }) =>
    audioId ? [{ "paragraph-id": paragraph.id, "audio-id": audioId }] : [],
  );
  const ids = due.flatMap(({ paragraph, audioId }) => (audioId ? [] : [paragraph.id]));
  const request = { "paragraph-ids": ids, provider: reading.provider, "read-id": readId };
  const generate = () => [
    event(":table-read/prepare-audios", { "paragraph-ids": ids }),
    askService(context, ":table-read/generate", request, stop),
  ];
  return {
    "apply-ops": due.flatMap(({ paragraph }) => [
      setAt([...readPath, ":buffer", paragraph.id], audioRequest(reading, paragraph)),
      setAt([...readPath, ":items", paragraph.id], null),
      { p: [...readPath, ":loaded"], rem: paragraph.id },
    ]),
    "dispatch-after": [
      ...(audios.length > 0 ? [event(":table-read/audios-ready", { audios, "read-id": readId })] : []),
      ...(ids.length > 0 ? generate() : []),
    ],
  };
});

followState((before, now) => {
  if (!tableRead(now).order) return [];
  const [old, settings] = [readSettings(before), readSettings(now)];
  const isSame = (["vocalized", "no-autoplay-next?"] as const).every((key) => old[key] === settings[key]);
  return [!isSame && event(":table-read/settings-changed")];
});

handle(":table-read/settings-changed", ({ state }) => {
  const { order = [], cursor = 0, errored, "once?": isOnce } = tableRead(state);
  const current = order[cursor];
  if (!current || isOnce) return undefined;
  const rest = orderOf(state, current, false).filter((id) => id !== current && !errored?.has(id));
  return {
    "apply-ops": changes({ order: [...order.slice(0, cursor + 1), ...rest] }),
    "dispatch-after": isRunning(state) ? [event(":table-read/fill-buffer")] : [],
  };
});

/** Takes paragraphs out of the read. The cursor stays on its own, or comes to the next. */
function without(state: State, isDropped: (id: ParagraphId) => boolean): Effects {
  const { order = [], cursor = 0 } = tableRead(state);
  const current = order[cursor];
  const kept = (ids: readonly ParagraphId[]) => ids.filter((id) => !isDropped(id));
  return {
    "apply-ops": changes({ order: kept(order), cursor: kept(order.slice(0, cursor)).length }),
    dispatch: current && isDropped(current) && isRunning(state) ? [play] : [],
  };
}

function itemOf(state: State, audio: ReadyAudio): AudioItem | undefined {
  const { "paragraph-id": id, "audio-id": audioId } = audio;
  const paragraph = paragraphById(state, id);
  if (!paragraph || !audioId) return undefined;
  const path = audio["refused?"]
    ? REFUSED_CLIP_PATH
    : audioPath(editedScriptId(state) ?? "", paragraph, audioId);
  // The player tells clips apart by their addresses.
  const url = uploadUrl(path === REFUSED_CLIP_PATH ? `${path}?${id}` : path);
  return { "paragraph-id": id, "audio-id": audioId, url };
}

handle(":table-read/audios-ready", ({ state }, { audios, "read-id": readId }) => {
  if (!readId || readId !== tableRead(state)["read-id"]) return undefined;
  const items = audios.flatMap((audio) => itemOf(state, audio) ?? []);
  const isLost = (id: ParagraphId) =>
    audios.some((audio) => audio["paragraph-id"] === id && !itemOf(state, audio));
  const dropped = items.length < audios.length ? without(state, isLost) : {};
  const answers = {
    "on-loaded": event(":table-read.play/audio-url-loaded", {}),
    "on-error": event(":table-read.play/load-error", { "undo?": true }),
  };
  return {
    ...dropped,
    "apply-ops": [
      ...(dropped["apply-ops"] ?? []),
      ...items.flatMap((item) => [
        setAt([...readPath, ":items", item["paragraph-id"]], item),
        setAt([...readPath, ":url-items", item.url], item),
      ]),
    ],
    "audio-player": [[":load", { items, ...answers }]],
  };
});

/** Nothing for a clip of an earlier read, or one that has been replaced. */
function itemAt(state: State, url: string | undefined): AudioItem | undefined {
  const read = tableRead(state);
  const item = lookup(read["url-items"], url ?? "");
  return item && lookup(read.items, item["paragraph-id"])?.url === url ? item : undefined;
}

handle(":table-read.play/audio-url-loaded", ({ state, text }, { url }) => {
  const id = itemAt(state, url)?.["paragraph-id"];
  if (!id) return undefined;
  const isNews = tableRead(state)["on?"] ? [] : [toast(text("table-read/playing", "Playing"), "🔊")];
  return {
    "apply-ops": [adding(":loaded", id)],
    "dispatch-after": isAwaited(state, id) ? [play, ...isNews] : [],
  };
});

function waitFor({ state, newId, text }: HandlerContext, paragraph: Paragraph): Effects {
  const read = tableRead(state);
  const isComing = isBuffered(state, paragraph) || existingAudioId(readingOf(state), paragraph);
  if (!isComing && isListener(state)) {
    const message = text(
      "table-read/no-clip",
      "This paragraph has no audio yet. A writer has to play it first.",
    );
    return { "dispatch-after": [stop, event(":notifications/show", { message, "disappear-after": 5000 })] };
  }
  if (!isComing && read["stopped?"]) return { "dispatch-after": [stop] };
  const waitId = newId();
  return {
    "audio-player": [[":pause"]],
    "apply-ops": [
      ...loading(text("table-read/loading-audios", "Loading audio...")),
      ...changes({ "wait-id": waitId }),
    ],
    "dispatch-after": [
      ...(isComing || read["on?"] ? [] : [toast(text("table-read/loading-audios", "Loading audio..."))]),
      event(":table-read/fill-buffer"),
    ],
    dispatch: [
      { event: event(":table-read.play/waited-too-long", { "wait-id": waitId }), "delay-ms": PATIENCE_MS },
    ],
  };
}

function sound(context: HandlerContext, paragraph: Paragraph): Effects {
  const { state } = context;
  const { items, loaded } = tableRead(state);
  const url = lookup(items, paragraph.id)?.url;
  if (!url || !loaded?.has(paragraph.id) || !isBuffered(state, paragraph)) return waitFor(context, paragraph);
  const answers = {
    "on-play": event(":table-read.play/audio-started", {}),
    "on-ended": event(":table-read.play/audio-ended", {}),
  };
  return {
    "apply-ops": changes({ "play-status": ":playing", "wait-id": null }),
    "audio-player": [[":play", { url, speed: readSettings(state)["playback-speed"] ?? 1, ...answers }]],
  };
}

/** A read that runs starts anew there; otherwise only the mark moves. */
const jumpTo = (state: State, id: ParagraphId | undefined): Effects | undefined =>
  id
    ? {
        "dispatch-after": [
          ...showing(id),
          ...(isRunning(state) ? [event(":table-read/play-from", { "paragraph-id": id })] : []),
        ],
      }
    : undefined;

function neighbour(state: State, ids: readonly ParagraphId[], of: ParagraphId | undefined, isBack: boolean) {
  const order = orderIds(state);
  const place = of ? indexOfId(order, of) : -1;
  return isBack
    ? ids.findLast((id) => indexOfId(order, id) < place)
    : ids.find((id) => indexOfId(order, id) > place);
}

handle(":table-read.play/play", (context, asked) => {
  const { state } = context;
  const { order = [], cursor = 0, "current-id": currentId, "once?": isOnce } = tableRead(state);
  const step = Number(Boolean(asked?.["next?"])) - Number(Boolean(asked?.["previous?"]));
  // Only what is being heard comes to an end with its last line.
  const leadsOut = cursor + step < 0 || (cursor + step >= order.length && !isRunning(state));
  if (step !== 0 && (order[cursor] !== currentId || leadsOut)) {
    const readable = readableParagraphs(state, readSettings(state).vocalized);
    return jumpTo(state, neighbour(state, readable, currentId ?? undefined, step < 0));
  }
  // What a co-writer has removed or emptied is skipped.
  for (let index = cursor + step; index >= 0 && index < order.length; index += step || 1) {
    const paragraph = paragraphById(state, order[index]);
    if (!paragraph?.kind || !hasWordsToRead(paragraph)) continue;
    const effects = isRunning(state) ? sound(context, paragraph) : {};
    return {
      ...effects,
      "apply-ops": [...changes({ cursor: index }), ...(effects["apply-ops"] ?? [])],
      "dispatch-after": [...showing(paragraph.id), ...(effects["dispatch-after"] ?? [])],
    };
  }
  return {
    "apply-ops": changes({ "ended-at": step > 0 && !isOnce ? (currentId ?? null) : null }),
    "dispatch-after": [stop],
  };
});

handle(":table-read.play/next-scene", ({ state }, asked) => {
  const currentId = tableRead(state)["current-id"] ?? undefined;
  const from = (currentId && sceneOf(state, currentId)) ?? currentId;
  const isBack = Boolean(asked?.["previous?"]);
  // Before the first scene there is still its own beginning.
  return jumpTo(state, neighbour(state, sceneIds(state), from, isBack) ?? (isBack ? from : undefined));
});

handle(":table-read.play/audio-started", ({ state }, { url }) =>
  itemAt(state, url) ? { "dispatch-after": [event(":table-read/fill-buffer")] } : undefined,
);

handle(":table-read.play/audio-ended", ({ state }, { url }) => {
  const id = lookup(tableRead(state)["url-items"], url ?? "")?.["paragraph-id"];
  const goesOn = id && id === idAtCursor(state) && tableRead(state)["play-status"] === ":playing";
  return goesOn ? { "dispatch-after": [event(":table-read.play/play", { "next?": true })] } : undefined;
});

handle(":table-read.play/waited-too-long", ({ state, text }, { "wait-id": id }) => {
  if (id !== tableRead(state)["wait-id"]) return undefined;
  const notice = {
    message: text("table-read/playback-failed", "Playback failed. Try again."),
    "disappear-after": 3000,
    "contact-support?": true,
  };
  return { dispatch: [event(":notifications/show", { ...notice, kind: ":error" }), stop] };
});

handle(":table-read/stop", ({ state }, asked) => {
  const read = tableRead(state);
  const paused: Effects = { "audio-player": [[":pause"]] };
  if (!read["play-status"]) return paused;
  if (read["once?"] && !read["on?"]) return { ...paused, "apply-ops": [forgetRead] };
  if (asked?.["soft?"] && read["play-status"] === ":loading") return paused;
  return {
    ...paused,
    "apply-ops": changes({ "play-status": ":stopped", "preparing-id": null, "wait-id": null }),
  };
});

// A new read, so that it takes in what was written and set meanwhile. Its clips are stored by now.
handle(":table-read/resume", ({ state }) => {
  const { "current-id": currentId, "ended-at": end, order = [], cursor = 0 } = tableRead(state);
  // The line that was heard last may be gone.
  const current = [currentId, ...order.slice(cursor)].find((id) => paragraphById(state, id));
  const start = orderIds(state)[0];
  // One that has come to its end begins again, not with its last line.
  const again = readSettings(state)["no-autoplay-next?"] && current ? sceneOf(state, current) : start;
  const id = (current === end ? again : current) ?? start;
  return id && { "dispatch-after": [event(":table-read/play-from", { "paragraph-id": id })] };
});

function errorOp(item: AudioItem, message: string | null, now: number): DocumentOperation {
  const to = dict<Field, unknown>([[[":tts", item["audio-id"], ":error"], { message, at: new Date(now) }]]);
  return [":set-fields", { "paragraph-id": item["paragraph-id"], to, "table-read-op?": true }];
}

handle(":table-read.play/load-error", (context, { url, error = null }) => {
  const { state, now, text } = context;
  const item = itemAt(state, url);
  if (!item) return undefined;
  const id = item["paragraph-id"];
  const { retried, errored, "read-id": readId } = tableRead(state);
  if (!retried?.has(id) && !isListener(state) && paragraphById(state, id)) {
    const request = { "paragraph-ids": [id], provider: readingOf(state).provider, "read-id": readId };
    // Without a line the clip itself may be sound.
    const noted = isChannelConnected(state) ? [errorOp(item, error, now)] : [];
    return {
      "document-ops": noted,
      "apply-ops": [
        ...noteRemoteOps(state, noted),
        adding(":retried", id),
        setAt([...readPath, ":items", id], null),
      ],
      "dispatch-after": [askService(context, ":table-read/generate", request, stop)],
    };
  }
  const dropped = without(state, (each) => each === id);
  const notice = {
    kind: ":warn",
    message: text("table-read/some-not-played", "Some paragraphs could not be played."),
    "contact-support?": true,
  } as const;
  return {
    ...dropped,
    "apply-ops": [...(dropped["apply-ops"] ?? []), adding(":errored", id)],
    "dispatch-after": [
      event(":track-warning", { "error-msg": "table-read--load-error", audio: item, "load-error": error }),
      ...(errored?.size ? [] : [event(":notifications/show", notice)]),
    ],
  };
});

handle(":table-read/backend-rejected", ({ state, text }, { "paragraph-id": id, message, ...told }) => {
  const read = tableRead(state);
  if (!told["read-id"] || told["read-id"] !== read["read-id"]) return undefined;
  const dropped = without(state, (each) => Boolean(told["force?"]) || each === id);
  const goesOn = Boolean(told["goes-on?"]);
  const title = goesOn
    ? text("table-read/some-not-played", "Some paragraphs could not be played.")
    : text("table-read/stopped", "Table Read stopped");
  const isKnown = read["stopped?"] || (goesOn && Boolean(read.errored?.size));
  return {
    ...dropped,
    "apply-ops": [
      ...(dropped["apply-ops"] ?? []),
      ...(goesOn ? [] : changes({ "stopped?": true })),
      adding(":errored", id),
      adding(":rejected", id),
    ],
    "dispatch-after": isKnown ? [] : [event(":notifications/show", { kind: ":warn", title, message })],
  };
});
