// @vitest-environment happy-dom
// What one part of the product asks of another must be there: a button whose event nobody handles hides without
// a word, and a request that nobody serves leaves its view empty.
import { runnerOf } from "@client/core/loop/effects";
import { handlerOf } from "@client/core/loop/events";
import { declaredKeys } from "@client/core/loop/missing-handlers";
import { type QuerySpec, specOf } from "@client/core/views/queries";
import type { Keyword } from "@model/data";
import { servedIds } from "@service/requests/registry";
import { beforeAll, expect, test } from "vitest";

beforeAll(async () => {
  await import("./features");
  await import("./late");
  await import("@features/developer/DeveloperTools");
  await import("@features/developer/CompareView");
  await import("@service/features");
}, 300_000);

/** The ids among the keys of such an interface, without those of the page that shows all controls. */
const declared = (name: string) =>
  declaredKeys(name).flatMap((id) => (/^:(?!controls\/)/.test(id) ? [id as Keyword] : []));

test("every declared event has a handler, every effect a runner and every query an answer", () => {
  expect(declared("Events").filter((id) => !handlerOf(id))).toEqual([]);
  // The loop itself dispatches.
  const effects = declaredKeys("Effects").filter((key) => !key.startsWith("dispatch"));
  expect(effects.filter((key) => !runnerOf(key))).toEqual([]);
  expect(declared("Queries").filter((id) => !specOf(id))).toEqual([]);
});

/** What a query asks the service, whatever its arguments. */
function remoteId(id: Keyword): Keyword | undefined {
  const spec = specOf(id) as (...args: readonly string[]) => QuerySpec;
  try {
    const made = spec("a", "b", "c");
    return "remote" in made ? made.remote[0] : undefined;
  } catch {
    return undefined; // It wants more than texts, so it works on what is already there.
  }
}

test("the service answers whatever a window can ask for", () => {
  const served = servedIds();
  const lacking = (asked: readonly (string | undefined)[], ids: readonly Keyword[]) =>
    asked.filter((id) => id !== undefined && !ids.includes(id as Keyword));
  expect(lacking(declared("Mutations"), served.actions)).toEqual([]);
  expect(lacking(declared("Queries").map(remoteId), served.queries)).toEqual([]);
});
