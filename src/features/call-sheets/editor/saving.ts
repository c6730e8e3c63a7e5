// A changed layout waits on this device until the service says that it has it.

import type { ServiceMessage } from "@client/core/channels/realtime-channel";
import { refusalText } from "@client/core/errors/refusal-text";
import { type Effects, effect } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { topic } from "@client/core/routes/topics";
import { isChannelConnected } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { unsentLayoutPrefix } from "@client/core/storage/local-storage";
import { listenOnPage } from "@client/core/window/page-listeners";
import { mergedTree } from "@model/call-sheets/merging";
import { MOST_EARLIER_SAVES, type TemplateInfo } from "@model/call-sheets/records";
import { printTemplate, readTemplate } from "@model/call-sheets/template-text";
import type { Tree } from "@model/call-sheets/tree";
import { dict, lookup, type Path, values } from "@model/data";
import { changingEditor, editorOf, type Layout, type UnsentSave, warning } from "../state";

type OfSave = { readonly "save-id": string };

declare module "@client/core/loop/events" {
  interface Events {
    ":schedule.call-sheet/auto-save": { readonly "tick-id": string };
    /** Keeps and sends what has changed on the page. */
    ":schedule.call-sheet/save": null;
    /** `info` is another template's when somebody had changed the one that was named. */
    ":schedule.call-sheet/template-saved": OfSave & { readonly info: TemplateInfo };
    ":schedule.call-sheet/save-refused": OfSave & { readonly reason?: string | null };
    ":schedule.call-sheet/resume-unsent": null;
    ":schedule.call-sheet/unsent-found": { readonly saves: readonly UnsentSave[] };
  }
}

declare module "@client/core/loop/effects" {
  interface Effects {
    /** Reads the unsent layouts of this account. */
    readonly "call-sheet/find-unsent"?: string;
  }
}

const AUTO_SAVE_MS = 5000;

export const saveNow = event(":schedule.call-sheet/save");

export const nextTick = (id: string) => ({
  event: event(":schedule.call-sheet/auto-save", { "tick-id": id }),
  "delay-ms": AUTO_SAVE_MS,
});

export const storingInfo = (info: TemplateInfo) =>
  event(":remote/loaded", {
    "pushed-updates": dict<Path, unknown>([[[":schedule.call-sheet/info", info.id], info]]),
  });

const ownSaves = (state: State): readonly UnsentSave[] =>
  [...values(state["unsent-layouts"])].filter((save) => save["account-id"] === state["current-account"]?.id);

/** The order in which they were made. */
const inOrder = (saves: readonly UnsentSave[]): readonly UnsentSave[] => {
  const earlier = ({ follows }: UnsentSave) =>
    saves.filter((save) => follows.includes(save["save-id"])).length;
  return saves.toSorted((a, b) => earlier(a) - earlier(b));
};

export const unsentSavesOf = (state: State, templateId: string): readonly UnsentSave[] =>
  inOrder(ownSaves(state).filter((save) => save["template-id"] === templateId));

/** The stored layout with the changes that the service doesn't have yet. Nothing when one can't be read. */
export function withUnsent(info: TemplateInfo, saves: readonly UnsentSave[]): Tree | undefined {
  const missing = saves.filter((save) => !info["save-ids"]?.includes(save["save-id"]));
  return missing.reduce((tree: Tree | undefined, { before, template }) => {
    const [old, own] = [before === undefined ? undefined : readTemplate(before), readTemplate(template)];
    return (tree && old && own && mergedTree(old, tree, own)) || own;
  }, readTemplate(info.template));
}

export const unsentSavesIn = (
  unsent: State["unsent-layouts"],
  layout: Layout | undefined,
): readonly UnsentSave[] => (layout?.follows ?? []).flatMap((id) => lookup(unsent, id) ?? []);

const prefixOf = (accountId: string) => `${unsentLayoutPrefix}${accountId}/`;
const keyOf = (save: UnsentSave) => prefixOf(save["account-id"]) + save["save-id"];

const keeping = (save: UnsentSave): Effects => ({
  "apply-ops": [setAt([":unsent-layouts", save["save-id"]], save)],
  storage: { items: dict([[keyOf(save), save]]) },
});

const dropping = (save: UnsentSave): Effects => ({
  "apply-ops": [{ p: [":unsent-layouts"], unset: save["save-id"] }],
  storage: { items: dict([[keyOf(save), null]]) },
});

const messageOf = ({
  "draft-id": draftId,
  "account-id": _,
  "told?": __,
  "sent?": ___,
  ...save
}: UnsentSave): ServiceMessage => [
  ":schedule.call-sheet/update-template",
  { ...save, topic: topic(":drafts", draftId) },
];

handle(":schedule.call-sheet/save", ({ state, newId }) => {
  const editor = editorOf(state);
  const layout = editor?.layout;
  if (!editor || !layout?.["changed?"]) return;
  const isConnected = isChannelConnected(state);
  const unsent = unsentSavesIn(state["unsent-layouts"], layout);
  const last = unsent.at(-1);
  // Without a connection one save grows. Each that the service may have stays as it was sent.
  const grown = isConnected || last?.["sent?"] ? undefined : last;
  const before = grown ? grown.before : printTemplate(layout.saved);
  const save: UnsentSave = {
    "save-id": newId(),
    "template-id": layout["template-id"],
    template: printTemplate(layout.tree),
    ...(before !== undefined && { before }),
    version: layout.version,
    follows: layout.follows,
    "draft-id": editor["draft-id"],
    "account-id": editor["account-id"],
    "sent?": isConnected,
  };
  const follows = [...layout.follows, save["save-id"]].slice(-MOST_EARLIER_SAVES);
  return mergeEffects(
    grown && dropping(grown),
    keeping(save),
    changingEditor({ layout: { ...layout, saved: layout.tree, follows, "changed?": false } }),
    // In their order, of which an earlier one may be lost.
    { backend: [...unsent, save].map(messageOf) },
  );
});

handle(":schedule.call-sheet/auto-save", ({ state }, { "tick-id": id }) => {
  const editor = editorOf(state);
  if (editor?.["load-id"] !== id) return;
  return {
    ...changingEditor({ "unsaved?": unsentSavesIn(state["unsent-layouts"], editor.layout).length > 0 }),
    "dispatch-after": [saveNow],
    dispatch: [nextTick(id)],
  };
});

handle(":schedule.call-sheet/template-saved", ({ state, text }, { "save-id": id, info }) => {
  const save = lookup(state["unsent-layouts"], id);
  const layout = editorOf(state)?.layout;
  const isShown = layout?.follows.includes(id);
  const namedId = isShown ? layout?.["template-id"] : save?.["template-id"];
  const isCopy = namedId !== undefined && namedId !== info.id;
  const copied = text(
    "call-sheet/saved-as-copy",
    "Somebody else changed this template meanwhile. Your version was saved as “%1”.",
    [info.title],
  );
  return mergeEffects(
    { "dispatch-first": [storingInfo(info)], dispatch: isCopy ? [warning(copied, 15_000)] : [] },
    save && dropping(save),
    isShown ? changingEditor({ "unsaved?": false }) : undefined,
    layout && isShown && isCopy
      ? changingEditor({
          tab: ":template",
          "chosen-id": info.id,
          // No stored version: the saves that it follows tell whether the copy is still its own.
          layout: { ...layout, "template-id": info.id, version: 0 },
        })
      : undefined,
  );
});

// It stays on this device, and is tried again with the next connection. Who has lost the schedule, and with it the
// sheet, is told once.
handle(":schedule.call-sheet/save-refused", ({ state, text }, { "save-id": id, reason }) => {
  const save = lookup(state["unsent-layouts"], id);
  const isShown = editorOf(state)?.layout?.follows.includes(id);
  if (!isShown && (!save || save["told?"])) return;
  const kept = text("call-sheet/kept-here", "They are kept on this device until they can be.");
  const notice = event(":notifications/show", {
    "notification-id": "call-sheet-not-saved",
    kind: ":warn",
    title: text("call-sheet/save-refused", "Your edits to this call sheet weren't saved."),
    message: reason ? `${refusalText(text, reason)} ${kept}` : kept,
  });
  return mergeEffects(
    save && keeping({ ...save, "told?": true }),
    isShown ? changingEditor({ "unsaved?": true }) : undefined,
    { dispatch: [notice] },
  );
});

const resume = event(":schedule.call-sheet/resume-unsent");

afterChangesOf([[":env-info", ":channel", ":connected?"], [":topic"]], resume);

handle(":schedule.call-sheet/resume-unsent", ({ state }) => {
  const editor = editorOf(state);
  const hasLeft = editor && (state.topic?.[0] !== ":drafts" || state.topic[1] !== editor["draft-id"]);
  return {
    "dispatch-first": [hasLeft ? event(":schedule.call-sheet/close-modal") : saveNow],
    "call-sheet/find-unsent": state["current-account"]?.id,
  };
});

effect("call-sheet/find-unsent", (accountId, system) => {
  const stored = system[":editor.system/storage"].under(prefixOf(accountId));
  // Safe: only this module writes these keys.
  const saves = stored.map(([, save]) => save as UnsentSave);
  if (saves.length > 0 || ownSaves(system[":app-state"].value).length > 0)
    system.dispatch(event(":schedule.call-sheet/unsent-found", { saves }));
});

handle(":schedule.call-sheet/unsent-found", ({ state }, { saves }) => {
  // A full store has none of those that this window holds.
  const known = new Map([...saves, ...ownSaves(state)].map((save) => [save["save-id"], save]));
  const isConnected = isChannelConnected(state);
  const all = inOrder([...known.values()]).map((save) => (isConnected ? { ...save, "sent?": true } : save));
  return {
    "apply-ops": [setAt([":unsent-layouts"], dict(all.map((save) => [save["save-id"], save])))],
    ...(isConnected && {
      storage: { items: dict(all.map((save) => [keyOf(save), save])) },
      backend: all.map(messageOf),
    }),
  };
});

listenOnPage((system) => {
  const { window } = system.platform;
  const save = () => system.dispatch(saveNow);
  window.addEventListener("pagehide", save);
  window.document.addEventListener("visibilitychange", save);
  system[":dispatcher"].dispatchLater(resume);
});
