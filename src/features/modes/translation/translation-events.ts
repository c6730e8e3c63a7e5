import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { refusalOf } from "@client/core/loop/guards";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import type { Topic } from "@client/core/routes/topics";
import { isChannelConnected, isNarrowWindow, isTextThere, uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { focusedId } from "@client/editing/focus/focus-ops";
import { reachableIds } from "@client/editing/scrolling/page-window-lines";
import { type Dict, dict, entries, equal, indexOfId, lookup, values } from "@model/data";
import { type Document, paragraphById } from "@model/document/paragraph";
import { fieldValue } from "@model/document/paragraph-text";
import type { Field, ParagraphId, RichText } from "@model/document/rich-text";
import { isTranslatable, type Translation, translationField } from "@model/modes/translations";

type OfTranslation = { readonly "translation-id": string };

declare module "@client/core/loop/events" {
  interface Events {
    /** Asks for the label of a new translation. */
    ":translation-mode/new": null;
    ":translation-mode/create": null;
    /** With null the page has one column again. */
    ":translation-mode/load-translation": { readonly "translation-id": string | null };
    ":translation-mode/update-label": OfTranslation & { readonly label: string };
    ":translation-mode/translate-scene": null;
    ":translation-mode/request-scene": OfTranslation & { readonly "scene-id": ParagraphId };
    ":translation-mode/ai-done": OfTranslation & {
      readonly topic?: Topic;
      readonly texts?: Dict<ParagraphId, RichText>;
      readonly "error?"?: boolean;
      readonly message?: string;
    };
    /** The translations, the window's width or the connection have changed. */
    ":translation-mode/follow": null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":translation-mode/by-id": () => Document["translations"];
    /** Oldest first. */
    ":translation-mode/translations": () => readonly Translation[];
    ":translation-mode/waiting-ai-run?": () => boolean | undefined;
  }
}

const path = [":edit", ":translation-mode"] as const;
const labelSetting = ":translation-mode/new-label";

pathQueries({
  ":translation-mode/by-id": [":document", ":translations"],
  ":translation-mode/waiting-ai-run?": [...path, ":waiting-ai-run?"],
});

query(":translation-mode/translations", () => ({
  inputs: [question(":translation-mode/by-id")],
  derive: (all: Document["translations"]) =>
    [...values(all)]
      .flatMap((translation) => (translation?.id ? [translation] : []))
      .sort((a, b) => Number(a["created-at"] ?? 0) - Number(b["created-at"] ?? 0)),
}));

const modeOf = (state: State) => state.edit?.["translation-mode"] ?? {};
const load = (id: string | null) => event(":translation-mode/load-translation", { "translation-id": id });
const setWaiting = (isWaiting: boolean) => [setAt([...path, ":waiting-ai-run?"], isWaiting)];

handle(":translation-mode/toggle", ({ state }, how) => {
  const opens = !how?.["close?"] && !modeOf(state)["open?"] && !isNarrowWindow(state);
  // The sidebar brings the panel along from another draft, where it closes all the same.
  if (!how?.["close?"] && opens === Boolean(modeOf(state)["open?"])) return;
  const sidebar = event(":sidebar-right/open", opens ? { mode: ":translation-mode" } : {});
  return {
    "apply-ops": [setAt([...path, ":open?"], opens)],
    "dispatch-after": [load(null), ...(how?.["keep-sidebar?"] ? [] : [sidebar])],
  };
});

handle(":translation-mode/load-translation", ({ state }, { "translation-id": id }) => {
  if (id === (modeOf(state)["translation-id"] ?? null)) return;
  return {
    "dispatch-first": [event(":selection/clear"), event(":focus/unset")],
    "apply-ops": [setAt([...path, ":translation-id"], id)],
    "dispatch-after": [event(":layout/recalculate-format", { "reanalyze-draft?": true })],
  };
});

handle(":translation-mode/new", ({ text }) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: text("translation-mode/new", "New translation"),
      input: { caption: text("language", "Language") },
      "value-key": labelSetting,
      "focus-key": labelSetting,
      "ok-label": text("add", "Add"),
      then: event(":translation-mode/create"),
    }),
  ],
}));

const setField = (field: Field, value: unknown) =>
  [":set-fields", { to: dict<Field, unknown>([[field, value]]) }] as const;

handle(":translation-mode/create", ({ state, newId, now, text }) => {
  const label = String(uiSetting(state, labelSetting) ?? "").trim() || text("untitled", "Untitled");
  const translation: Translation = { id: newId(), label, "created-at": new Date(now) };
  const ids = reachableIds(state);
  const written = focusedId(state) ?? state.edit?.selection?.blurred?.["paragraph-id"];
  const from = written ? Math.max(0, indexOfId(ids, written)) : 0;
  const first = ids.slice(from).find((id) => isTranslatable(paragraphById(state, id)!));
  const place = first && { "paragraph-id": first, field: translationField(translation.id) };
  return {
    "document-ops": [setField([":translations", translation.id], translation)],
    "dispatch-after": eventList(
      load(translation.id),
      place && event(":focus/set", { ...place, "main-order?": true }),
    ),
    ...(place && { "focus-field": place }),
  };
});

handle(":translation-mode/update-label", ({ state }, { "translation-id": id, label }) =>
  label.trim() && lookup(state.document?.translations, id)
    ? { "document-ops": [setField([":translations", id, ":label"], label.trim())] }
    : undefined,
);

afterChangesOf(
  [
    [":document", ":translations"],
    [":env-info", ":window", ":narrow?"],
    [":env-info", ":channel", ":connected?"],
  ],
  event(":translation-mode/follow"),
);

handle(":translation-mode/follow", ({ state }) => {
  const { "open?": isOpen, "translation-id": id, "waiting-ai-run?": isWaiting } = modeOf(state);
  return {
    // The service's job ends with the connection.
    "apply-ops": isWaiting && !isChannelConnected(state) ? setWaiting(false) : [],
    dispatch: [
      ...(id && !lookup(state.document?.translations, id) ? [load(null)] : []),
      ...(isOpen && isNarrowWindow(state) ? [event(":translation-mode/toggle", { "close?": true })] : []),
    ],
  };
});

function failure({ text }: HandlerContext, message?: string): Effects {
  const usual = text("translation-mode/failed", "The scene could not be translated. Please try again.");
  return {
    "apply-ops": setWaiting(false),
    dispatch: [errorNotice(message ?? usual)],
  };
}

handle(":translation-mode/translate-scene", (context) => {
  const { state } = context;
  const { "translation-id": id, "waiting-ai-run?": isWaiting } = modeOf(state);
  const sceneId = state.edit?.["nav-outline"]?.["focus-scene-id"];
  if (!id || !sceneId || isWaiting) return;
  if (!isChannelConnected(state)) return failure(context);
  const request = event(":translation-mode/request-scene", { "translation-id": id, "scene-id": sceneId });
  return {
    "apply-ops": setWaiting(true),
    dispatch: [event(":when-all-sent", { then: request, "on-stored-work": request })],
  };
});

handle(":translation-mode/request-scene", ({ state }, asked) => ({
  backend: [[":translation-mode/translate-scene", { topic: state.topic, ...asked }]],
}));

handle(":translation-mode/ai-done", (context, { topic, "translation-id": id, texts, ...answer }) => {
  const { state } = context;
  if (answer["error?"]) return equal(topic, state.topic) ? failure(context, answer.message) : undefined;
  if (topic && !isTextThere(state, topic))
    return { dispatch: [event(":transition/answer", { topic, then: context.event })] };
  const field = translationField(id);
  const changes = [...entries(texts)].flatMap(([paragraphId, { t }]) => {
    const paragraph = paragraphById(state, paragraphId);
    const isWanted =
      paragraph && t && !fieldValue(paragraph, field).t && lookup(state.document?.translations, id);
    return isWanted ? [{ "paragraph-id": paragraphId, field, change: [{ p: 0, i: t }] }] : [];
  });
  const operations = changes.map((change) => [":change-content", change] as const);
  // The waiting ends also when the right to write has gone meanwhile.
  const refusal = operations.length > 0 ? refusalOf(context, operations) : undefined;
  return {
    // Of a long scene a part may be missing.
    dispatch: answer.message ? [errorNotice(answer.message)] : [],
    ...(refusal ?? { "document-ops": operations }),
    "apply-ops": setWaiting(false),
  };
});
