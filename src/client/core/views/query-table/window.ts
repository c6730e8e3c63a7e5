/*
 * Declares and registers queries about what surrounds the document, such as the window, the
 * connection, the menus and the current topic. Those in the table read one place of the state; the
 * ones after it are derived from the answers to `:topic` or `:app`. Registration happens as the
 * module loads, so that must come before a lookup.
 */
import type { Topic, TopicKind, TopicOf } from "../../routes/topics";
import type { AlertBar } from "../../start/page-inputs";
import type { EditState } from "../../state/state";
import { query, question } from "../queries";
import { pathQueries } from "./path-queries";

export type AppUpdate = {
  readonly "forced?"?: boolean;
  readonly "recommended?"?: boolean;
  readonly reason?: string | null;
  readonly percent?: number;
  readonly "ready?"?: boolean;
  /** The writer asked for the search. */
  readonly "user-check?"?: boolean;
};

/**
 * The field is optional: a state without it makes `:app-update` answer undefined.
 */
declare module "../../state/state" {
  interface State {
    readonly "app-update"?: AppUpdate;
  }
}

/**
 * These answer types are promises to the callers. The table below accepts any path for an id, so a
 * path to the wrong place still compiles.
 */
declare module "../queries" {
  interface Queries {
    ":topic": () => Topic | undefined;
    ":topic/draft?": () => boolean;
    ":topic/write?": () => boolean;
    ":review?": () => boolean;
    ":review-or-pre?": () => ":reviews" | ":reviews-pre" | null;
    ":oauth-idp/params": () => TopicOf<":oauth-idp/authorize">[1] | null;
    /** The flavour's id. */
    ":app": () => string;
    ":plumetta?": () => boolean;
    ":window/dimensions": () => readonly [width: number, height: number] | undefined;
    ":window/narrow?": () => boolean | undefined;
    ":connected?": () => boolean | undefined;
    ":db/ready?": () => boolean | undefined;
    /** The login ends with the browser, and nothing stays on this device. */
    ":tab-storage?": () => boolean | undefined;
    ":app-update": () => AppUpdate | undefined;
    ":extra-data": () => unknown;
    ":storage-status": () => unknown;
    ":crash": () => unknown;
    ":alert-bar": () => AlertBar | null | undefined;
    ":standby/active?": () => boolean | undefined;
    ":mutation-status": (key: unknown) => unknown;
    ":ui/spinner": () => unknown;
    ":expand-hover?": () => boolean | undefined;
    ":settings-menu": () => EditState["settings-menu"];
    ":top-menu": () => unknown;
    ":top-menu/show?": () => boolean | undefined;
    ":view-menu/open?": () => boolean | undefined;
    ":nav/support-open?": () => boolean | undefined;
    ":nag-bar": () => unknown;
  }
}

// Places may lie inside each other: replacing `:show?` below `:top-menu` gives the menu a new
// value too, so readers of either are affected.
pathQueries({
  ":topic": [":topic"],
  ":app": [":env-info", ":app"],
  ":window/dimensions": [":env-info", ":window", ":dimensions"],
  ":window/narrow?": [":env-info", ":window", ":narrow?"],
  ":connected?": [":env-info", ":channel", ":connected?"],
  ":db/ready?": [":env-info", ":db", ":db-open?"],
  ":tab-storage?": [":env-info", ":storage", "use-session-storage"],
  ":app-update": [":app-update"],
  ":extra-data": [":extra-data"],
  ":storage-status": [":storage"],
  ":crash": [":crash"],
  ":alert-bar": [":edit", ":alert-bar"],
  ":standby/active?": [":edit", ":standby", ":active?"],
  ":mutation-status": (key) => [":edit", ":mutations", key as string],
  ":ui/spinner": [":ui", ":spinner"],
  ":expand-hover?": [":edit", ":expand-hover?"],
  ":settings-menu": [":edit", ":settings-menu"],
  ":top-menu": [":edit", ":top-menu"],
  ":top-menu/show?": [":edit", ":top-menu", ":show?"],
  ":view-menu/open?": [":edit", ":view-menu", ":open?"],
  ":nav/support-open?": [":edit", ":sidebar", ":support-open?"],
  ":nag-bar": [":edit", ":nag-bar"],
});

// Also false while the state holds no flavour.
query(":plumetta?", () => ({ inputs: [question(":app")], derive: (app: string) => app === "plumetta" }));

/**
 * Makes the spec of a yes-or-no query for one kind of topic.
 */
const isTopic = (kind: TopicKind) => () => ({
  inputs: [question(":topic")],
  // Without a topic this compares undefined with the kind, which gives false, never undefined.
  derive: (topic: Topic | undefined) => topic?.[0] === kind,
});
query(":topic/draft?", isTopic(":drafts"));
query(":topic/write?", isTopic(":drafts"));
query(":review?", isTopic(":reviews"));

query(":review-or-pre?", () => ({
  inputs: [question(":topic")],
  // Hands on the kind itself, so that callers can tell the two apart; `:drafts` or no topic gives
  // null.
  derive: (topic: Topic | undefined) =>
    topic?.[0] === ":reviews" || topic?.[0] === ":reviews-pre" ? topic[0] : null,
}));

query(":oauth-idp/params", () => ({
  inputs: [question(":topic")],
  // The comparison also narrows the topic's type, so its second element is known to belong to this
  // kind.
  derive: (topic: Topic | undefined) => (topic?.[0] === ":oauth-idp/authorize" ? topic[1] : null),
}));
