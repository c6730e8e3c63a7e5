// First, since the styles of the features are laid over these.
import "@client/ui/styles";
import "./first-screen";
import { analyzerCommand } from "@client/analyzer/messages";
import { log } from "@client/core/errors/log";
import type { System } from "@client/core/loop/components";
import { awaitFeatures, awaitLateCode } from "@client/core/start/late-features";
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

/** Resolves when the page has nothing else to do, which a text that is being opened mustn't put off for long. */
const idleMoment = () =>
  new Promise((resolve) =>
    "requestIdleCallback" in window
      ? requestIdleCallback(resolve, { timeout: 500 })
      : setTimeout(resolve, 100),
  );

async function warnOfMissingHandlers(): Promise<void> {
  const { missingHandlers } = await import("@client/core/loop/missing-handlers");
  const missing = missingHandlers();
  if (missing.length > 0) log.warn("editor.core", "Events without a handler", missing);
}

/** Long before a field or a click needs them, and while the line is there. */
async function loadAfterFeatures(system: System): Promise<void> {
  const takeIn = awaitLateCode(system);
  await features?.loadEditorCode();
  await idleMoment();
  await loadLater(["late"], async () => {
    system[":analyzer"].post(analyzerCommand(":analyzer/load-schedule-code", null));
    await import("./late");
    takeIn();
    performance.mark("late code");
  });
  // Known while bundling, so that no release carries the check.
  if (import.meta.env.DEV) await warnOfMissingHandlers();
}

function loadBehindFirstScreen(system: System): void {
  const takeIn = awaitFeatures(system);
  void loadLater(["features", "analyzer"], async () => {
    await load();
    takeIn(() => void loadAfterFeatures(system));
  });
}

window.editor = {
  core: {
    load,
    start: () => start(browserPlatform(window), features ? loadAfterFeatures : loadBehindFirstScreen),
  },
};
