/*
 * Tests the support events through a test system and the article search as a plain function. The
 * imports without names are there for their side effects: they register what the dispatched events
 * rely on for settings, mutations and the panel, and dropping one would leave events without a
 * handler. A helper adds short ways to write and read settings and to look at the request that
 * would be sent. The search runs on the guides of the service as well as on small made-up lists.
 */
import { event } from "@client/core/loop/events";
import { topic } from "@client/core/routes/topics";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { getIn } from "@model/data";
import { articlesFor } from "@service/help/articles";
import { expect, test } from "vitest";
import "@client/core/records/mutate";
import "@client/ui/interface-state";
import "@client/ui/seen";
import { findArticles } from "./HelpSearch";
import "./support-events";

function client(state: State = {}) {
  // Mutations have to run here, because sent() reads the http effect that comes of them.
  const system = testSystem({ state, run: ["mutate"] });
  const set = (setting: `:support/${string}`, value: unknown) =>
    system.dispatch(event(":ui/set-value", { setting, value }));
  return Object.assign(system, {
    set,
    // Unset settings read as null, so the tests needn't tell a missing value from a cleared one.
    setting: (name: `:support/${string}`) => getIn(system.state, [":edit", ":ui", ":settings", name]) ?? null,
    isOpen: () => system.state.edit?.sidebar?.["support-open?"],
    sent() {
      system.dispatch(event(":support/send-message"));
      // Index 1 of the mutation holds the request as the handler put it together.
      return getIn(system.effect("http"), [":params", ":mutation", 1]) as Record<string, unknown>;
    },
  });
}

test("the panel opens afresh on what is asked for, and only its toggle closes it", () => {
  const page = client();
  // Written before the panel opens, to show that opening clears whatever isn't given with it.
  page.set(":support/body", "old");
  page.dispatch(event(":support/toggle", { page: ":problem", title: "Rain" }));
  expect([page.isOpen(), page.setting(":support/body"), page.setting(":support/title")]).toEqual([
    true,
    null,
    "Rain",
  ]);
  page.set(":support/problem", ":account");
  // The panel is already open, so this goes the way that changes settings; a toggle would have
  // closed it.
  page.dispatch(event(":support/contact", { title: "Snow" }));
  expect([page.setting(":support/title"), page.setting(":support/problem")]).toEqual(["Snow", null]);
  page.dispatch(event(":support/open"));
  expect([page.isOpen(), page.setting(":support/page")]).toEqual([true, ":search"]);
  page.dispatch(event(":support/toggle"));
  expect(page.isOpen()).toBe(false);
});

test("a request names the draft only when access was granted for a problem with it", () => {
  // The topic is a draft from the start, so a missing id in the first two requests is due to the
  // other conditions.
  const page = client({ topic: topic(":drafts", "d1" as never) });
  page.set(":support/title", "searched for this");
  page.set(":support/body", "Help!");
  expect(page.sent()).toMatchObject({ title: "searched for this", body: "Help!", "urgent?": false });
  // Granted before ":billing" is chosen: the body stays plain there, which shows that the flag
  // alone isn't enough.
  page.dispatch(event(":ui/toggle", { flag: ":support/grant-access?" }));
  page.set(":support/problem", ":billing");
  expect(page.sent()).toMatchObject({ title: "Billing Issue", body: "Help!", "urgent?": true });
  page.set(":support/problem", ":script");
  expect(page.sent()["body"]).toMatch(/^Help!\n\nI hereby grant the Plumetta .*\n\n Branch ID: d1$/);
});

test("without a board of ideas a feature request is written in the panel, which stays open", () => {
  // This state says nothing of a board for ideas, so the handler adds no toggle and the panel
  // stays open.
  const page = client({ edit: { sidebar: { "support-open?": true } } } as unknown as State);
  page.dispatch(event(":support/request-feature"));
  expect(page.events().map(([id]) => id)).toContain(":open-feature-requests");
  expect(page.isOpen()).toBe(true);
});

// French readers search in their own words.
test.each([
  ["rename", "first-steps"],
  ["rename", "keys"],
  ["archive", "first-steps"],
  ["imprimer", "files"],
  ["exporter", "files"],
  ["annuler", "snapshots"],
  ["margins", "page"],
  ["page break", "page"],
  ["saut de page", "page"],
  ["project", "projects"],
  ["episode", "projects"],
  ["who changed", "snapshots"],
  ["accept all changes", "snapshots"],
  ["hand in", "teams"],
  ["can't type", "sharing"],
  ["close account", "display"],
  ["how to print", "files"],
  ["sign out", "display"],
  ["who can see my script", "sharing"],
  ["trash", "first-steps"],
  ["autosave", "offline"],
])('"%s" finds the guide %s', (query, name) => {
  // Each query has to work with the guides of both products, since their texts may differ.
  for (const product of ["Kestrane", "Plumetta"]) {
    // The name serves as the link, so that the results can be compared with the names in the
    // table.
    const guides = articlesFor(product).map((guide) => ({ ...guide, href: guide.name }));
    // The guide only has to be among the results, at whatever rank.
    expect(findArticles(query, guides).map(({ href }) => href)).toContain(name);
  }
});

test("a search finds articles by their words, also misspelt, and a blank one lists all", () => {
  const articles = [
    { title: "Working offline", href: "1", description: "connection wifi backup" },
    { title: "Write with others", href: "2", description: "share invite link" },
    { title: "", href: "3" },
  ];
  const found = (query: string) => findArticles(query, articles).map(({ href }) => href);
  // The blank query leaves out article 3, which has no title. "ofline" lacks a letter and must
  // still find article 1, while "zzz" must come through the search by single words with nothing,
  // too.
  expect([found(" "), found("ofline"), found("how do I invite her?"), found("zzz")]).toEqual([
    ["1", "2"],
    ["1"],
    ["2"],
    [],
  ]);
  // Twelve titles contain the word, two more than a search may give.
  const many = Array.from({ length: 12 }, (_, n) => ({ title: `Guide ${n}`, href: `${n}` }));
  expect(findArticles("guide", many)).toHaveLength(10);
});
