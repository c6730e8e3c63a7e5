import { decode, encode } from "@model/data";
import { log } from "../errors/log";
import type { AppEvent } from "../loop/events";
import type { State } from "../state/state";
import { listenOnPage } from "./page-listeners";

/** What a tab keeps while its page is loaded anew: `left` tells it as the page goes, `found` brings it to the next one. */
export function keepOverReload<Value>(
  key: string,
  left: (state: State) => Value | undefined,
  found: (value: Value) => AppEvent,
): void {
  listenOnPage((system) => {
    const { window } = system.platform;
    const inTab = (step: (tab: Storage) => void) => {
      try {
        step(window.sessionStorage);
      } catch (error) {
        log.warn("editor.system.storage", "The tab's storage can't be used", error);
      }
    };
    inTab((tab) => {
      const kept = tab.getItem(key);
      tab.removeItem(key);
      // Safe: only the listener below writes it.
      if (kept) system.dispatch(found(decode(kept) as Value));
    });
    const keep = () => {
      const value = left(system[":app-state"].value);
      inTab((tab) => (value ? tab.setItem(key, encode(value)) : tab.removeItem(key)));
    };
    // Before the draft is put away.
    window.addEventListener("pagehide", keep, { capture: true });
  });
}
