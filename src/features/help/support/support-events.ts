/*
 * Runs the support panel: opening and closing it, turning its pages, loading the articles and
 * sending a message. The open flag and the articles lie in the edit state, while page, title, body
 * and problem are interface settings. The events that open the panel at a page go through one
 * helper, which toggles a closed panel and only changes the settings of an open one. Fetching and
 * sending go out as mutations, and their answers come back as a second event that stores the
 * articles or closes the panel.
 */
import {
  reportedEnvironment,
  type SupportAnswer,
  type SupportRequest,
  supportNotice,
} from "@client/core/errors/crash-events";
import type { Effects } from "@client/core/loop/effects";
import { event, type HandlerContext, handle } from "@client/core/loop/events";
import { action } from "@client/core/records/mutations";
import { isUiToggled, uiSetting } from "@client/core/state/accessors";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { query } from "@client/core/views/queries";
import { helpPath } from "@model/help/articles";
import { appName } from "@model/product/build";
import { serviceFacts } from "@model/product/service-facts";
import { isProblem, problems, translated } from "./problems";

export type HelpEntry = {
  readonly title: string;
  readonly href: string;
  /** Its name in the outline set. */
  readonly icon?: string;
  /** Searched, but not shown. */
  readonly description?: string;
};

type SupportPage = ":search" | ":problem" | ":debug";

declare module "@client/core/state/state" {
  interface EditState {
    readonly "support/articles"?: readonly HelpEntry[];
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":support/knowledge-base": () => { readonly articles: readonly HelpEntry[] };
    ":support/send-message": (request: SupportRequest) => SupportAnswer;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":support/articles": () => readonly HelpEntry[] | undefined;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Opens or closes the panel; what is given is only for opening. */
    ":support/toggle": {
      readonly page?: SupportPage;
      readonly title?: string;
      readonly body?: string;
    } | null;
    /** These three never close it. */
    ":support/open": null;
    ":support/contact": { readonly title?: string };
    ":desk/activate-support": null;
    ":support/fetch-knowledge-base": null;
    ":support/set-knowledge-base": {
      readonly articles?: readonly HelpEntry[];
      readonly "continue-event"?: AppEvent;
    };
    ":support/reset-search": null;
    ":support/open-help-guides": null;
    /** Closes the panel only when there is a board to go to. */
    ":support/request-feature": null;
    ":support/send-message": null;
    ":support/sent-message": SupportAnswer;
  }
}

query(":support/articles", () => [":edit", ":support/articles"]);

export const SEARCH_ID = "support-search";

const isOpen = (state: State): boolean => Boolean(state.edit?.sidebar?.["support-open?"]);
/**
 * Has to write the same place that isOpen reads.
 */
const flag = (set: boolean) => setAt([":edit", ":sidebar", ":support-open?"], set);
const fetchArticles: Effects["mutate"] = [
  { action: action(":support/knowledge-base"), then: event(":support/set-knowledge-base", {}) },
];

// Opening resets the four settings before it writes the given ones; in the other order the reset
// would wipe them. Closing leaves the settings as they are, since the next opening clears them.
handle(":support/toggle", ({ state }, given) => {
  const opens = !isOpen(state);
  // These names become the names of the settings: title ends up in :support/title. Only undefined
  // is left out, so an empty string is written.
  const values = Object.entries({ page: given?.page, title: given?.title, body: given?.body });
  return {
    "apply-ops": [flag(opens)],
    mutate: opens && fetchArticles,
    "dispatch-after": [
      event(":ui/mark-seen", { item: ":support/opened" }),
      ...(opens
        ? [
            event(":ui/reset-values", {
              settings: [":support/page", ":support/title", ":support/body", ":support/problem"],
            }),
          ]
        : []),
      ...values.flatMap(([name, value]) =>
        value === undefined ? [] : [event(":ui/set-value", { setting: `:support/${name}`, value })],
      ),
    ],
  };
});

/** Turns to a page of the panel, whether or not it is open. */
const show = (state: State, page: SupportPage, title?: string): Effects => ({
  dispatch: isOpen(state)
    ? [
        ...(title === undefined
          ? []
          : [
              event(":ui/set-value", { setting: ":support/title", value: title }),
              event(":ui/set-value", { setting: ":support/problem" }),
            ]),
        event(":ui/set-value", { setting: ":support/page", value: page }),
      ]
    : [event(":support/toggle", { page, ...(title === undefined ? {} : { title }) })],
});

// No title is passed, so in an open panel the text already searched for stays.
handle(":support/open", ({ state }) => show(state, ":search"));
// A title also drops the chosen problem, which would otherwise decide the title of the request. In
// a panel open on ":account", a contact titled "Snow" leaves "Snow" and no problem.
handle(":support/contact", ({ state }, { title }) => show(state, ":problem", title));
handle(":desk/activate-support", ({ state }) => show(state, ":debug"));

// With a board the panel is toggled, not set to closed, so this event has to come from the open
// panel. Without one it is left as it is.
handle(":support/request-feature", ({ state }) => ({
  dispatch: [
    event(":open-feature-requests"),
    ...(serviceFacts(state["extra-data"])["feature-requests?"] ? [event(":support/toggle")] : []),
  ],
}));

handle(":support/fetch-knowledge-base", () => ({ mutate: fetchArticles }));

// An answer without articles is stored as an empty list. Left undefined, it would look to the
// search as if nothing had been fetched, and it would ask again.
handle(":support/set-knowledge-base", (_, { articles = [], "continue-event": next }) => ({
  "apply-ops": [setAt([":edit", ":support/articles"], articles)],
  "dispatch-after": next ? [next] : [],
}));

// The search field gets its text as a default value, so resetting the setting may not change what
// stands in it; the second event empties the input itself and puts the focus there.
handle(":support/reset-search", () => ({
  "dispatch-after": [
    event(":ui/reset-values", { settings: [":support/title"] }),
    event(":ui.input/set-value", { "element-id": SEARCH_ID, "focus?": true }),
  ],
}));

handle(":support/open-help-guides", () => ({
  dispatch: [event(":open-link", { "backend-path": helpPath(), target: "_blank" })],
}));

/**
 * Gives the written text alone unless the problem is the script and access was granted. Then the
 * statement follows and, while a draft is the topic, its id, with a blank line between the parts.
 * The statement is in English whatever language the reader saw at the checkbox.
 */
function messageOf(state: State, isAboutScript: boolean): string {
  const written = String(uiSetting(state, ":support/body") ?? "");
  if (!isAboutScript || !isUiToggled(state, ":support/grant-access?")) return written;
  const draftId = state.topic?.[0] === ":drafts" ? state.topic[1] : undefined;
  return [
    written,
    `I hereby grant the ${appName} development team access to my script for debugging purposes. Access is granted temporarily (for the duration necessary to resolve my issue) and confidentially (all developers who are  granted access must be under an NDA).`,
    ...(draftId ? [` Branch ID: ${draftId}`] : []),
  ].join("\n\n");
}

/**
 * A chosen problem decides the title whatever was typed, and makes the request urgent: with
 * "searched for this" in the field, ":billing" sends "Billing Issue". Without a problem the typed
 * title is sent, or null if it isn't a string.
 */
function requestOf({ state, text }: Pick<HandlerContext, "state" | "text">): SupportRequest {
  const chosen = uiSetting(state, ":support/problem");
  // Settings hold values of unknown type, so the key is checked before it is used to look up the
  // words.
  const problem = isProblem(chosen) ? chosen : undefined;
  const title = uiSetting(state, ":support/title");
  return {
    topic: state.topic,
    title: problem ? translated(text, problems[problem].request) : typeof title === "string" ? title : null,
    body: messageOf(state, problem === ":script"),
    "env-info": reportedEnvironment(state),
    "urgent?": problem !== undefined,
  };
}

handle(":support/send-message", (context) => ({
  mutate: [
    {
      action: action(":support/send-message", requestOf(context)),
      then: event(":support/sent-message", {}),
    },
  ],
}));

// The flag is set to false and not toggled, so an answer that arrives after the panel was closed
// doesn't open it again.
handle(":support/sent-message", (_, answer) => ({
  "apply-ops": [flag(false)],
  "dispatch-after": [
    event(":ui/reset-values", { settings: [":support/title", ":support/body", ":support/problem"] }),
  ],
  dispatch: [supportNotice(answer)],
}));
