/*
 * Puts a set of helpers on the window as one object, core, so that script in the page can call
 * client code with the browser's real channels, workers, database, locks and audio. The helpers
 * hand callbacks to that code and collect what it reports in arrays. Window channels share one
 * array for the whole page, while the worker, database and sound helpers start a fresh one per
 * call. Many results come later than the call, so callers wait before they read an array.
 */
import { openWindowChannel } from "@client/core/channels/window-channel";
import { openWorkerChannel, type WorkerMessage } from "@client/core/channels/worker-channel";
import {
  type DatabaseError,
  openBrowserDatabase,
  type RunDatabaseCommand,
} from "@client/core/storage/browser-database";
import type { DatabaseCommand } from "@client/core/storage/database-commands";
import { openDraftLocks } from "@client/core/storage/draft-lock";
import { type AudioCommand, audioPlayer, elementToPng, fitImage } from "@client/core/window/media-effects";
import { dict, entries } from "@model/data";

const windowEvents: string[] = [];

function windowChannel() {
  return openWindowChannel({
    tabId: crypto.randomUUID(),
    // A BroadcastChannel does not hear its own messages, but others of the same name in the same
    // page do. With a random tabId per call, two channels opened here can act as two tabs.
    openChannel: (name) => new BroadcastChannel(name),
    dispatch: ([id]) => void windowEvents.push(id),
    goToDesk: () => void windowEvents.push("desk"),
  });
}

/** The events that a worker with this code gives, for the messages that it is sent. */
function workerEvents(code: string, ...messages: WorkerMessage[]) {
  const address = URL.createObjectURL(new Blob([code], { type: "text/javascript" }));
  const events: unknown[] = [];
  const worker = () => new Worker(address, { type: "module" });
  const channel = openWorkerChannel(worker, (event) => void events.push(event));
  for (const message of messages) channel.post(message);
  // The array is still being filled when it is returned, since worker messages arrive in later
  // tasks. Keep the reference and read it again; a copy taken at once would miss them.
  return events;
}

/** What the tests of storage and channels call in a real page. */
function database(factory: IDBFactory | undefined = window.indexedDB, haste = 1) {
  const events: (string | DatabaseError)[] = [];
  const run: RunDatabaseCommand = openBrowserDatabase({
    indexedDB: factory,
    newId: () => crypto.randomUUID(),
    // Haste divides the waits: with 10, a wait of 500 milliseconds takes 50.
    wait: (milliseconds, then) => void setTimeout(then, milliseconds / haste),
    opened: () => events.push("opened"),
    errored: (error) => events.push(error),
    report: () => {},
  });
  // Both outcomes resolve, so a failed command gives the string "failed" and a caller needs no
  // catch.
  const ask = (...command: DatabaseCommand) =>
    new Promise((resolve) => run(command, resolve, () => resolve("failed")));
  return { events, run, ask };
}

/** What the player tells while sounds of two addresses are played, and which of them go on. */
async function playSounds(commands: readonly AudioCommand[]) {
  const events: unknown[] = [];
  const made: HTMLAudioElement[] = [];
  const create = (url: string) => {
    const audio = new Audio(url);
    // Browsers let muted audio start without a user gesture, where audible playback may be
    // blocked.
    audio.muted = true;
    made.push(audio);
    return audio;
  };
  const play = audioPlayer(create, (event) => void events.push(event));
  for (const command of commands) play(command);
  // Looks every 20 milliseconds for an event whose first item is ":ended". The commands must let
  // some sound run to its end, or this promise stays pending.
  while (!events.some((event) => Array.isArray(event) && event[0] === ":ended"))
    await new Promise((resolve) => setTimeout(resolve, 20));
  return { events, made: made.length, sources: made.filter((audio) => audio.hasAttribute("src")).length };
}

async function fitPicture(width: number, height: number, type?: string) {
  const canvas = document.createElement("canvas");
  // Setting the size clears a canvas, so it has to come before the fill.
  [canvas.width, canvas.height] = [width, height];
  canvas.getContext("2d")!.fillRect(0, 0, width, height);
  const file = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, type));
  const fitted = await fitImage(document, file!);
  // Compares identity, not bytes: a picture encoded anew counts as changed even if it looks the
  // same.
  return { size: fitted.size, isUnchanged: fitted.file === file, type: fitted.file.type };
}

const core = {
  playSounds,
  fitPicture,
  elementToPng,
  workerEvents,
  database,
  windowChannel,
  windowEvents,
  locks: openDraftLocks(navigator.locks, async () => {}, 300),
  dict,
  entries,
};
export type Core = typeof core;
Object.assign(window, { core });
