// Who is asked to sign in or up stands where they were afterwards, on each way.
import { type HttpRequest, withEntry } from "@client/core/channels/backend-request";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { type Topic, topic } from "@client/core/routes/topics";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { memoryStore, openLocalStorage } from "@client/core/storage/local-storage";
import { testSystem } from "@client/core/test-system";
import type { LoginTarget } from "@features/account/sign-in/login";
import { dict } from "@model/data";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "@features/account/intent";
import "@features/account/logout";
import "@features/account/sign-in/signup";
import "./guest-sign-up";

// With fake timers `answerLast` can run whatever was delayed at once, so a test needs no waiting.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Shared by all tests in the file, so each has to empty it before it counts.
 */
const entered: Topic[] = [];
// Takes the place of real navigation: it notes every topic and makes it the current one in the
// state, so later steps see where the visitor stands.
handle(":transition", (_, { topic: next }) => {
  entered.push(next);
  return { "apply-ops": [setAt([":topic"], next)] };
});

const review = topic(":reviews-pre", "r1");
const invitation = topic(":collaborate", "c1");
const guest = { id: "g1", info: { "guest?": true } };

/**
 * Builds a fresh system and storage for each test. The storage links guest "g1" to "c1", which is
 * the invitation the guest's case expects to return to.
 */
function visitor(state: State) {
  const storage = openLocalStorage(memoryStore(), memoryStore());
  storage.writeLocal("guest-account-tokens", dict([["g1", "c1"]]));
  const run = ["sign-up-for-guest"];
  const page = testSystem({ state, run, given: { ":editor.system/storage": storage } });
  // Plays the service or the database: it takes the first request found under the effect, picks
  // its follow-up for success or failure, adds the reply under the key that kind of effect uses,
  // and dispatches it.
  const answerLast = (effect: string, then: "then" | "on-error", reply: unknown) => {
    // The effect may be one request or a list of them; wrapping and flattening makes both a list.
    const [asked] = [page.effect(effect)].flat() as HttpRequest[];
    const next = asked?.[then] as AppEvent;
    page.dispatch(withEntry(next, effect === "db" ? ":data" : ":reply", reply));
    vi.runAllTimers();
  };
  return { page, answerLast };
}

type Visitor = ReturnType<typeof visitor>;

/**
 * Each place gives the starting state, the target handed to the form, the step that asks for a
 * login, and the topic to end at. The target and the step are two ways to say where to return: the
 * first place uses only the target, the other two only the step.
 */
const places: Record<
  string,
  readonly [state: State, target: LoginTarget, ask: (of: Visitor) => void, Topic]
> = {
  "a review's panel": [{ topic: review }, { "next-topic": ":current" }, () => {}, review],
  "a review that can't be shown": [
    { topic: review },
    {},
    ({ page }) =>
      page.dispatch(event(":request-login-then-event", { event: event(":transition", { topic: review }) })),
    review,
  ],
  "a guest's document": [
    { topic: topic(":drafts", "d1" as never), "current-account": guest as never, "auth-token": "t" },
    {},
    ({ page, answerLast }) => {
      page.dispatch(event(":sharing/guest-sign-up"));
      // The guest's sign-up asks the database first, and an empty list lets it go on.
      answerLast("db", "then", []);
    },
    invitation,
  ],
};

/**
 * Has finished the onboarding, unlike the new account "n1" below, which comes without settings.
 */
const ann = { id: "a1", settings: { onboarding: { "completed?": true } } };
const form = event(":login/update-form", { email: "ann@example.com", password: "secret" });

const ways: Record<string, (of: Visitor, target: LoginTarget) => void> = {
  "a password": ({ page, answerLast }, target) => {
    page.dispatch(form);
    page.dispatch(event(":login/submit", target));
    answerLast("http", "then", { account: ann, token: "t1" });
  },
  "a wrong password and a one-time password": ({ page, answerLast }, target) => {
    page.dispatch(form);
    // Two refusals in a row, 401 and then the demand for a one-time password. The way back has to
    // outlast both, so that the third attempt still leads there.
    for (const reply of [{ status: 401 }, { status: 422, response: dict([[":otp-required?", true]]) }]) {
      page.dispatch(event(":login/submit", target));
      answerLast("http", "on-error", reply);
    }
    page.dispatch(event(":login/submit", target));
    answerLast("http", "then", { account: ann, token: "t1" });
  },
  "a new account": ({ page, answerLast }, target) => {
    page.dispatch(event(":signup/submit", target));
    answerLast("http", "then", { account: { id: "n1" }, token: "t1" });
    // The welcome's last step.
    page.dispatch(event(":handle-auth-intent"));
  },
};

// Pairs three places with three ways, which makes nine tests.
test.each(Object.keys(places).flatMap((place) => Object.keys(ways).map((way) => [place, way] as const)))(
  "from %s, %s leads back",
  (place, way) => {
    const [state, target, ask, expected] = places[place]!;
    const of = visitor(state);
    ask(of);
    // Emptied after asking, so that only what follows the login counts. The comparison at the end
    // wants exactly one topic, so arriving twice fails as well.
    entered.length = 0;
    ways[way]!(of, target);
    // The welcome comes first for a new account, and no other screen does.
    expect(entered.filter(([kind]) => kind !== ":welcome")).toEqual([expected]);
  },
);
