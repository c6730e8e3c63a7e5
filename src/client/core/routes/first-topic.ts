import { type Dict, dict, getIn, isTruthy, type Keyword, keywordOf, lookup } from "@model/data";
import { component } from "../loop/components";
import { event } from "../loop/events";
import { pageInputs } from "../start/page-inputs";
import { decodedUri } from "./addresses";
import { receivedTopic, type Topic, topic } from "./topics";

declare module "../loop/components" {
  interface Components {
    /** The screen that the window shows first. */
    readonly ":editor.system/topic": Topic | undefined;
  }
}

export interface FirstTopicInputs {
  /** The stored account; its fields are read as the service sent them. */
  readonly account?: unknown;
  readonly path: string;
  /** In our own apps the address says nothing about the screen. */
  readonly isApp?: boolean;
  readonly isDesktop?: boolean;
  readonly urlFragment?: unknown;
  readonly extraData?: unknown;
  readonly queryParams?: Dict<string, string>;
  readonly lastTopic?: unknown;
  readonly hasLoggedIn?: unknown;
  /** By draft. */
  readonly guestTokens?: unknown;
  /** Every guest account's own. */
  readonly guestAccountTokens?: unknown;
}

interface FirstTopic {
  readonly topic: Topic | undefined;
  /** The address needs an account that isn't there: what the last one left must go. */
  readonly "force-logout?"?: boolean;
  /** The address is the link to a template. */
  readonly "share-id"?: string;
}

const signedOutPaths = ["try", "welcome", "invites", "signup", "oauth", "beta", "login"];
const openPaths = [...signedOutPaths, "reviews", "collaborate"];
const oauthNames = ["response_type", "scope", "state", "redirect_uri", "client_id"];

function isOnboardingUnfinished(account: unknown): boolean {
  const field = (...path: readonly Keyword[]) => getIn(account, path);
  // A guest has neither an address nor a password to set up.
  if (!isTruthy(field(":id")) || isTruthy(field(":info", ":guest?"))) return false;
  const hasPassword = field(":has-password?");
  return (
    !isTruthy(field(":confirmed-at")) ||
    (!isTruthy(field(":set-up?")) && !isTruthy(field(":settings", ":counter", ":onboarding-done"))) ||
    hasPassword === false ||
    hasPassword === null
  );
}

/** A topic that was stored or sent; anything else counts as none. */
const asTopic = (value: unknown): Topic | undefined =>
  Array.isArray(value) && typeof value[0] === "string" && value[0].startsWith(":")
    ? receivedTopic(value[0] as Keyword, ...value.slice(1))
    : undefined;

export function firstTopic(inputs: FirstTopicInputs): FirstTopic {
  const { account, extraData } = inputs;
  const isSignedIn = isTruthy(getIn(account, [":id"]));
  const mustOnboard = isOnboardingUnfinished(account);

  const fallback = (): Topic => {
    if (mustOnboard) return topic(":welcome", null);
    if (isSignedIn) {
      const ofWindow = inputs.isDesktop ? asTopic(getIn(inputs.urlFragment, [":topic"])) : undefined;
      return ofWindow ?? asTopic(inputs.lastTopic) ?? topic(":desk");
    }
    return isTruthy(inputs.hasLoggedIn) || inputs.isDesktop ? topic(":login") : topic(":signup");
  };
  if (inputs.isApp) return { topic: fallback() };

  const redirect = getIn(extraData, [":redirect-to"]);
  const path = inputs.path === "/continue" && typeof redirect === "string" ? redirect : inputs.path;
  const pieces = path.replace(/^\//, "").split("/");
  const [first = "", s2, s3, s4, r1, ...others] = pieces.map((piece) => piece || undefined);
  const r2 = others.filter(isTruthy).join("/") || undefined;
  const go = (kind: Keyword, ...elements: readonly unknown[]): FirstTopic => ({
    topic: receivedTopic(kind, ...elements.map((element) => element ?? null)),
  });

  if (first === "oauth" && s2 === "authorize") {
    const given = oauthNames.map((name) => [name, lookup(inputs.queryParams, name)] as const);
    return go(":oauth-idp/authorize", dict(given.filter(([, value]) => value !== undefined)));
  }
  if (first === "collaborate") return go(":collaborate", s2);
  if (first === "template" && s2) {
    const screen = mustOnboard ? go(":welcome", null) : go(isSignedIn ? ":desk" : ":login");
    return { ...screen, "share-id": s2 };
  }
  // Each link that a guest follows has an account of its own.
  if (first === "drafts" && s2 && (!isSignedIn || isTruthy(getIn(account, [":info", ":guest?"])))) {
    const token = getIn(inputs.guestTokens, [s2]);
    const ownToken = isSignedIn && getIn(inputs.guestAccountTokens, [getIn(account, [":id"]) as string]);
    if (isTruthy(token) && token !== ownToken) return go(":collaborate", token);
  }
  const comesFromProvider =
    !isSignedIn && isTruthy(getIn(extraData, [":authenticated?"])) && first !== "reviews" && s3 !== "reviews";
  if (first === "sso" || first === "oauth" || comesFromProvider)
    return go(isSignedIn ? ":desk" : ":session/oauth");
  if (first === "welcome") return go(":welcome", s2);
  if (!isSignedIn && first === "invites") return go(":invites", s2);
  if (mustOnboard) return go(":welcome", null);
  if (first === "" || first === "continue") return { topic: fallback() };
  if (!isSignedIn && !openPaths.includes(first)) return { topic: topic(":login"), "force-logout?": true };
  if (isSignedIn && signedOutPaths.includes(first)) return go(":desk", s2 ?? null);
  if (isSignedIn && first === "documents" && s2 === "create")
    return go(":quick-create", decodedUri(pieces.slice(2).join("/")));
  if (s3 === "compare_current") return go(":snapshots/compare-current", s4, s2);
  if (s3 === "snapshots")
    return r1 === "compare" ? go(":snapshots/compare", s4, s2, r2) : go(":snapshots", s4, s2);
  if (s3 === "revisions") return s4 ? go(":revisions", s4, s2) : go(":revisions/hub", s2);
  if (first === "reviews" && s2) return go(":reviews-pre", s2);
  if (s3 === "reviews" && s4) return go(":reviews", s4, s2);
  if (first === "beta") return go(":signup", s2);
  if (first === "admin") {
    if (!isTruthy(getIn(account, [":admin?"]))) return { topic: fallback() };
    return s2 === "compare" ? go(":admin/compare") : { topic: undefined };
  }
  if (first === "desk" && s2 === "projects" && s4 === "folders" && r1)
    return go(":desk/project-folder", s3, r1);
  if (!s2) return go(first === "template" ? ":desk" : keywordOf(first));
  return s3 ? go(keywordOf(first), s2, s3) : go(keywordOf(first), s2);
}

component(":editor.system/topic", {
  uses: [":main-events", ":editor.system/storage", ":initial-account"],
  start(parts, { window }) {
    const page = pageInputs(window);
    const { startData, guestTokens } = parts[":editor.system/storage"];
    const found = firstTopic({
      ...page,
      isApp: page.isDesktop || page.isIos,
      account: parts[":initial-account"],
      lastTopic: lookup(startData, "last-topic"),
      hasLoggedIn: lookup(startData, "has-logged-in"),
      guestTokens,
      guestAccountTokens: parts[":editor.system/storage"].readLocal("guest-account-tokens"),
    });
    if (found["force-logout?"]) parts[":main-events"].put(event(":logout", { "force?": true }));
    const shareId = found["share-id"];
    if (shareId) parts[":main-events"].put(event(":templates/accept", { "share-id": shareId }));
    return found.topic;
  },
});
