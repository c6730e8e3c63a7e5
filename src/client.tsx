// First, since the styles of the features are laid over these.
import "./ui/styles";
import "./first-screen";
import type { System } from "./core/components";
import { awaitFeatures } from "./core/late-features";
import { loadLater } from "./core/later-code";
import { log } from "./core/log";
import { browserPlatform } from "./core/platform";
import { start } from "./core/start";

declare global {
  interface Window {
    /** What the page calls when it is ready. Only for a visitor's sign-in screens it starts without `load`. */
    editor?: { core: { load(): Promise<void>; start(): System } };
  }
}

let features: typeof import("./features") | undefined;

async function load(): Promise<void> {
  features = await import("./features");
}

function afterFeatures(): void {
  // Long before a field needs it, and while the line is there.
  void features?.loadEditorCode();
  // Known while bundling, so that no release carries the check.
  if (import.meta.env.DEV) {
    void import("./core/missing-handlers").then(({ missingHandlers }) => {
      const missing = missingHandlers();
      if (missing.length > 0) log.warn("editor.core", "Events without a handler", missing);
    });
  }
}

function loadBehindFirstScreen(system: System): void {
  const takeIn = awaitFeatures(system);
  void loadLater(["features", "analyzer"], async () => {
    await load();
    takeIn();
    afterFeatures();
  });
}

window.editor = {
  core: {
    load,
    start: () => start(browserPlatform(window), features ? afterFeatures : loadBehindFirstScreen),
  },
};
