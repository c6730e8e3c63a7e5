import { dict } from "@model/data";
import { expect, test } from "vitest";
import { type FirstTopicInputs, firstTopic } from "./first-topic";

const writer = { id: "a1", "confirmed-at": new Date(0), "set-up?": true };
const admin = { ...writer, "admin?": true };
const guest = { guestTokens: dict([["d1", "token"]]) };
const ofGuests = (own: string) => ({ ...guest, guestAccountTokens: dict([["g1", own]]) });
const authenticated = { extraData: { "authenticated?": true } };

test.each<[path: string, account: object | null, expected: unknown, rest?: Partial<FirstTopicInputs>]>([
  ["/", writer, [":drafts", "d1"], { lastTopic: [":drafts", "d1"] }],
  ["/", writer, [":desk"]],
  ["/", null, [":signup"]],
  ["/", null, [":login"], { hasLoggedIn: true }],
  ["/drafts/d1", writer, [":drafts", "d1"]],
  ["/drafts/d1/", writer, [":drafts", "d1"]],
  ["/drafts/d1/x", writer, [":drafts", "d1", "x"]],
  ["/drafts/d1", null, [":collaborate", "token"], guest],
  ["/drafts/d1", { id: "g1", info: { "guest?": true } }, [":drafts", "d1"], ofGuests("token")],
  ["/drafts/d1", { id: "g1", info: { "guest?": true } }, [":collaborate", "token"], ofGuests("another")],
  ["/drafts/d1/snapshots/s1", writer, [":snapshots", "s1", "d1"]],
  ["/drafts/d1/snapshots/s1/compare/s2", writer, [":snapshots/compare", "s1", "d1", "s2"]],
  ["/drafts/d1/compare_current/s1", writer, [":snapshots/compare-current", "s1", "d1"]],
  ["/drafts/d1/revisions", writer, [":revisions/hub", "d1"]],
  ["/drafts/d1/revisions/r1", writer, [":revisions", "r1", "d1"]],
  ["/drafts/d1/reviews/r1", writer, [":reviews", "r1", "d1"]],
  ["/reviews/r1", null, [":reviews-pre", "r1"]],
  ["/reviews/r1", null, [":reviews-pre", "r1"], authenticated],
  ["/login", null, [":session/oauth"], authenticated],
  ["/login", writer, [":desk", null]],
  ["/login", null, [":login"]],
  ["/beta/code", null, [":signup", "code"]],
  ["/invites/i1", null, [":invites", "i1"]],
  ["/collaborate/c1", writer, [":collaborate", "c1"]],
  ["/desk/projects/p1", writer, [":desk", "projects", "p1"]],
  ["/desk/projects/p1/folders/f1", writer, [":desk/project-folder", "p1", "f1"]],
  ["/documents/create/A%20plan/100%", writer, [":quick-create", "A%20plan/100%"]],
  ["/documents/create/A%20plan", writer, [":quick-create", "A plan"]],
  ["/admin/compare", admin, [":admin/compare"]],
  ["/admin/other", admin, undefined],
  ["/admin/other", writer, [":desk"]],
  ["/continue", writer, [":drafts", "d2"], { extraData: { "redirect-to": "/drafts/d2" } }],
  ["/drafts/d1", { id: "a1" }, [":welcome", null]],
  ["/drafts/d1", { ...writer, "has-password?": false }, [":welcome", null]],
  ["/drafts/d1", writer, [":desk"], { isApp: true }],
  [
    "/",
    writer,
    [":drafts", "d3"],
    { isApp: true, isDesktop: true, urlFragment: { topic: [":drafts", "d3"] } },
  ],
])("%s leads %o to %o", (path, account, expected, rest = {}) => {
  expect(firstTopic({ path, account, ...rest })).toEqual({ topic: expected });
});

test("an address that needs an account forces a logout when there is none", () => {
  expect(firstTopic({ path: "/drafts/d1" })).toEqual({ topic: [":login"], "force-logout?": true });
});

test("the consent screen gets the request's parameters alone", () => {
  const queryParams = dict([
    ["client_id", "c"],
    ["view", "notes"],
  ]);
  const { topic } = firstTopic({ path: "/oauth/authorize", queryParams });
  expect(topic).toEqual([":oauth-idp/authorize", dict([["client_id", "c"]])]);
});

test("a template's link is remembered, also on the way through the login", () => {
  const path = "/template/t1";
  expect(firstTopic({ path, account: writer })).toEqual({ topic: [":desk"], "share-id": "t1" });
  expect(firstTopic({ path })).toEqual({ topic: [":login"], "share-id": "t1" });
});
