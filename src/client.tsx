// First, since the styles of the features are laid over these.
import "./ui/styles";
import "./features";
import type { System } from "./core/components";
import { log } from "./core/log";
import { browserPlatform } from "./core/platform";
import { start } from "./core/start";
import { loadEditorCode } from "./richtext/editor-code";

declare global {
  interface Window {
    /** What the page calls when it is ready. */
    editor?: { core: { start(): System } };
  }
}

window.editor = {
  core: {
    start() {
      const system = start(browserPlatform(window));
      // Long before a field needs it, and while the line is there. A field that misses it reports that.
      loadEditorCode().catch((error) => log.warn("editor.core", "The editor wasn't loaded", error));
      // Known while bundling, so that no release carries the check.
      if (import.meta.env.DEV) {
        void import("./core/missing-handlers").then(({ missingHandlers }) => {
          const missing = missingHandlers();
          if (missing.length > 0) log.warn("editor.core", "Events without a handler", missing);
        });
      }
      return system;
    },
  },
};
