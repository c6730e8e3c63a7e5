import { read } from "@model/data";
import { log } from "../errors/log";
import type { System } from "../loop/components";
import { event, receivedEvent } from "../loop/events";
import { receivedTopic } from "../routes/topics";

type Install = (system: System) => void;

const listeners: Install[] = [];

/** Registers listeners for input that belongs to no view. Each is installed once. */
export const listenOnPage = (install: Install): void => void listeners.push(install);

export function installPageListeners(system: System): void {
  for (const install of listeners.splice(0)) install(system);
}

/** The topic of a history entry; entries of other scripts and of older clients hold anything. */
function topicOf(state: unknown) {
  if (typeof state !== "string") return undefined;
  try {
    const value = receivedEvent(read(state)) as readonly unknown[] | undefined;
    return value && receivedTopic(value[0] as `:${string}`, ...value.slice(1));
  } catch (error) {
    log.warn("editor.core", "Unreadable history entry", error);
    return undefined;
  }
}

listenOnPage(({ dispatch, platform: { window } }) => {
  window.addEventListener("popstate", ({ state }) => {
    const topic = topicOf(state);
    if (topic) dispatch(event(":transition", { topic }));
  });
  window.addEventListener("focus", () => dispatch(event(":window/focused")));
  window.addEventListener("blur", () => dispatch(event(":window/blurred")));
});
