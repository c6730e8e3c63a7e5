import { event, handle } from "@client/core/loop/events";
import { afterChangesOf } from "@client/core/loop/path-watchers";
import { action } from "@client/core/records/mutations";
import {
  displayTitle,
  editedAt,
  editedScriptId,
  type Script,
  type ScriptId,
} from "@client/core/records/script-records";
import { onTopic } from "@client/core/routes/topics";
import { uiSetting } from "@client/core/state/accessors";
import type { Account } from "@client/core/state/account";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { minutes } from "@client/core/views/numbers";
import { query, question } from "@client/core/views/queries";
import { wasShown } from "@features/drafts/session";
import { equal, getIn, lookup, values } from "@model/data";
import {
  type Challenge,
  challengeDate,
  type Days,
  emptyDays,
  mergeDays,
  recordDay,
  type Summary,
  summaryOf,
} from "@model/modes/challenge";
import { roleAllows } from "@model/sharing/rights";

/** What this window has counted; `of` names the account, script and month. */
type LocalDays = { readonly of: string; readonly days: Days };

export type Stat = "words" | "words-total" | "days-in-a-row";

declare module "@client/core/state/state" {
  interface State {
    readonly nanowrimo?: Challenge;
    readonly "nanowrimo/days"?: LocalDays | null;
  }
}

declare module "@features/desk/desk-state" {
  interface DeskState {
    /** The script that is being made is for the challenge. */
    readonly "nanowrimo/new-script"?: { readonly "creating?": boolean } | null;
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":nanowrimo": () => Challenge | undefined;
    ":nanowrimo/days": () => LocalDays | null | undefined;
    /** For documents, in November; for staff always. */
    ":nanowrimo/offered?": () => boolean;
    ":nanowrimo/summary": () => Summary;
  }
}

declare module "@client/core/records/mutations" {
  interface Mutations {
    ":nanowrimo/set-script": (params: { readonly "script-id": ScriptId }) => object;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    ":nanowrimo/record-words": null;
    ":nanowrimo/choose-script": null;
    ":nanowrimo/choose-script-confirm": null;
    ":nanowrimo/create-script": null;
    ":nanowrimo/mark-script": { readonly "script-id": ScriptId };
    /** Opens the social network's page with today's figure. */
    ":nanowrimo/tweet": { readonly stat: `:${Stat}` };
  }
}

type Known = {
  readonly account: Account | null | undefined;
  readonly challenge: Challenge | undefined;
  readonly local: LocalDays | null | undefined;
};

const dateFor = (account: Known["account"], now: number) =>
  challengeDate(now, getIn(account?.settings, [":schedule", ":tz-offset"]));

function mergedDays({ account, challenge, local }: Known, now: number) {
  const { month, index, length } = dateFor(account, now);
  const of = `${account?.id} ${challenge?.["script-id"]} ${month}`;
  const theirs = challenge?.month === month ? challenge.days : emptyDays(length);
  return { of, index, days: mergeDays(theirs, local?.of === of ? local.days : []) };
}

const knownIn = (state: State): Known => ({
  account: state["current-account"],
  challenge: state.nanowrimo,
  local: state["nanowrimo/days"],
});

query(":nanowrimo", () => ({ remote: question(":nanowrimo"), path: [":nanowrimo"], "max-age": minutes(1) }));
query(":nanowrimo/days", () => [":nanowrimo/days"]);

query(":nanowrimo/offered?", () => ({
  inputs: [question(":plumetta?"), question(":current-account")],
  derive: (isDocument: boolean, account: Known["account"]) =>
    Boolean(
      isDocument && account?.id && (account["admin?"] || dateFor(account, Date.now()).isChallengeMonth),
    ),
}));

query(":nanowrimo/summary", () => ({
  inputs: [question(":current-account"), question(":nanowrimo"), question(":nanowrimo/days")],
  derive: (account: Known["account"], challenge: Known["challenge"], local: Known["local"]) => {
    const { days, index } = mergedDays({ account, challenge, local }, Date.now());
    return summaryOf(days, index);
  },
  "check-equals?": true,
}));

afterChangesOf([[":edit", ":analysis", ":word-count"]], event(":nanowrimo/record-words"));

handle(":nanowrimo/record-words", ({ state, now }) => {
  const { analysis, draft } = state.edit ?? {};
  const scriptId = state.nanowrimo?.["script-id"];
  const isCounted = scriptId && scriptId === editedScriptId(state) && draft?.master;
  if (!isCounted || state.topic?.[0] !== ":drafts" || analysis?.["total-lines"] === undefined) return;
  const { of, index, days } = mergedDays(knownIn(state), now);
  const set = { of, days: recordDay(days, index, analysis["word-count"] ?? 0) };
  return equal(set, state["nanowrimo/days"]) ? undefined : { "apply-ops": [setAt([":nanowrimo/days"], set)] };
});

/** Each day's work for the month's challenge is kept as a snapshot. */
onTopic(":drafts", {
  exit(state, next) {
    const scriptId = state.nanowrimo?.["script-id"];
    const isDue = scriptId && scriptId === editedScriptId(state) && !state.edit?.["readonly?"];
    return { backend: isDue && wasShown(state, next) ? [[":snapshots/create", { topic: state.topic }]] : [] };
  },
});

const chosenSetting = ":nanowrimo/chosen-script";
const create = event(":nanowrimo/create-script");

function recentScripts(state: State): readonly Script[] {
  const listed = [...values(state["scripts/stale"])].filter(({ id }) => !lookup(state.scripts, id ?? "")?.id);
  return [...values(state.scripts), ...listed]
    .filter((script) => script !== null)
    .filter((script) => script.id && !script["archived?"] && !script["deleted-at"])
    .filter((script) => roleAllows(script.role, ":nanowrimo/set-script"))
    .sort((a, b) => editedAt(b) - editedAt(a))
    .slice(0, 5);
}

handle(":nanowrimo/choose-script", ({ state, text }) => {
  const scripts = recentScripts(state);
  if (scripts.length === 0) {
    const message = text("nanowrimo/create-question", "Do you want to create a new document for NaNoWriMo?");
    return {
      dispatch: [event(":ui.prompt/open", { message, "ok-label": text("create", "Create"), then: create })],
    };
  }
  const choice = event(":ui.prompt/open", {
    message: text("nanowrimo/choose-title", "Choose your document to mark as NaNoWriMo"),
    info: text(
      "nanowrimo/choose-info",
      "You can also do this on the desk by clicking on the '...' menu in a document. This can always be changed later the same way.",
    ),
    "value-key": chosenSetting,
    select: {
      "none-label": text("nanowrimo/choose-document", "Choose a document"),
      "disallow-blank?": true,
      items: scripts.map((script) => [displayTitle(script, text), script.id] as const),
    },
    buttons: [{ label: text("nanowrimo/create-document", "Create a new document"), event: create }],
    "ok-label": text("choose", "Choose"),
    then: event(":nanowrimo/choose-script-confirm"),
  });
  return { dispatch: [choice] };
});

handle(":nanowrimo/choose-script-confirm", ({ state }) => {
  const id = uiSetting(state, chosenSetting);
  return typeof id === "string"
    ? { dispatch: [event(":nanowrimo/mark-script", { "script-id": id })] }
    : undefined;
});

handle(":nanowrimo/create-script", () => ({
  "apply-ops": [setAt([":desk/state", ":nanowrimo/new-script"], { "creating?": true })],
  dispatch: [event(":scripts/new", {})],
}));

handle(":nanowrimo/mark-script", ({ text }, { "script-id": id }) => ({
  "apply-ops": [setAt([":nanowrimo/days"], null)],
  mutate: [
    {
      action: action(":nanowrimo/set-script", { "script-id": id }),
      "on-error": event(":notifications/show", {
        kind: ":error",
        message: text("nanowrimo/marking-failed", "Error marking as NaNoWriMo"),
      }),
    },
  ],
}));

const figures = {
  ":words": ["words", "words today"],
  ":words-total": ["words-total", "words"],
  ":days-in-a-row": ["days-in-a-row", "days in a row"],
} as const;

handle(":nanowrimo/tweet", ({ state, now }, { stat }) => {
  const { "share-url": address, "share-via": via } = state.nanowrimo ?? {};
  if (!address) return;
  const { days, index } = mergedDays(knownIn(state), now);
  const [figure, unit] = figures[stat];
  const link = new URL(address);
  link.searchParams.set("text", `${summaryOf(days, index)[figure]} ${unit}`);
  link.searchParams.set("hashtags", "nanowrimo");
  if (via) link.searchParams.set("via", via);
  return { dispatch: [event(":open-link", { href: link.href, target: "_blank" })] };
});
