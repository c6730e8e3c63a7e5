import { component, type System } from "@client/core/loop/components";
import { awaitsLateCode, watchLateCode } from "@client/core/loop/late-code";
import { pageInputs } from "@client/core/start/page-inputs";
import { appOf } from "@client/core/views/app";
import type { Translation } from "@client/core/views/translation";
import { AppContext, RedrawContext } from "@client/core/views/view";
import { installPageListeners } from "@client/core/window/page-listeners";
import { flavourId } from "@model/product/build";
import { useEffect, useSyncExternalStore } from "react";
import { createRoot } from "react-dom/client";
import { RootView } from "./RootView";
import "./shell.css";

declare module "@client/core/loop/components" {
  interface Components {
    /** Draws the client into the page; returns how to take it away again. */
    readonly ":view": () => void;
  }
}

function Root({ translation }: { readonly translation: Translation }) {
  const isAwaited = useSyncExternalStore(watchLateCode, awaitsLateCode);
  const language = useSyncExternalStore(translation.watch, translation.language);
  useEffect(() => {
    document.documentElement.lang = language;
  }, [language]);
  return (
    <RedrawContext value={`${language} ${isAwaited}`}>
      <RootView />
    </RedrawContext>
  );
}

function mount(system: System): () => void {
  const { document } = system.platform.window;
  const page = document.getElementById("app");
  if (!page) throw new Error("The page has no element for the client");
  document.documentElement.classList.toggle("plumetta", flavourId === "plumetta");
  // From the start: the menu itself comes later, and nothing may move under the pointer then.
  document.documentElement.classList.toggle("has-menu-bar", pageInputs(system.platform.window).isDesktop);
  const root = createRoot(page, {
    // What no view caught takes the whole window with it.
    onUncaughtError: (error) =>
      system[":editor.system/error-tracker"].report(error, { context: "View error" }),
  });
  root.render(
    <AppContext value={appOf(system)}>
      <Root translation={system[":editor.system/translation"]} />
    </AppContext>,
  );
  return () => root.unmount();
}

component(":view", {
  uses: [
    ":dispatcher",
    ":app-state",
    ":path-cursors",
    ":derived-queries",
    ":paragraph-command-pub",
    ":editor.system/translation",
    ":editor.system/error-tracker",
  ],
  after: [
    ":path-watchers",
    ":editor.system/app-messages",
    ":editor.system/auth-intent",
    ":editor.system/window-dimensions",
  ],
  start(parts) {
    // Safe: the parts are the running system itself, which is complete but for this component.
    const system = parts as System;
    installPageListeners(system);
    return mount(system);
  },
  resume(unmount, parts) {
    unmount();
    return mount(parts as System);
  },
});
