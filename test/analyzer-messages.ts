import type { Page } from "playwright-core";

/** A message of the analyzer, with the times of the page when it came and when the window had handled it. */
export type Heard = { readonly text: string; readonly at: number; readonly handledAt: number };

declare global {
  interface Window {
    analyzerLog: { heard: Heard[]; loadedAt: number[] };
  }
}

/** From its next load on, the page keeps what passes between it and its analyzer in `window.analyzerLog`. */
export const overhearAnalyzer = (page: Page): Promise<unknown> =>
  page.addInitScript(`
    window.analyzerLog = { heard: [], loadedAt: [] };
    window.Worker = class extends Worker {
      postMessage(text) {
        if (text.startsWith('["~:analyzer/load-draft"')) analyzerLog.loadedAt.push(performance.now());
        super.postMessage(text);
      }
      set onmessage(handle) {
        super.onmessage = (message) => {
          const at = performance.now();
          handle(message);
          queueMicrotask(() => analyzerLog.heard.push({ text: message.data, at, handledAt: performance.now() }));
        };
      }
    };`);
