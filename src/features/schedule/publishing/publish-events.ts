import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { refusalOf } from "@client/core/loop/guards";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { action } from "@client/core/records/mutations";
import { editedScript, editedScriptId } from "@client/core/records/script-records";
import { isChannelConnected, outboxBaseId } from "@client/core/state/accessors";
import { setKeysAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import type { Text } from "@client/core/views/translation";
import { hasUnsentWork } from "@client/sync/outbox";
import { type Dict, dict, lookup, type Path } from "@model/data";
import { orderParagraphs } from "@model/document/paragraph";
import { scenesOf } from "@model/production/breakdown";
import { defaultTags } from "@model/production/tags";
import type { ProductionTag } from "@model/production/types";
import { dateAt } from "@model/schedule/dates";
import { missingTaggings } from "@model/schedule/publishing/missing-taggings";
import type { StripsTarget } from "@model/schedule/publishing/publish";
import {
  type BoardInfo,
  type PublishChoices,
  type PublishRequest,
  type ScheduleStatus,
  suggestedEpisode,
} from "@model/schedule/publishing/status";
import { editing, scheduleTags } from "../state";

export type PublishModal = {
  readonly "open?"?: boolean;
  readonly status?: ":loading" | ":form" | ":publishing" | ":published";
  readonly "snapshot-description"?: string;
  readonly "auto-taggings-count"?: number;
  readonly "add-auto-taggings?"?: boolean;
  readonly "update-board?"?: boolean;
  readonly "schedule-master-id"?: string;
  readonly "has-schedule?"?: boolean;
  readonly "script-count"?: number;
  readonly boards?: readonly BoardInfo[];
  /** The episode that the script has already. */
  readonly "script-episode"?: number;
  readonly "add-episode-number?"?: boolean;
  readonly "episode-number"?: number | null;
  readonly "add-strips?"?: boolean;
  readonly "add-strips-target"?: StripsTarget | null;
  /** The name of the board that still has the script as it was published before. */
  readonly "board-behind"?: string;
  /** The publication under way. It ends with the draft's other state, and its late steps then count for nothing. */
  readonly run?: { readonly id: string; readonly "waiting?"?: boolean } | null;
};

type Step = { readonly "run-id": string; readonly choices: PublishChoices };

declare module "@client/core/state/state" {
  interface State {
    readonly "project/schedule-status"?: Dict<string, ScheduleStatus>;
  }
  interface EditState {
    readonly "publish-modal"?: PublishModal;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":schedule.sync/publish-modal": () => PublishModal | undefined;
    ":project/schedule-status": (projectId: string) => ScheduleStatus | undefined;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    /** Gives the one that is there, if there is one. */
    ":projects/create-schedule": (project: { readonly "project-id": string }) => object;
    ":schedule.sync/publish": (request: PublishRequest) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule.sync/open-publish-modal": null;
    ":schedule.sync/close-publish-modal": null;
    ":schedule.sync/schedule-status-fetched": { readonly "project-id": string };
    ":schedule.sync/status-error": null;
    ":schedule.sync/set-description": { readonly "snapshot-description": string };
    ":schedule.sync/set-episode-number": { readonly "episode-number": number | null };
    ":schedule.sync/set-target": { readonly target: StripsTarget };
    ":schedule.sync/toggle-add-auto-taggings": null;
    ":schedule.sync/toggle-update-board": null;
    ":schedule.sync/toggle-add-episode-number": null;
    ":schedule.sync/confirm-publish": null;
    ":schedule.sync/publish": PublishChoices;
    /** The schedule is there, and the project has its categories. */
    ":schedule.sync/publish-with-taggings": Step & { readonly tags?: readonly ProductionTag[] };
    /** The service has every word. */
    ":schedule.sync/-publish": Step;
    ":schedule.sync/published": { readonly "run-id": string; readonly "schedule-master-id"?: string };
    ":schedule.sync/publish-error": { readonly "run-id": string; readonly "mutation/error"?: string };
    ":schedule.sync/line-changed": null;
  }
}

const modalPath = [":edit", ":publish-modal"] as const;
export const descriptionInputId = "schedule-sync-snapshot-description";
const usualName = (text: Text) => text("schedule/production-draft", "Production draft");

query(":schedule.sync/publish-modal", () => modalPath);
query(":project/schedule-status", (id) => ({
  remote: question(":project/schedule-status", id),
  path: [":project/schedule-status", id],
  "max-age": 0,
}));

const modalOf = (state: State): PublishModal => state.edit?.["publish-modal"] ?? {};

const setting = (fields: PublishModal): Effects => ({
  "apply-ops": setKeysAt(modalPath, fields),
});

const alreadyPublishing = ({ text }: HandlerContext): AppEvent =>
  event(":notifications/flash", {
    message: text("schedule/already-publishing", "Already publishing to schedule"),
    emoji: "❌",
    "disappear-after": 3000,
  });

const failureNotice = { "notification-id": ":schedule/not-published" };

const backToForm = (message: string): Effects => ({
  ...setting({ status: ":form", run: null }),
  dispatch: [event(":notifications/show", { ...failureNotice, kind: ":error", message })],
});

/** A project that has no categories yet will get the usual ones. */
function taggingChoices(state: State, tags: readonly ProductionTag[] | undefined): PublishModal {
  const known = tags?.length ? tags : defaultTags.map((tag, k) => ({ ...tag, id: String(k) }));
  const { count } = missingTaggings(state, known);
  return { "auto-taggings-count": count, "add-auto-taggings?": count > 0 };
}

handle(":schedule.sync/open-publish-modal", (context) => {
  const { state, text } = context;
  if (modalOf(state).run) return { dispatch: [alreadyPublishing(context)] };
  const projectId = editedScript(state)?.["project-id"];
  const modal: PublishModal = {
    "open?": true,
    status: projectId ? ":loading" : ":form",
    "snapshot-description": usualName(text),
    ...taggingChoices(state, scheduleTags(state)),
  };
  return {
    "apply-ops": [{ p: modalPath, set: modal }],
    // It comes with the project's status.
    "focus-field": descriptionInputId,
    subscribe: projectId
      ? [
          {
            route: question(":project/schedule-status", projectId),
            "force?": true,
            "no-cache?": true,
            then: event(":schedule.sync/schedule-status-fetched", { "project-id": projectId }),
            "on-error": event(":schedule.sync/status-error"),
          },
        ]
      : [],
  };
});

const boardsWith = (boards: readonly BoardInfo[], scriptId: string) =>
  boards.filter((board) => board["script-ids"].includes(scriptId));

const usualBoard = (boards: readonly BoardInfo[] = []) => boards.find((board) => board["main?"]) ?? boards[0];

/** The board that "Update schedule board" replaces. */
export function boardToUpdate({ boards, "add-strips-target": target }: PublishModal): BoardInfo | undefined {
  const chosen =
    target?.kind === ":existing" ? boards?.find(({ id }) => id === target["board-id"]) : undefined;
  return chosen ?? usualBoard(boards);
}

function episodeChoices(status: ScheduleStatus, scriptId: string): PublishModal {
  const isSeries = status["script-count"] > 1;
  const infos = status["script-infos"];
  const { episode, "draft-id": publishedId } = lookup(infos, scriptId) ?? {};
  const number = episode ?? suggestedEpisode(infos, scriptId);
  // A board that has the script gets its new scenes by an update.
  const addsStrips = isSeries && number > 1 && !publishedId;
  const own = boardsWith(status.boards, scriptId);
  const board = usualBoard(own.length > 0 ? own : status.boards);
  return {
    "script-episode": episode,
    "add-episode-number?": isSeries && episode === undefined,
    "episode-number": number,
    "add-strips?": addsStrips,
    // Without a board, setting the schedule up makes one with all scripts.
    "add-strips-target":
      (addsStrips || own.length > 0) && board ? { kind: ":existing", "board-id": board.id } : null,
  };
}

handle(":schedule.sync/schedule-status-fetched", ({ state, text }, { "project-id": projectId }) => {
  const status = lookup(state["project/schedule-status"], projectId);
  if (!status || !modalOf(state)["open?"] || modalOf(state).status !== ":loading") return;
  const scriptId = editedScriptId(state) ?? "";
  const own = lookup(status["script-infos"], scriptId);
  const draft = state.edit?.draft;
  const isPublished =
    own?.["draft-id"] === draft?.id && own?.["change-id"] === outboxBaseId(state) && !hasUnsentWork(state);
  return setting({
    status: isPublished ? ":published" : ":form",
    "snapshot-description": (draft?.master && own?.["snapshot-description"]) || usualName(text),
    "schedule-master-id": status["schedule-master-id"],
    "has-schedule?": status["schedule-master-id"] !== undefined,
    "script-count": status["script-count"],
    boards: status.boards,
    ...taggingChoices(state, status.tags),
    ...episodeChoices(status, scriptId),
  });
});

handle(":schedule.sync/status-error", ({ state }) =>
  modalOf(state).status === ":loading" ? setting({ status: ":form" }) : undefined,
);

handle(":schedule.sync/close-publish-modal", ({ state }) =>
  modalOf(state).run ? undefined : setting({ "open?": false }),
);

handle(":schedule.sync/set-description", (_, field) =>
  setting({ "snapshot-description": field["snapshot-description"] }),
);
handle(":schedule.sync/set-episode-number", (_, field) =>
  setting({ "episode-number": field["episode-number"] }),
);
handle(":schedule.sync/set-target", (_, { target }) => setting({ "add-strips-target": target }));

for (const [id, flag] of [
  [":schedule.sync/toggle-add-auto-taggings", "add-auto-taggings?"],
  [":schedule.sync/toggle-update-board", "update-board?"],
  [":schedule.sync/toggle-add-episode-number", "add-episode-number?"],
] as const) {
  handle(id, ({ state }) => setting({ [flag]: !modalOf(state)[flag] }));
}

handle(":schedule.sync/confirm-publish", ({ state, text }) => {
  const modal = modalOf(state);
  if (modal.status !== ":form") return;
  const description = modal["snapshot-description"]?.trim() || usualName(text);
  const choices: PublishChoices = {
    "snapshot-description": description,
    "episode-number": modal["add-episode-number?"] ? (modal["episode-number"] ?? 1) : undefined,
    "add-strips-target": (modal["add-strips?"] && modal["add-strips-target"]) || undefined,
    "update-board-id": modal["update-board?"] ? boardToUpdate(modal)?.id : undefined,
  };
  return {
    ...setting({ status: ":publishing", "snapshot-description": description }),
    "dispatch-first": [event(":notifications/dismiss", failureNotice)],
    "dispatch-after": [event(":schedule.sync/publish", choices)],
  };
});

const needsConnection = ({ text }: HandlerContext) =>
  text("schedule/publish-offline", "The script wasn't published. Publishing needs a connection.");

const failed = (runId: string): AppEvent => event(":schedule.sync/publish-error", { "run-id": runId });

handle(":schedule.sync/publish", (context, choices) => {
  const { state, text, newId } = context;
  const projectId = editedScript(state)?.["project-id"];
  if (modalOf(state).run) return { dispatch: [alreadyPublishing(context)] };
  if (!projectId) return backToForm(text("schedule/needs-project", "Schedule publishing requires a project"));
  if (!isChannelConnected(state)) return backToForm(needsConnection(context));
  if (scenesOf(orderParagraphs(state)).length === 0)
    return backToForm(text("schedule/no-scenes", "A script without scenes can't be published."));
  const id = newId();
  const then = event(":schedule.sync/publish-with-taggings", { "run-id": id, choices });
  return {
    ...setting({ run: { id } }),
    mutate: [
      {
        action: action(":projects/create-schedule", { "project-id": projectId }),
        then,
        "on-error": failed(id),
      },
    ],
  };
});

const isRunning = (state: State, { "run-id": id }: Pick<Step, "run-id">): boolean =>
  modalOf(state).run?.id === id;

handle(":schedule.sync/publish-with-taggings", (context, { tags = [], "run-id": id, choices }) => {
  const { state } = context;
  const step = { "run-id": id, choices };
  const scriptId = editedScriptId(state);
  if (!isRunning(state, step) || !scriptId) return;
  if (!isChannelConnected(state)) return backToForm(needsConnection(context));
  const episode = choices["episode-number"];
  const overrides = dict<Path, unknown>([[[":episode"], episode]]);
  const waiting = event(":when-all-sent", {
    then: event(":schedule.sync/-publish", step),
    "on-stored-work": failed(id),
  });
  const taggings = modalOf(state)["add-auto-taggings?"] ? missingTaggings(state, tags).operations : [];
  const refusal = refusalOf(context, taggings);
  if (taggings.length > 0 && refusal) return { ...refusal, ...setting({ status: ":form", run: null }) };
  return {
    ...editing(taggings),
    ...setting({ run: { id, "waiting?": true } }),
    dispatch: [
      ...(episode === undefined ? [] : [event(":scripts/update-info", { "script-id": scriptId, overrides })]),
      waiting,
    ],
  };
});

handle(":schedule.sync/-publish", ({ state, now }, step) => {
  const [draftId, changeId] = [state.edit?.draft?.id, outboxBaseId(state)];
  const id = step["run-id"];
  if (!isRunning(state, step)) return;
  if (!draftId || changeId === undefined) return { dispatch: [failed(id)] };
  const request = { ...step.choices, "draft-id": draftId, "change-id": changeId, today: dateAt(now) };
  const then = event(":schedule.sync/published", { "run-id": id });
  return {
    ...setting({ run: { id } }),
    mutate: [{ action: action(":schedule.sync/publish", request), then, "on-error": failed(id) }],
  };
});

handle(":schedule.sync/published", ({ state }, done) => {
  if (!isRunning(state, done)) return;
  const modal = modalOf(state);
  const board = modal["update-board?"] ? undefined : boardToUpdate(modal);
  const isBehind = board?.["script-ids"].includes(editedScriptId(state) ?? "");
  return setting({
    status: ":published",
    run: null,
    "schedule-master-id": done["schedule-master-id"],
    "board-behind": isBehind ? board?.name : undefined,
  });
});

handle(":schedule.sync/publish-error", (context, failure) => {
  if (!isRunning(context.state, failure)) return;
  const reason = failure["mutation/error"];
  const noRights = context.text(
    "schedule/publish-no-rights",
    "Only authors of the project can publish to its schedule.",
  );
  return backToForm(reason === "Not found" ? noRights : (reason ?? needsConnection(context)));
});

// Unsent words would keep the dialog waiting for as long as the line is gone.
afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":schedule.sync/line-changed"));

handle(":schedule.sync/line-changed", (context) =>
  modalOf(context.state).run?.["waiting?"] && !isChannelConnected(context.state)
    ? backToForm(needsConnection(context))
    : undefined,
);
