// Lines are counted by a table of widths, so nothing waits for a font. A page in another font breaks elsewhere, though.

import { component, kept } from "@client/core/loop/components";
import { effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";

declare module "@client/core/loop/events" {
  interface Events {
    ":analyzer.system.fonts/failed-load": { readonly family: string };
    /** A browser asks once for each font. Those that were needed without a line are asked for again. */
    ":analyzer.system.fonts/load-again": null;
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "fonts/load-again"?: boolean;
  }
}

declare module "@client/core/state/state" {
  interface EnvInfo {
    readonly "font-failure-told?"?: boolean;
    readonly "lacks-fonts?"?: boolean;
    readonly "fonts-asked-again?"?: boolean;
  }
}

declare module "@client/core/loop/components" {
  interface Components {
    readonly ":font-failures": true;
  }
}

handle(":analyzer.system.fonts/failed-load", ({ state, text }, { family }) => {
  const { "lacks-fonts?": lacksFonts, "fonts-asked-again?": isSecond } = state["env-info"] ?? {};
  // A rare face that is first needed without a line, or while the service starts, is no fault to tell support of.
  if (!isChannelConnected(state) || !isSecond)
    return {
      "apply-ops": lacksFonts ? [] : [setAt([":env-info", ":lacks-fonts?"], true)],
      "dispatch-after": [event(":analyzer.system.fonts/load-again")],
    };
  const warning = event(":track-warning", { "error-msg": "analyzer-fonts--failed-load", family });
  if (state["env-info"]?.["font-failure-told?"]) return { dispatch: [warning] };
  const notice = event(":notifications/show", {
    kind: ":error",
    title: text("fonts/failed", "Could not load fonts"),
    message: text("notifications/contact-support", "Contact support"),
  });
  return {
    "apply-ops": [setAt([":env-info", ":font-failure-told?"], true)],
    dispatch: [warning, notice],
  };
});

afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":analyzer.system.fonts/load-again"));

handle(":analyzer.system.fonts/load-again", ({ state }) =>
  isChannelConnected(state) && state["env-info"]?.["lacks-fonts?"]
    ? {
        "apply-ops": [
          setAt([":env-info", ":lacks-fonts?"], false),
          setAt([":env-info", ":fonts-asked-again?"], true),
        ],
        "fonts/load-again": true,
      }
    : undefined,
);

const hasFonts = (sheet: CSSStyleSheet): boolean =>
  Array.from(sheet.cssRules).some((rule) => rule instanceof CSSFontFaceRule);

// The same style sheet anew brings new font faces.
effect("fonts/load-again", (_, { platform }) => {
  for (const sheet of Array.from(platform.window.document.styleSheets)) {
    const link = sheet.ownerNode;
    if (!(link instanceof HTMLLinkElement) || !hasFonts(sheet)) continue;
    const again = link.cloneNode() as HTMLLinkElement;
    again.onload = () => link.remove();
    link.after(again);
  }
});

const SETTLED_MS = 3000;

component(":font-failures", {
  uses: [":dispatcher"],
  start(parts, { window }) {
    const { document } = window;
    let due: number | undefined;
    const report = () => {
      const missing = Array.from(document.fonts).find(({ status }) => status === "error");
      if (missing)
        parts[":dispatcher"].dispatch(
          event(":analyzer.system.fonts/failed-load", { family: missing.family }),
        );
    };
    // By then a lost line is known, and faces that were replaced have gone.
    document.fonts?.addEventListener("loadingerror", () => {
      window.clearTimeout(due);
      due = window.setTimeout(report, SETTLED_MS);
    });
    return true;
  },
  resume: kept,
});
