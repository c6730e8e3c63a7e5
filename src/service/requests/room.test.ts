import { EventEmitter } from "node:events";
import type { ServerResponse } from "node:http";
import { expect, test } from "vitest";
import { openRoom } from "./room";

test("a large body waits until its sender's others have left room, and for nobody else's", async () => {
  const roomFor = openRoom(100);
  // Safe: nothing is asked of it but when it closes.
  const response = () => new EventEmitter() as ServerResponse;
  const [first, entered] = [response(), [] as string[]];
  await roomFor("eve", 120, first);
  const second = roomFor("eve", 30, response()).then(() => entered.push("eve"));
  await roomFor("ada", 80, response()).then(() => entered.push("ada"));
  first.emit("close");
  await second;
  expect(entered).toEqual(["ada", "eve"]);
});

test("a body that never ends holds its room no longer than others can wait", async () => {
  const roomFor = openRoom(100, 20);
  const response = () => {
    const own = new EventEmitter();
    // Safe: the room only listens and cuts.
    return Object.assign(own, { destroy: () => own.emit("close") }) as unknown as ServerResponse;
  };
  await Promise.all([1, 2, 3].map(() => roomFor("visitors", 90, response())));
});
