// First, since the styles of the features are laid over these.
import "@client/ui/styles";
import "./first-screen";
import { log } from "@client/core/errors/log";
import type { System } from "@client/core/loop/components";
import { awaitFeatures } from "@client/core/start/late-features";
import { loadLater } from "@client/core/start/later-code";
import { browserPlatform } from "@client/core/start/platform";
import { start } from "@client/core/start/start";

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
    void import("@client/core/loop/missing-handlers").then(({ missingHandlers }) => {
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
