// Making, renaming, archiving and sharing templates. The service answers each with the lists.

import { errorNotice } from "@client/core/errors/error-notice";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { isDeskTopic } from "@client/core/records/desk-records";
import { type Action, action } from "@client/core/records/mutations";
import { editedScript, editedScriptId } from "@client/core/records/script-records";
import { topic } from "@client/core/routes/topics";
import { isDocumentFlavour, isUiToggled } from "@client/core/state/accessors";
import { isGuest, isOnboarded } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { typedText, warning } from "@features/desk/desk-state";
import { has, lookup } from "@model/data";
import { elementKindTable } from "@model/document/element-kinds";
import {
  copyDocumentWithIds,
  type FormatTemplate,
  type ScriptInfo,
  type StructureTemplate,
  templateFromDocument,
} from "@model/document/structure-template";
import { plainDocument } from "@model/operations/text/strip-change-marks";
import { findTemplate } from "./lists";

type Of = { readonly "template-id": string };
type Named = { readonly description: string };
type Shared = { readonly "share-id": string };

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":templates/new-format": (template: Named & FormatTemplate) => object;
    ":templates/new-outline": (template: Named & { readonly template: StructureTemplate }) => object;
    ":templates/new-notes": (template: Named & { readonly template: StructureTemplate }) => object;
    ":templates/rename": (change: Of & Named) => object;
    ":templates/archive": (template: Of) => object;
    ":templates/accept": (link: Shared) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":template/prompt-new": null;
    /** Keeps the open document's format under the typed name. */
    ":template/new": null;
    ":outline.templates/start": null;
    /** Keeps what the dialog has ticked of the open document. */
    ":outline.templates/new": null;
    /** The service adds the id. */
    ":template/created": Partial<Of>;
    ":template/rename": Of & Named;
    ":templates/archive": Of;
    ":templates/archived": null;
    ":desk/template-url-copied": null;
    /** The page was opened by a template's link. */
    ":templates/accept": Shared;
    ":templates/accepted": Partial<Of>;
  }
}

export const dialogFlag = closesWithScreen(":templates/modal-open?");
export const NAME = ":new-template";
export const CREATING = ":templates/new";

/** Each is on while its part is left out. */
export const leftOut = {
  beats: ":outline.templates/no-beat-titles",
  synopsis: ":outline.templates/no-synopsis",
  notes: ":outline.templates/no-notes",
  script: ":outline.templates/no-main-order",
  format: ":outline.templates/no-format",
} as const;

const flash = (emoji: string, message: string) =>
  event(":notifications/flash", { emoji, message, "disappear-after": 2000 });

handle(":template/prompt-new", ({ text }) => ({
  dispatch: [
    event(":ui.prompt/open", {
      message: text("templates/choose-name", "Choose a name"),
      inputs: [{ "value-key": NAME, caption: text("templates/name", "Template name"), "default-value": "" }],
      then: event(":template/new"),
      "closed-by": CREATING,
    }),
  ],
}));

handle(":outline.templates/start", ({ state }) => ({
  dispatch: [
    event(":ui/set-value", { setting: NAME, value: editedScript(state)?.title ?? "" }),
    event(":ui/toggle-on", { flag: dialogFlag }),
  ],
}));

function create({ state, text }: HandlerContext, asked: (name: Named) => Action): Effects | undefined {
  const description = typedText(state, NAME).trim();
  if (description === "") return { dispatch: [warning(text("desk/name-required", "Name is required!"))] };
  const status = lookup(state.edit?.mutations, CREATING);
  if (status && "pending?" in status) return undefined;
  return {
    // At once: the second click of a double click must find it on its way.
    "dispatch-first": [
      event(":mutate", {
        action: asked({ description }),
        key: CREATING,
        then: event(":template/created", {}),
        "closes-dialog?": true,
        "error-notice": { "default-message": text("templates/create-failed", "Error creating template") },
      }),
    ],
  };
}

// Safe: the two types describe one info, each as far as its readers need it.
const holdingScript = (state: State) =>
  ({ ...state, document: state.document && plainDocument(state.document) }) as Parameters<
    typeof templateFromDocument
  >[0];

handle(":template/new", (context) => {
  const template = templateFromDocument(holdingScript(context.state));
  return template && create(context, (name) => action(":templates/new-format", { ...name, ...template }));
});

/** Without the format, the text of elements that the writer made is kept as plain text. */
function withKnownKinds(state: State, structure: StructureTemplate): StructureTemplate {
  const plain = isDocumentFlavour(state) ? ":general" : ":action";
  const lines = structure["main-order"]?.map((line) =>
    has(elementKindTable, line.kind) || has(structure.format?.["custom-elements"], line.kind)
      ? line
      : { ...line, kind: plain as typeof line.kind },
  );
  return lines ? { ...structure, "main-order": lines } : structure;
}

function chosenStructure(state: State): StructureTemplate {
  const hasNotes = !isUiToggled(state, leftOut.notes);
  const structure = copyDocumentWithIds(holdingScript(state), {
    "allow-missing-refs?": true,
    "include-outline?": true,
    "include-content?": !isUiToggled(state, leftOut.synopsis),
    "include-notes?": hasNotes,
    "include-main-order?": !isUiToggled(state, leftOut.script),
    "include-format?": !isUiToggled(state, leftOut.format),
    // Safe: see `holdingScript`.
    "script-info": hasNotes ? (editedScript(state)?.info as ScriptInfo | undefined) : null,
    "script-id": editedScriptId(state),
    app: state.app,
  });
  return withKnownKinds(state, structure);
}

handle(":outline.templates/new", (context) =>
  create(context, (name) =>
    action(":templates/new-outline", { ...name, template: chosenStructure(context.state) }),
  ),
);

handle(":template/created", ({ state, text }, payload) => {
  const id = payload?.["template-id"];
  const listed = state.desk?.["template-ids"];
  const message =
    findTemplate(state, id)?.kind === "format"
      ? text("templates/format-created", "Format template created")
      : text("templates/created", "Template created");
  return {
    "apply-ops": id && listed && !listed.includes(id) ? [{ p: [":desk", ":template-ids"], push: id }] : [],
    dispatch: [flash("✅", message), event(":ui/toggle-off", { flag: dialogFlag })],
  };
});

handle(
  ":template/rename",
  ({ state, text }, { "template-id": id, description: typed }): Effects | undefined => {
    const description = typed.trim();
    if (description === "") {
      const message = text("templates/name-empty", "Template name can't be empty");
      return { dispatch: [errorNotice(message)] };
    }
    const template = findTemplate(state, id);
    if (!template || description === template.description) return undefined;
    const list = state["desk/state"]?.templates?.[template.kind] ?? [];
    const renamed = list.map((each) => (each === template ? { ...each, description } : each));
    return {
      "apply-ops": [setAt([":desk/state", ":templates", `:${template.kind}`], renamed)],
      mutate: [
        {
          action: action(":templates/rename", { "template-id": id, description }),
          key: [":templates/rename", id],
          "keep-as": [":templates", id, ":description"],
          refetch: event(":templates/fetch", {}),
          "error-notice": { "default-message": text("templates/rename-failed", "Error renaming template") },
        },
      ],
    };
  },
);

handle(":templates/archive", ({ text }, of) => ({
  mutate: [
    {
      action: action(":templates/archive", of),
      then: event(":templates/archived"),
      "error-notice": { "default-message": text("templates/archive-failed", "Error archiving template") },
    },
  ],
}));

handle(":templates/archived", ({ text }) => ({
  dispatch: [flash("💼", text("templates/archived", "Template archived"))],
}));

handle(":desk/template-url-copied", ({ text }) => ({
  dispatch: [flash("🔗", text("templates/link-copied", "Link copied"))],
}));

handle(":templates/accept", ({ state, text }, link): Effects => {
  const account = state["current-account"];
  if (!account || !(isOnboarded(account) || isGuest(account)))
    return { dispatch: [event(":set-auth-intent", { event: event(":templates/accept", link) })] };
  return {
    dispatch: isDeskTopic(state.topic) ? [] : [event(":transition", { topic: topic(":desk") })],
    mutate: [
      {
        action: action(":templates/accept", link),
        then: event(":templates/accepted", {}),
        "error-notice": {
          "default-message": text("templates/accept-failed", "The template could not be added."),
        },
      },
    ],
  };
});

handle(":templates/accepted", ({ state, text }, payload) => {
  const name = findTemplate(state, payload?.["template-id"])?.description ?? "";
  const message = text("templates/accepted", '"%1" is now one of your templates', [name]);
  return { dispatch: [event(":notifications/show", { kind: ":info", message, "disappear-after": 5000 })] };
});
