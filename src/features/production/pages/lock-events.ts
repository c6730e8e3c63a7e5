/*
 * Locks and unlocks the pages of the main draft and offers the lock counts as a query. Each
 * handler asks branchRefusal first and returns its warning as the whole result if there is one.
 * Locking then takes its operations from lockPages: a refusal there becomes a notice and a scroll
 * to the paragraph in the way, while a success becomes an edit, a notice, a report of stale locks
 * if there are some and, for a script with intro pages, a change of its page settings.
 */
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { mayAct } from "@client/core/records/rights";
import { editedScript } from "@client/core/records/script-records";
import { query, question } from "@client/core/views/queries";
import type { Notice } from "@client/ui/overlays/notice-events";
import { dict } from "@model/data";
import type { Analysis } from "@model/document/analysis/analysis";
import { type Document, mainOrder } from "@model/document/paragraph";
import { doneEverywhere } from "@model/operations/making/everywhere";
import { lockPages, unlockPagesOps } from "@model/production/page-locks";
import { printAnalysis } from "@model/production/print-analysis";
import { isMainDraft, warning } from "../modes/refusals";

declare module "@client/core/views/queries" {
  interface Queries {
    ":production/page-locks": () => Analysis["page-lock"];
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Locks the pages that aren't locked yet. */
    ":production/lock-pages": null;
    ":production/unlock-pages": null;
  }
}

/** The page locks as they print: a narrow window has other pages. */
query(":production/page-locks", () => ({
  inputs: [question(":document"), question(":app")],
  derive: (document: Document | undefined, app: string | undefined) =>
    printAnalysis({ document, "env-info": { app } })["page-lock"],
  "check-equals?": true,
}));

/**
 * The flag comes after the spread, so it is true whatever the notice holds.
 */
const tell = (notice: Notice) => event(":notifications/show", { ...notice, "contact-support?": true });

/**
 * Gives undefined on the main draft, which lets `??` in the handlers go on to the real work.
 */
const branchRefusal = ({ state, text }: HandlerContext) =>
  isMainDraft(state)
    ? undefined
    : warning(text("production/page-lock-alt-draft-disabled", "Pages can only be locked in the main draft."));

/**
 * Gives undefined unless there is a script with an id, the user may update scripts and the page
 * offset is above 0. A missing offset counts as 0.
 */
function withoutIntroPages({ state, text }: HandlerContext): Effects | undefined {
  const script = editedScript(state);
  if (!script?.id || !mayAct(state, ":scripts/update") || !((script.info?.page?.offset ?? 0) > 0))
    return undefined;
  // Once this is stored, the offset is 0, so a later lock finds no intro pages and sends neither
  // the update nor the notice again.
  const overrides = dict([
    [[":page", ":first-header-page"], 1],
    [[":page", ":offset"], 0],
  ]);
  return {
    dispatch: [
      event(":scripts/update-info", { "script-id": script.id, overrides }),
      tell({
        kind: ":info",
        title: text("production/intro-pages-disabled", "Intro pages disabled"),
        message: text(
          "production/intro-pages-unsupported",
          "Intro pages are currently not supported with locked pages.",
        ),
      }),
    ],
  };
}

function lock(context: HandlerContext): Effects {
  const { state, text } = context;
  const locking = lockPages(state);
  // Nothing is locked in this case: the effects carry no document operations, and the intro pages
  // stay as they are.
  if (locking.status === ":refused") {
    const title = text("production/cant-lock", "Could not lock pages");
    const message = text(
      "production/spans-pages",
      "A paragraph spans multiple pages. Please split into a single pagebreak per paragraph to enable page locking.",
    );
    const show = event(":focus/scroll-to", {
      "paragraph-id": locking["paragraph-id"],
      "order-path": mainOrder,
    });
    return { dispatch: [tell({ kind: ":warn", title, message, "report?": true }), show] };
  }
  // Stale ids don't stop the lock, they are only reported. For 25 of them the report has a count
  // of 25 but lists the first 10; with none, the entry is false instead of a report.
  const stale = locking["stale-ids"];
  const done = tell({
    kind: ":info",
    title: text("production/lock-success", "Pages successfully locked"),
    message: text(
      "production/lock-beta",
      "Page-locking is in beta. Please check results and contact support in case of unexpected behavior.",
    ),
  });
  // Both parts can have a dispatch list. Spreading them into one object would let the second list
  // replace the first and lose the success notice.
  return mergeEffects(
    {
      "document-ops": doneEverywhere(locking.operations),
      dispatch: [done],
      "error-tracker": stale.length > 0 && {
        "error-msg": "page-lock--stale-locked-pages",
        severity: "warning",
        "paragraph-ids": stale.slice(0, 10),
        count: stale.length,
      },
    },
    withoutIntroPages(context),
  );
}

handle(":production/lock-pages", (context) => branchRefusal(context) ?? lock(context));

// The warning holds only a dispatch key, so spreading it leaves the document operations in place.
handle(
  ":production/unlock-pages",
  (context) =>
    branchRefusal(context) ?? {
      "document-ops": unlockPagesOps(context.state),
      ...warning(
        context.text(
          "production/unlocked",
          "Please check results and contact support in case of unexpected behavior",
        ),
      ),
    },
);
