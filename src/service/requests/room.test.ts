/*
 * Tests both rooms with bare event emitters in place of responses. Bytes are given back on
 * "close", so each test decides for itself when a body ends.
 */
import { EventEmitter } from "node:events";
import type { ServerResponse } from "node:http";
import { expect, test } from "vitest";
import { openCommonRoom, openRoom } from "./room";

test("a large body waits until its sender's others have left room, and for nobody else's", async () => {
  const roomFor = openRoom(100);
  // Safe: nothing is asked of it but when it closes.
  const response = () => new EventEmitter() as ServerResponse;
  const [first, entered] = [response(), [] as string[]];
  await roomFor("eve", 120, first);
  // With 120 of 100 already taken, 30 more have to stand in line; the 120 entered only because eve
  // had nothing else under way.
  const second = roomFor("eve", 30, response()).then(() => entered.push("eve"));
  await roomFor("ada", 80, response()).then(() => entered.push("ada"));
  first.emit("close");
  await second;
  expect(entered).toEqual(["ada", "eve"]);
});

test("many networks whose bodies never end keep nobody out, and whoever fills the room is cut off", () => {
  const count = openCommonRoom(100);
  const cut: string[] = [];
  const body = (sender: string) => {
    const own = new EventEmitter();
    const destroy = () => {
      cut.push(sender);
      own.emit("close");
    };
    // Safe: the room only listens and cuts.
    return count(sender, Object.assign(own, { destroy }) as unknown as ServerResponse);
  };
  const unfinished = ["1", "2", "3"].map((sender) => body(sender));
  const [ada, eve] = [body("ada"), [body("eve"), body("eve")]];
  for (const arrives of [...unfinished, ada]) arrives(10);
  for (const arrives of eve) arrives(25);
  expect(cut).toEqual([]);
  // The total goes from 30 + 10 + 50 = 90 to 110. Eve's two bodies sum to 50 against ada's 30, so
  // both are cut and 60 remain.
  ada(20);
  expect(cut).toEqual(["eve", "eve"]);
  // 60 + 40 is exactly 100, which still fits.
  ada(40);
  expect(cut).toHaveLength(2);
});
