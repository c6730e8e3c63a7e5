import { isInsert } from "@model/operations/text/text-change";
import { testService } from "@service/test-client";
import { expect, onTestFinished, test, vi } from "vitest";
import { writeTogether } from "./test-session";
import { oneWriter } from "./test-window";

// In the windows and in the service alike, a co-writer's text no longer moves past the writer's own.
vi.mock("@model/operations/transform", async (original) => {
  const real = await original<typeof import("@model/operations/transform")>();
  return {
    ...real,
    transformOpLists: (remote, local) => [remote, real.transformOpLists(remote, local)[1]],
    *rebaseEnvelopeInSteps(since, lists) {
      yield;
      return { ...real.rebaseEnvelope(since, lists), since };
    },
  } satisfies typeof real;
});

test("a broken rule of the transform costs a redraw, never a letter", { timeout: 120_000 }, async () => {
  const { service, client } = await oneWriter(testService());
  onTestFinished(service.close);
  const reported = await writeTogether(client, {
    seed: 7,
    turns: 600,
    isWanted: ([kind, params]) => kind === ":change-content" && params.change.every(isInsert),
  });
  expect(new Set(reported)).toEqual(new Set(["sync--document-rebuilt"]));
});
