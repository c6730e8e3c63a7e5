/*
 * Decides what entering, leaving and connecting do for the ":desk" and ":desk/project-folder"
 * topics. A tab topic first has its ":back" form turned into the stored tab; then both topics pass
 * through `enter`, which may redirect to the login or welcome, or else sets the path and desk
 * state and asks for data. A project or folder that the records lack is kept as "pending-topic"
 * until ":desk/resolve-topic" clears it or moves on to the nearest topic that exists. `exit`
 * stores the tab as "last-tab", which the next ":back" reads.
 */
import type { Effects } from "@client/core/loop/effects";
import { event, handle } from "@client/core/loop/events";
import { mergeEffects } from "@client/core/loop/merge-effects";
import {
  isDeskTopic,
  refreshDesk,
  tabOf,
  topicProjectId,
  topicTargetExists,
} from "@client/core/records/desk-records";
import { onTopic, type Topic, type TopicOf, topic } from "@client/core/routes/topics";
import { isLineLost } from "@client/core/state/accessors";
import { isOnboarded, signedInAccount } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { closingWithScreen } from "@client/ui/overlays/with-screen";
import { equal, getIn, nameOf } from "@model/data";
import { asksForRating } from "./dashboard/rating";
import { setDeskState } from "./desk-state";

declare module "@client/core/loop/events" {
  interface Events {
    /** The way back to the desk has led to this topic. */
    ":desk/set-topic-on-back": { readonly topic: Topic };
    /** The desk's records are there: a project or folder that is still missing won't come. */
    ":desk/resolve-topic": null;
  }
}

const withoutEditState = (state: State): Effects => ({
  ...closingWithScreen(state),
  "apply-ops": [setAt([":edit"], {})],
});

/**
 * `path` must describe `shown`, not the topic that was asked for, since the two are set together
 * in the browser's history. Both redirects return before anything is merged, so they leave
 * ":edit", the path and the desk state untouched.
 */
function enter(state: State, shown: Topic, path: string): Effects {
  const account = signedInAccount(state);
  if (!account) return { dispatch: [event(":transition", { topic: topic(":login") })] };
  if (!isOnboarded(account) && !account.settings?.experience)
    return { dispatch: [event(":transition", { topic: topic(":welcome") })] };
  const projectId = topicProjectId(shown);
  const isPending = Boolean(projectId) && !topicTargetExists(state, shown);
  // `refreshDesk` is enough only when the move comes from another desk topic, the target is in the
  // records and the transition isn't forced. In the other cases ":desk/fetch" is dispatched.
  const mayBeOld = isDeskTopic(state.topic) && !isPending && !state.edit?.transition?.["forced?"];
  // Both parts carry "apply-ops", so a plain spread would lose the emptying of ":edit". "replace?"
  // looks at the pending topic from before this move: a topic that was still pending gives up its
  // history entry.
  return mergeEffects(withoutEditState(state), {
    metrics: asksForRating(state) ? [["app-review-prompt--seen"]] : [],
    "set-browser-path": { path, topic: shown, "replace?": Boolean(state["desk/state"]?.["pending-topic"]) },
    "apply-ops": setDeskState({
      tab: tabOf(shown),
      "pending-topic": isPending ? shown : null,
      ...(projectId && { "projects/last-viewed": projectId }),
    }),
    dispatch: [
      event(":welcome/ensure-complete"),
      mayBeOld ? refreshDesk : event(":desk/fetch", {}),
      event(":settings/sync-tz-offset"),
      event(":settings/sync-shown-locale"),
      ...(state["env-info"]?.["desktop?"] ? [event(":backup/fetch-list")] : []),
      ...(state.topic && state["env-info"]?.db?.["db-open?"] === false ? [event(":db/re-open")] : []),
    ],
  });
}

function enterTab(state: State, entered: TopicOf<":desk">): Effects {
  const isBack = tabOf(entered) === ":back";
  const { "last-tab": lastTab = null, "projects/last-viewed": lastProject } = state["desk/state"] ?? {};
  const tab = isBack ? lastTab : tabOf(entered);
  // ":back" with "last-tab" ":projects" and last project "p1" shows [":desk", ":projects", "p1"].
  // Without a last tab it shows [":desk"] at "/desk", as the empty parts fall out of the path.
  const option = isBack && tab === ":projects" ? lastProject : entered[2];
  const shown = !tab ? topic(":desk") : option ? topic(":desk", tab, option) : topic(":desk", tab);
  const path = ["/desk", tab && nameOf(tab), tab && option].filter(Boolean).join("/");
  const effects = enter(state, shown, path);
  // The topic in the state is still ":back" while these effects are made, so a later event puts
  // the resolved one in its place.
  return isBack
    ? { ...effects, "dispatch-after": [event(":desk/set-topic-on-back", { topic: shown })] }
    : effects;
}

function exit(state: State, entered: Topic): Effects {
  // A visit counts only when an onboarded account leaves the bare [":desk"]; a topic with a tab,
  // such as [":desk", ":projects"], isn't equal to it.
  const account = state["current-account"];
  // The way to the login may be that of a session that has ended.
  const isVisit = account && isOnboarded(account) && entered[0] !== ":login" && equal(state.topic, [":desk"]);
  const visits = (account?.settings?.["desk-visits"] ?? 0) + 1;
  // "last-tab" is read from the state before this change, so it still holds the tab that is set to
  // null beside it. The "new" and "delete" entries outlive a move from one desk topic to another.
  return mergeEffects(withoutEditState(state), {
    "apply-ops": setDeskState({
      tab: null,
      "last-tab": state["desk/state"]?.tab ?? null,
      "pending-topic": null,
      ...(!isDeskTopic(entered) && {
        "scripts/new": null,
        "scripts.new/meta-data": null,
        "projects/new": null,
        "scripts/delete": null,
      }),
    }),
    dispatch: isVisit ? [event(":settings/set", { p: [":desk-visits"], v: visits })] : [],
  });
}

/**
 * Without a connection the desk shows what this device knows. It comes up to date as soon as there is one, also after a
 * lost one, since nobody has told this window what has changed meanwhile.
 */
const onConnect = (state: State): Effects | undefined =>
  state.desk?.["remote/error"] || isLineLost(state)
    ? { dispatch: [event(":desk/fetch", { "force?": true })] }
    : undefined;

onTopic(":desk", { transition: enterTab, exit, "on-connect": onConnect });
onTopic(":desk/project-folder", {
  "on-connect": onConnect,
  transition: (state, entered) => enter(state, entered, `/desk/projects/${entered[1]}/folders/${entered[2]}`),
  exit,
});

// The event is dispatched even if `enter` has redirected, so the topic is replaced only while it
// is still ":back".
handle(":desk/set-topic-on-back", ({ state }, { topic: shown }) =>
  tabOf(state.topic) === ":back" ? { "apply-ops": [setAt([":topic"], shown)] } : undefined,
);

handle(":desk/resolve-topic", ({ state, text }): Effects | undefined => {
  const id = topicProjectId(state.topic);
  if (!id) return undefined;
  const isListed = state.desk?.["project-ids"]?.includes(id);
  const folderId = state.topic?.[0] === ":desk/project-folder" ? state.topic[2] : undefined;
  const folderIds = getIn(state, [":projects", id, ":folder-ids"]);
  if (isListed && (!folderId || (Array.isArray(folderIds) && folderIds.includes(folderId))))
    return { "apply-ops": setDeskState({ "pending-topic": null }) };
  // If only the folder is missing, its project opens without a message. If the project isn't
  // listed, the projects tab opens with the warning.
  const nearest = isListed ? topic(":desk", ":projects", id) : topic(":desk", ":projects");
  const message = text(
    "desk/project-closed",
    "This project was deleted, or it isn't shared with you any more.",
  );
  // "pending-topic" is set again, not cleared, because `enter` derives "replace?" from it when the
  // transition to `nearest` runs.
  return {
    // The missing page gives its place in the browser's history to the next one.
    "apply-ops": setDeskState({ "pending-topic": state.topic ?? null }),
    dispatch: [
      event(":transition", { topic: nearest }),
      ...(isListed ? [] : [event(":notifications/show", { kind: ":warn", message })]),
    ],
  };
});
