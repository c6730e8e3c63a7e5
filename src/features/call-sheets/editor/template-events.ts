// Beginning to edit, and making, renaming and deleting templates.
import type { Effects } from "@client/core/loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import type { MutationRequest } from "@client/core/records/mutate";
import { action } from "@client/core/records/mutations";
import { editedScriptId } from "@client/core/records/script-records";
import { isChannelConnected, uiSetting } from "@client/core/state/accessors";
import type { State } from "@client/core/state/state";
import { isInSheet } from "@features/schedule/state";
import { builtInTemplate, type TemplateInfo } from "@model/call-sheets/records";
import { printTemplate } from "@model/call-sheets/template-text";
import type { ParagraphId } from "@model/document/rich-text";
import { scheduleAnalysis } from "@model/schedule/derivation/derive";
import { derivedOf } from "@model/schedule/derivation/result";
import { changingEditor, editorOf, type Layout, shownDayId, warning } from "../state";
import { knownTemplate } from "./fetching";
import { follow, layoutOf, showing } from "./loading";
import { saveNow, storingInfo } from "./saving";

type OfTemplate = { readonly "template-id": string };
type OfRequest = { readonly "request-id": string };

type NewTemplate = {
  readonly title: string;
  readonly "day-id"?: ParagraphId;
  /** If the schedule has been updated by then, the new version's day gets it: the sheet goes there, too. */
  readonly "goes-along?"?: boolean;
  readonly template?: string;
  readonly "from-default?"?: boolean;
  /** Unless the script has a default already. */
  readonly "set-default?"?: boolean;
};

export type NewTemplateRequest = OfRequest & NewTemplate;

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule.call-sheet/edit": null;
    ":schedule.call-sheet/prompt-save-as": null;
    ":schedule.call-sheet/save-as": null;
    ":schedule.call-sheet/request-template": NewTemplateRequest;
    ":schedule.call-sheet/line-changed": null;
    ":schedule.call-sheet/create-overdue": OfRequest;
    ":schedule.call-sheet/template-created": OfRequest & { readonly info: TemplateInfo };
    ":schedule.call-sheet/create-failed": OfRequest & { readonly reason?: string | null };
    ":schedule.call-sheet/?rename-template": OfTemplate;
    ":schedule.call-sheet/rename-template": OfTemplate;
    ":schedule.call-sheet/?delete-template": OfTemplate;
    ":schedule.call-sheet/delete-template": OfTemplate;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":schedule.call-sheet/rename-template": (renamed: OfTemplate & { readonly title: string }) => object;
    ":schedule.call-sheet/delete-template": (of: OfTemplate) => object;
  }
}

const TITLE = ":call-sheet/save-as-title";
const LONGEST_WAIT_MS = 20_000;

const needsConnection = ({ text }: HandlerContext) =>
  text(
    "call-sheet/needs-connection",
    "That didn't work. It needs the connection, so please try again when you are online.",
  );

const isBuiltIn = (layout: Layout): boolean =>
  layout["template-id"] === builtInTemplate.id || Boolean(layout["stand-in"]);

/** A copy of what the page shows. */
function creating(context: HandlerContext, layout: Layout, wanted: NewTemplate): Effects {
  if (!isChannelConnected(context.state)) return { dispatch: [warning(needsConnection(context))] };
  const of = { "request-id": context.newId() };
  const source = isBuiltIn(layout) ? { "from-default?": true } : { template: printTemplate(layout.tree) };
  const request = { ...of, ...wanted, ...source };
  return {
    "dispatch-first": [saveNow],
    ...changingEditor({ creating: request }),
    dispatch: [sending(request), overdueLater(of)],
  };
}

/** The service may not know the day yet. */
function sending(request: NewTemplateRequest): AppEvent {
  const send = event(":schedule.call-sheet/request-template", request);
  return event(":when-all-sent", { then: send, "on-stored-work": send });
}

const overdueLater = (of: OfRequest) => ({
  event: event(":schedule.call-sheet/create-overdue", of),
  "delay-ms": LONGEST_WAIT_MS,
});

const isAwaited = (state: State, of: OfRequest): boolean =>
  editorOf(state)?.creating?.["request-id"] === of["request-id"];

// The answer has gone down with the line. The service makes one template for each request.
handle(":schedule.call-sheet/line-changed", ({ state }) => {
  const asked = editorOf(state)?.creating;
  return asked && isChannelConnected(state) ? { dispatch: [sending(asked)] } : undefined;
});
afterChangesOf([[":env-info", ":channel", ":connected?"]], event(":schedule.call-sheet/line-changed"));

handle(":schedule.call-sheet/create-overdue", ({ state }, of) => {
  if (!isAwaited(state, of)) return undefined;
  return {
    dispatch: [
      isChannelConnected(state) ? event(":schedule.call-sheet/create-failed", of) : overdueLater(of),
    ],
  };
});

function dayCopyTitle(state: State, source: TemplateInfo | undefined, dayId: ParagraphId): string {
  const title = source?.["day-id"] ? source.title.replace(/ - Day( \d+ of \d+)?$/, "") : source?.title;
  return `${title || "Custom Template"} - ${derivedOf(scheduleAnalysis(state), dayId)["day-label"] ?? "Day"}`;
}

handle(":schedule.call-sheet/edit", (context) => {
  const { state } = context;
  const editor = editorOf(state);
  const layout = editor?.layout;
  if (!editor || !layout || editor.creating || state.edit?.["readonly?"]) return;
  // A copy of the stand-in would take the place of the day's real sheet.
  if (layout["stand-in"] === ":unavailable")
    return {
      dispatch: [
        event(":schedule.call-sheet/switch-template", {
          tab: editor.tab,
          "template-id": editor["chosen-id"],
        }),
      ],
    };
  const inPlace = changingEditor({ "editable?": true, "chosen-id": layout["template-id"] });
  if (editor.tab === ":template")
    return isBuiltIn(layout) ? { dispatch: [event(":schedule.call-sheet/prompt-save-as")] } : inPlace;
  const dayId = shownDayId(editor);
  const source = knownTemplate(state, layout["template-id"]);
  if (!dayId) return;
  // The days of an older copy of a schedule name sheets of the original, which can't be changed from here.
  const isForeign = source?.["script-id"] && source["script-id"] !== editedScriptId(state);
  if (source?.["day-id"] === dayId && !isForeign && !isBuiltIn(layout)) return inPlace;
  return creating(context, layout, {
    title: dayCopyTitle(state, source, dayId),
    "day-id": dayId,
    "goes-along?": isInSheet(state),
  });
});

handle(":schedule.call-sheet/request-template", ({ state }, request) =>
  isAwaited(state, request)
    ? { backend: [[":schedule.call-sheet/create-template", { ...request, topic: state.topic }]] }
    : undefined,
);

handle(":schedule.call-sheet/template-created", (context, created) => {
  const { info } = created;
  const { state } = context;
  const editor = editorOf(state);
  const counted = {
    "schedule-script-id": editedScriptId(state),
    "script-default?": Boolean(info["script-default?"]),
  };
  const known: Effects = {
    "dispatch-first": [storingInfo(info)],
    metrics: [["call-sheet--template-created", counted]],
  };
  if (!editor || !isAwaited(state, created)) return known;
  return mergeEffects(
    known,
    changingEditor({ creating: undefined, "chosen-id": info.id }),
    showing(context, editor, layoutOf(state, info), true),
  );
});

handle(":schedule.call-sheet/create-failed", (context, failure) => {
  if (!isAwaited(context.state, failure)) return;
  const message =
    failure.reason ??
    context.text("call-sheet/not-created", "The template couldn't be made. Please try again.");
  return { ...changingEditor({ creating: undefined }), dispatch: [warning(message), follow] };
});

const titlePrompt = ({ text }: HandlerContext) =>
  ({
    "value-key": TITLE,
    "focus-key": TITLE,
    input: { placeholder: text("call-sheet/template-title", "Template title") },
    "ok-label": text("save", "Save"),
  }) as const;

const typedTitle = (state: State): string => String(uiSetting(state, TITLE) ?? "").trim();

const titleMissing = ({ text }: HandlerContext): Effects => ({
  dispatch: [warning(text("call-sheet/title-required", "Template title is required."), 2000)],
});

const savePrompt = (context: HandlerContext, title?: string): AppEvent =>
  event(":ui.prompt/open", {
    ...titlePrompt(context),
    ...(title && { "default-value": title }),
    message: context.text("call-sheet/save-as", "Save template as..."),
    then: event(":schedule.call-sheet/save-as"),
  });

handle(":schedule.call-sheet/prompt-save-as", (context) => ({ dispatch: [savePrompt(context)] }));

handle(":schedule.call-sheet/save-as", (context) => {
  const layout = editorOf(context.state)?.layout;
  const title = typedTitle(context.state);
  if (!title) return titleMissing(context);
  if (!isChannelConnected(context.state))
    return { dispatch: [warning(needsConnection(context)), savePrompt(context, title)] };
  return layout && creating(context, layout, { title, "set-default?": isBuiltIn(layout) });
});

const requesting = (context: HandlerContext, asked: MutationRequest["action"]): Effects => ({
  mutate: [{ action: asked, then: follow, "error-notice": { "default-message": needsConnection(context) } }],
});

handle(":schedule.call-sheet/?rename-template", (context, template) => ({
  dispatch: [
    event(":ui.prompt/open", {
      ...titlePrompt(context),
      message: context.text("call-sheet/rename-template", "Rename template"),
      "default-value": knownTemplate(context.state, template["template-id"])?.title,
      then: event(":schedule.call-sheet/rename-template", template),
    }),
  ],
}));

handle(":schedule.call-sheet/rename-template", (context, { "template-id": id }) => {
  const title = typedTitle(context.state);
  if (!title) return titleMissing(context);
  return requesting(context, action(":schedule.call-sheet/rename-template", { "template-id": id, title }));
});

handle(":schedule.call-sheet/?delete-template", ({ state, text }, template) => ({
  // A save that came after the deletion would bring the template back as a copy.
  "dispatch-first": [saveNow],
  dispatch: [
    event(":ui.prompt/open", {
      message: text("call-sheet/delete-template", "Delete “%1”?", [
        knownTemplate(state, template["template-id"])?.title,
      ]),
      info: text("cannot-be-undone", "This cannot be undone"),
      "info-kind": ":warn",
      "ok-label": text("delete", "Delete"),
      then: event(":schedule.call-sheet/delete-template", template),
    }),
  ],
}));

handle(":schedule.call-sheet/delete-template", (context, { "template-id": id }) =>
  requesting(context, action(":schedule.call-sheet/delete-template", { "template-id": id })),
);
