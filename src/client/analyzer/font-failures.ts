// Lines are counted by a table of widths, so nothing waits for a font. A page in another font breaks elsewhere, though.
import { component, kept } from "@client/core/loop/components";
import { event, handle } from "@client/core/loop/events";

declare module "@client/core/loop/events" {
  interface Events {
    ":analyzer.system.fonts/failed-load": { readonly family: string };
  }
}

declare module "@client/core/state/state" {
  interface EnvInfo {
    readonly "font-failure-told?"?: boolean;
  }
}

declare module "@client/core/loop/components" {
  interface Components {
    readonly ":font-failures": true;
  }
}

handle(":analyzer.system.fonts/failed-load", ({ state }, { family }) => {
  const warning = event(":track-warning", { "error-msg": "analyzer-fonts--failed-load", family });
  if (state["env-info"]?.["font-failure-told?"]) return { dispatch: [warning] };
  const notice = event(":notifications/show", {
    kind: ":error",
    title: "Could not load fonts",
    message: "Contact support",
  });
  return {
    "apply-ops": [{ p: [":env-info", ":font-failure-told?"], set: true }],
    dispatch: [warning, notice],
  };
});

component(":font-failures", {
  uses: [":dispatcher"],
  start(parts, { window }) {
    const report = ({ fontfaces }: FontFaceSetLoadEvent) => {
      // A rare face that is first needed without a line is no fault to tell support of.
      if (!window.navigator.onLine) return;
      for (const { family } of fontfaces)
        parts[":dispatcher"].dispatch(event(":analyzer.system.fonts/failed-load", { family }));
    };
    window.document.fonts?.addEventListener("loadingerror", report);
    return true;
  },
  resume: kept,
});
