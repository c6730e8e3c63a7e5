import { type Dict, dict, equal, type Keyword, setIn } from "@model/data";
import { applyPathOperations } from "@model/operations/applying/path-operations";
import type { PathOperation } from "@model/operations/types";
import { appName } from "@model/product/build";
import { errorNotice } from "../errors/error-notice";
import { log } from "../errors/log";
import type { Effects } from "../loop/effects";
import { type AppEvent, event, type HandlerContext, handle } from "../loop/events";
import { mergeEffects } from "../loop/merge-effects";
import { withoutSecrets } from "../loop/recorded-events";
import { isTextThere } from "../state/accessors";
import { urlTarget } from "../state/initial-state";
import { setAt } from "../state/set-at";
import type { State } from "../state/state";
import { isOauthConsentTopic, type Topic, type Transition, topic, topicMethod } from "./topics";

const NAMESPACE = "editor.events.core";

declare module "../loop/events" {
  interface Events {
    /** The screen is there that the writer asked for, and left before it came. */
    ":transition/offer": Transition;
    /**
     * For the draft in which an answer was asked for. Whoever has left that is offered to go back, and gets it whenever
     * they come there.
     */
    ":transition/answer": { readonly topic: Topic; readonly then: AppEvent };
    /** The desktop host tells which drafts its other windows show. */
    ":transition/drafts-elsewhere": { readonly ids: readonly string[] };
  }
}

declare module "../state/state" {
  interface State {
    /** What answers do in drafts that weren't open as they came. */
    readonly "waiting-answers"?: Dict<Topic, readonly AppEvent[]>;
  }
  interface EnvInfo {
    readonly "drafts-elsewhere"?: readonly string[];
  }
  interface EditState {
    /** How the current topic is being entered; only the methods of topics get to see it. */
    readonly transition?: {
      readonly "forced?"?: boolean | undefined;
      readonly "init?"?: boolean | undefined;
      readonly "no-cache?"?: boolean | undefined;
    };
    /** The window was opened for one topic, which no later start should return to. */
    readonly "ephemeral-window?"?: boolean;
  }
}

const isDesk = (value: Topic | null | undefined): value is Topic =>
  // Older clients called the desk ":scripts", and a stored topic may still say so.
  value?.[0] === ":desk" || (value?.[0] as string | undefined) === ":scripts";

/** Only the desktop host can open a window, or bring forward the one that shows a draft. */
function isForHost({ topic: open, "env-info": info }: State, target: Topic, payload: Transition): boolean {
  if (!info?.["desktop?"] || payload["app-ok?"]) return false;
  if (payload["init?"] || payload["new-window?"]) return true;
  const isElsewhere = target?.[0] === ":drafts" && info["drafts-elsewhere"]?.includes(target[1]);
  return Boolean(isElsewhere) && !equal(target, open);
}

const tagOf = (payload: Transition, asksHost: boolean): string => {
  if (payload["init?"]) return "(init)";
  if (payload["force?"]) return "(force)";
  if (asksHost) return "(app-check)";
  return payload["app-ok?"] ? "(app-ok)" : "";
};

const storedAsLast = (target: Topic): Effects => ({ storage: { items: dict([["last-topic", target]]) } });

/** Back must not lead to the form of a login that is done. */
const hasSignedIn = ({ topic: left, "current-account": account }: State): boolean =>
  (left?.[0] === ":login" || left?.[0] === ":signup") && Boolean(account?.id);

function enter(context: HandlerContext, methodState: State, target: Topic, payload: Transition): Effects {
  const { state } = context;
  const method = topicMethod(target[0], "transition");
  if (!method) throw new Error(`The topic ${target[0]} can't be entered`);
  const isFirst = payload["init?"];
  const left = isFirst ? undefined : topicMethod(state.topic?.[0], "exit")?.(methodState, target, context);
  const entered = method(applyPathOperations(methodState, left?.["reset-ops"] ?? []), target as never);
  const path = entered["set-browser-path"];
  const pointer = payload["pointer-position"];
  // A new window has it in its address.
  const query = new URLSearchParams(payload["url-query"]);
  const place = query.size > 0 ? urlTarget(dict([...query]), undefined) : undefined;
  const operations: readonly PathOperation[] = [
    setAt([":previous-topic"], state.topic ?? null),
    setAt([":topic"], target),
    ...(place ? [setAt([":url-target"], place)] : []),
    ...(pointer ? [setAt([":desk/state", ":pointer-position"], pointer)] : []),
  ];
  // Another tab may have signed in anew before this one is signed out, and the next page starts with its login.
  const isForReturn = !isOauthConsentTopic(target) && target[0] !== ":login";
  const isRemembered = isForReturn && !state.edit?.["ephemeral-window?"];
  const mustTellHost = Boolean(state["env-info"]?.["desktop?"]) && !payload["app-ok?"];
  return mergeEffects(
    { "set-title": appName },
    left,
    path && (isFirst || hasSignedIn(state))
      ? { ...entered, "set-browser-path": { ...path, "replace?": true } }
      : entered,
    {
      dispatch: [...(payload.dispatch ?? []), event(":transition/done")],
      "apply-ops": operations,
      "host/events": mustTellHost && [[":transition", { topic: target, "app-ok?": true }]],
    },
    isRemembered ? storedAsLast(target) : undefined,
    payload.then ? { "dispatch-after": [payload.then] } : undefined,
  );
}

const workplaces: ReadonlySet<Keyword> = new Set([
  ":desk",
  ":desk/project-folder",
  ":drafts",
  ":merge",
  ":reviews",
  ":revisions",
  ":revisions/hub",
  ":snapshots",
  ":snapshots/compare",
  ":snapshots/compare-current",
]);

handle(":transition/offer", ({ state, text }, payload) => {
  const { topic: target } = payload;
  const open = event(":transition", payload);
  // Who signs in is led from screen to screen.
  if (!workplaces.has(target[0]) || !workplaces.has(state.topic?.[0] ?? ":none"))
    return { "dispatch-after": [open] };
  // Nobody needs to be told of the desk's lists, nor of where they are.
  if ((isDesk(target) && target.length < 3) || equal(target, state.topic))
    return { dispatch: payload.dispatch ?? [] };
  // The newest takes the place of others, and stays until the writer has the time for it.
  const notice = {
    "notification-id": ":transition/offer",
    "disappear-after": null,
    kind: ":success",
    message: text("transition/ready", "What you were waiting for is ready."),
    button: { label: text("open", "Open"), event: open },
  } as const;
  return { dispatch: [event(":notifications/show", notice)] };
});

handle(":transition/answer", ({ state }, { topic, then }) => {
  if (isTextThere(state, topic)) return { dispatch: [then] };
  return {
    "apply-ops": [{ p: [":waiting-answers", topic], push: then }],
    dispatch: [event(":transition/offer", { topic })],
  };
});

handle(":transition/drafts-elsewhere", (_, { ids }) => ({
  "apply-ops": [setAt([":env-info", ":drafts-elsewhere"], ids)],
}));

// Tours wait for this event; it does nothing by itself.
handle(":transition/done", () => {});

handle(":transition", (context, payload) => {
  const { state } = context;
  const previous = state["previous-topic"];
  const target = payload["back?"] && isDesk(previous) ? previous : payload.topic;
  const asksHost = isForHost(state, target, payload);
  log.debug(
    NAMESPACE,
    "ts",
    withoutSecrets(state.topic),
    "->",
    withoutSecrets(target),
    tagOf(payload, asksHost),
  );

  if (target?.[0] === ":drafts" && !target[1]) {
    log.warn(NAMESPACE, "A draft without an id", withoutSecrets(payload));
    return {
      dispatch: [
        errorNotice(context.text("drafts/no-id", "Failed to load Draft")),
        // A window that has just opened would stay empty.
        payload["init?"]
          ? event(":transition", { topic: topic(":desk"), "init?": true })
          : event(":desk/fetch", { "force?": true }),
      ],
    };
  }
  if (asksHost)
    return {
      "host/events": [[":transition", { ...payload, topic: target, "back?": false }]],
      // At once, as in a browser: what is told until the host answers would go with the old screen.
      "dispatch-after": payload["leaves?"] ? [event(":transition", { topic: topic(":desk") })] : [],
    };

  // An address may name any kind; one that this build doesn't know must not end in a crash.
  if (!target || (!topicMethod(target[0], "transition") && target[0] !== ":desk")) {
    log.warn(NAMESPACE, "Unknown topic", target?.[0]);
    return { dispatch: [event(":transition", { ...payload, topic: topic(":desk"), "back?": false })] };
  }

  const flags = {
    "forced?": payload["force?"],
    "init?": payload["init?"],
    "no-cache?": payload["no-cache?"],
  };
  const methodState = setIn(state, [":edit", ":transition"], flags);
  if (payload["new-window?"]) {
    const path = topicMethod(target[0], "transition")?.(methodState, target as never)?.["set-browser-path"]
      ?.path;
    return path === undefined
      ? undefined
      : { "open-url": { target: "_blank", href: path + (payload["url-query"] ?? "") } };
  }
  const isAsked = payload["init?"] || payload["force?"] || payload["app-ok?"];
  if (isAsked || !equal(target, state.topic)) return enter(context, methodState, target, payload);
  return payload.then ? { "dispatch-after": [payload.then] } : undefined;
});
