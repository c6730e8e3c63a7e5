import { offlineRefusal } from "@client/core/errors/offline-refusal";
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { action } from "@client/core/records/mutations";
import { mayAct } from "@client/core/records/rights";
import { editedScript, findScript, type ProjectId, type ScriptId } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { isChannelConnected, isDocumentFlavour, isNarrowWindow } from "@client/core/state/accessors";
import { type ProductionMode, productionMode } from "@client/core/state/editor-view";
import type { State } from "@client/core/state/state";
import { focusedId } from "@client/editing/focus/focus-ops";
import { dict, getIn, lookup } from "@model/data";
import { mainOrder } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { mayWrite } from "./refusals";
import {
  analyze,
  breakdownOf,
  changesOf,
  focusSceneId,
  focusSceneOp,
  modeOps,
  type ShotListMode,
} from "./state";

type Toggle = { readonly "open?"?: boolean; readonly "close?"?: boolean; readonly "keep-sidebar?"?: boolean };

declare module "@client/core/loop/events" {
  interface Events {
    ":breakdown-mode/toggle": Toggle;
    ":shot-list-mode/toggle": Toggle;
    /** Remembers the mode for the toolbar's button. From the menu it never closes. */
    ":nav-bar/production-mode": { readonly mode: ProductionMode; readonly "from-menu?"?: boolean };
    /** Opens the mode that the address names, or that the sidebar brought along from another draft. */
    ":production/resume-mode": { readonly named: string | undefined };
    ":production/fit-window": null;
    ":breakdown-mode/manage-elements": null;
    ":production/publish": null;
    ":breakdown-mode/open-schedule": { readonly "new-window?"?: boolean };
    /** Makes a project for a script that has none, and goes on with what needed it. */
    ":projects/create-for-breakdown": {
      readonly "script-id": ScriptId;
      readonly title: string;
      readonly then: AppEvent;
    };
    ":projects/created-for-breakdown": {
      readonly "script-id": ScriptId;
      readonly "project-id"?: ProjectId;
      readonly then: AppEvent;
    };
    ":production/go-to-scene": { readonly "scene-id": ParagraphId };
    ":nav-outline/prev-scene": null;
    ":nav-outline/next-scene": null;
  }
}

const urlModes = { ":breakdown-mode": "breakdown", ":shot-list-mode": "shot-list" } as const;

function markUsed(state: State): Effects {
  const script = editedScript(state);
  if (
    !script?.id ||
    !mayAct(state, ":scripts/update") ||
    !isChannelConnected(state) ||
    script.info?.production?.["production-used?"]
  )
    return {};
  const overrides = dict([[[":production", ":production-used?"], true]]);
  return { dispatch: [event(":scripts/update-info", { "script-id": script.id, overrides })] };
}

/** Until the caret is in a scene, the panels show the one that the page is focused on, else the first. */
function startScene(state: State): Effects {
  const { "scene-of": sceneOf, "nav-items": scenes } = breakdownOf(state);
  const masked = sceneOf.get(state.edit?.["page/mask"]?.["last-pid"] ?? "");
  const id =
    sceneOf.get(focusedId(state) ?? "") ?? masked ?? focusSceneId(state) ?? scenes.keys().next().value;
  return { "apply-ops": id ? [focusSceneOp(id)] : [] };
}

function frameEffects(state: State, mode: ProductionMode, opens: boolean, asked: Toggle): Effects {
  if (!opens && asked["keep-sidebar?"]) return {};
  return mergeEffects(opens ? mergeEffects(markUsed(state), startScene(state)) : undefined, {
    "set-url-params": { params: [{ p: "mode", v: opens ? urlModes[mode] : null }] },
    "dispatch-after": opens
      ? [analyze, event(":text-format-menu/close"), event(":sidebar-right/open", { mode })]
      : [event(":sidebar-right/open")],
  });
}

const willOpen = (asked: Toggle, isOpen: boolean | undefined): boolean =>
  !asked["close?"] && (asked["open?"] ?? !isOpen);

/** The categories and the schedule belong to a project. Those of a deleted one can only be read (`changesIt`). */
function projectPrompt(
  { state, text }: HandlerContext,
  then: AppEvent,
  changesIt = true,
): Effects | undefined {
  const script = editedScript(state);
  const hasProject = script?.["project-id"] && !(changesIt && script["project-deleted?"]);
  if (!script?.id || hasProject || !mayWrite(state)) return undefined;
  if (!mayAct(state, ":scripts/move-to-project")) {
    const info = text(
      "production/ask-for-project",
      "This needs a project. Please ask the owner of the script to put it into one.",
    );
    const message = text("production/project-required", "Project required");
    return { dispatch: [event(":ui.prompt/open", { message, info, "cancel-label": text("ok", "OK") })] };
  }
  const title = script.title?.trim() || text("breakdown/untitled-script", "Untitled Script");
  const create = event(":projects/create-for-breakdown", { "script-id": script.id, title, then });
  return {
    dispatch: [
      event(":ui.prompt/open", {
        message: text("production/project-required", "Project required"),
        info: text("production/create-project-for", 'Would you like to create a project for "%1"?', [title]),
        buttons: [
          {
            label: text("production/create-project", "Create Project"),
            event: create,
            "primary-button?": true,
          },
        ],
      }),
    ],
  };
}

handle(":breakdown-mode/toggle", (context, asked = {}) => {
  const { state } = context;
  const opens = willOpen(asked, state.edit?.["breakdown-mode"]?.["open?"]);
  const prompt = opens
    ? projectPrompt(context, event(":breakdown-mode/toggle", { "open?": true }), false)
    : undefined;
  if (prompt) return prompt;
  return mergeEffects(
    {
      "dispatch-first": opens ? [event(":breakdown-mode/ensure-production-tags")] : [],
      "apply-ops": modeOps(state, { "open?": opens, "tagging-params": null, "inspected-tagging-id": null }),
    },
    frameEffects(state, ":breakdown-mode", opens, asked),
  );
});

handle(":shot-list-mode/toggle", ({ state }, asked = {}) => {
  const opens = willOpen(asked, state.edit?.["shot-list-mode"]?.["open?"]);
  const ops = changesOf<ShotListMode>("shot-list-mode")(state, { "open?": opens });
  return mergeEffects({ "apply-ops": ops }, frameEffects(state, ":shot-list-mode", opens, asked));
});

handle(":production/resume-mode", ({ state }, { named }) => {
  // A narrow window has no panel for them, and no way out of a page that takes no text.
  const modes: readonly ProductionMode[] =
    isDocumentFlavour(state) || isNarrowWindow(state) ? [] : [":breakdown-mode", ":shot-list-mode"];
  const mode = modes.find((each) => urlModes[each] === named || each === state.edit?.["sidebar-right"]?.mode);
  return mode && { dispatch: [event(`${mode}/toggle`, { "open?": true })] };
});

afterChangesOf([[":env-info", ":window", ":narrow?"]], event(":production/fit-window"));

// Their panel goes with the room, and nothing else leads out of a page that takes no text.
handle(":production/fit-window", ({ state }) => {
  if (!isNarrowWindow(state)) return { dispatch: [event(":production/resume-mode", { named: undefined })] };
  const mode = productionMode(state);
  // By its sidebar it comes back with the room.
  return mode && { dispatch: [event(`${mode}/toggle`, { "close?": true, "keep-sidebar?": true })] };
});

handle(":nav-bar/production-mode", ({ state }, { mode, "from-menu?": isFromMenu }) => ({
  dispatch: [
    event(":settings/set", { p: [":scripts", editedScript(state)?.id ?? "", ":production-mode"], v: mode }),
    event(`${mode}/toggle`, isFromMenu ? { "open?": true } : {}),
  ],
}));

handle(
  ":breakdown-mode/manage-elements",
  (context) =>
    projectPrompt(context, event(":breakdown-mode/manage-elements")) ?? {
      dispatch: [event(":breakdown-mode/ensure-production-tags"), event(":breakdown-taggings/open-modal")],
    },
);

handle(":production/publish", (context) => {
  const publish = event(":schedule.sync/open-publish-modal");
  return projectPrompt(context, publish) ?? { dispatch: [publish] };
});

handle(":breakdown-mode/open-schedule", ({ state }, asked) => {
  const project = lookup(state.projects, editedScript(state)?.["project-id"] ?? "");
  const draftId = findScript(state, project?.["schedule-script-id"] ?? "")?.["master-id"];
  if (!draftId) return;
  const enter = event(":transition", { topic: topic(":drafts", draftId), ...asked });
  return {
    dispatch: [event(":main-modal/close"), event(":schedule.sync/close-publish-modal"), enter],
  };
});

const failed = ({ text }: HandlerContext) => ({
  "default-message": text("breakdown/no-project", "The project could not be created. Please try again."),
});

handle(
  ":projects/create-for-breakdown",
  (context, { "script-id": id, title, then }) =>
    offlineRefusal(context) ?? {
      mutate: !getIn(context.state.edit?.mutations, [":projects/create", ":pending?"]) && [
        {
          action: action(":projects/create", { name: title }),
          "working-notice": true,
          then: event(":projects/created-for-breakdown", { "script-id": id, then }),
          "error-notice": failed(context),
        },
      ],
    },
);

handle(":projects/created-for-breakdown", (context, { "script-id": id, "project-id": projectId, then }) => ({
  mutate: projectId !== undefined && [
    {
      action: action(":scripts/move-to-project", { "script-id": id, "project-id": projectId }),
      // Another script may be open by then.
      then: event(":transition/answer", { topic: context.asked.topic!, then }),
      "error-notice": failed(context),
    },
  ],
}));

handle(":production/go-to-scene", ({ state }, { "scene-id": id }) => ({
  "apply-ops": [focusSceneOp(id), ...modeOps(state, { "tagging-params": null })],
  dispatch: [
    event(":focus/scroll-to", {
      "paragraph-id": id,
      "order-path": mainOrder,
      "focus?": true,
      "force-scroll-top?": true,
    }),
  ],
}));

function stepScene(state: State, by: 1 | -1): Effects | undefined {
  const ids = [...breakdownOf(state)["nav-items"].keys()];
  const present = focusSceneId(state);
  const id = ids[present ? ids.indexOf(present) + by : 0];
  return id ? { dispatch: [event(":production/go-to-scene", { "scene-id": id })] } : undefined;
}

handle(":nav-outline/prev-scene", ({ state }) => stepScene(state, -1));
handle(":nav-outline/next-scene", ({ state }) => stepScene(state, 1));
