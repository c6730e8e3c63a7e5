// First, since the styles of the features are laid over these.
import "./ui/styles";
import "./features";
import { log } from "./core/log";
import { browserPlatform } from "./core/platform";
import { start } from "./core/start";

declare global {
  interface Window {
    /** What the page calls when it is ready. */
    editor?: { core: { start(): void } };
  }
}

window.editor = {
  core: {
    start() {
      start(browserPlatform(window));
      // Known while bundling, so that no release carries the check.
      if (import.meta.env.DEV) {
        void import("./core/missing-handlers").then(({ missingHandlers }) => {
          const missing = missingHandlers();
          if (missing.length > 0) log.warn("editor.core", "Events without a handler", missing);
        });
      }
    },
  },
};
