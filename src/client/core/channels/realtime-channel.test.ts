import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { deflateRawSync } from "node:zlib";
import { decode, encode } from "@model/data";
import { socketPath } from "@model/product/realtime-protocol";
import { Server } from "socket.io";
import { expect, test, vi } from "vitest";
import { openRealtimeChannel } from "./realtime-channel";

/** A service that remembers what it was told and refuses the token "stale". */
async function startService(port = 0) {
  const http = createServer();
  const server = new Server(http, { path: socketPath });
  const told: unknown[] = [];
  server.use((socket, next) => {
    told.push(socket.handshake.auth);
    next(socket.handshake.auth["csrf-token"] === "stale" ? new Error("csrf-token") : undefined);
  });
  server.on("connection", (socket) => {
    socket.on("message", (text: string) => told.push(decode(text)));
    const welcome = encode([":welcome", {}]);
    const end = () => socket.send(welcome.slice(5)).send("no message");
    const packed = deflateRawSync(welcome.slice(3, 5));
    socket.emit("piece", welcome.slice(0, 3), () => socket.emit("piece", packed, end));
  });
  await new Promise<void>((resolve) => http.listen(port, "127.0.0.1", resolve));
  return { told, port: (http.address() as AddressInfo).port, close: () => server.close() };
}

function open(port: number, token = "fresh") {
  const events: string[] = [];
  const channel = openRealtimeChannel({
    address: `http://127.0.0.1:${port}`,
    handshake: { "app-version": "1", "csrf-token": token },
    put: ([id]) => void events.push(id),
    pauses: [5, 20],
  });
  return { events, channel };
}

test("a channel opens when asked, keeps the order and comes back after the service did", async () => {
  const service = await startService();
  const { events, channel } = open(service.port);
  expect(events).toEqual([":check-connection"]);
  channel.publish([":lost"]);
  channel.reconnect({ "auth-token": "a" });
  const [connected, piece] = [":backend/connected", ":backend/piece-received"];
  await expect.poll(() => events).toEqual([":check-connection", connected, piece, piece, ":welcome"]);
  for (const n of [1, 2, 3]) channel.publish([":message", { n }]);
  for (const n of [4, 5, 6]) channel.publishCursor([":cursor", { n }]);
  await expect.poll(() => service.told).toHaveLength(5);
  expect(service.told).toEqual([
    expect.objectContaining({ "app-version": "1", "csrf-token": "fresh", "auth-token": "a" }),
    [":message", { n: 1 }],
    [":message", { n: 2 }],
    [":message", { n: 3 }],
    [":cursor", { n: 4 }],
  ]);

  await service.close();
  await expect.poll(() => events.at(-1)).toBe(":backend/disconnected");
  const next = await startService(service.port);
  await expect.poll(() => events.slice(-4)).toEqual([connected, piece, piece, ":welcome"]);
  channel.disconnect();
  expect(events.at(-1)).toBe(":backend/disconnected");
  expect(channel.isOpen()).toBe(false);
  await next.close();
});

test("a stale token is renewed before the next attempt", async () => {
  const service = await startService();
  const { events, channel } = open(service.port, "stale");
  channel.reconnect();
  await expect.poll(() => events).toContain(":login/hello");
  channel.reconnect({ "csrf-token": "new" });
  await expect.poll(() => events).toContain(":backend/connected");
  channel.disconnect();
  await service.close();
});

test("what is sent after a standstill, before the line is known to be dead, doesn't go ahead on the next", async () => {
  const service = await startService();
  const { events, channel } = open(service.port);
  channel.reconnect();
  await expect.poll(() => events.at(-1)).toBe(":welcome");
  const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 60_000);
  channel.publish([":unjoined"]);
  clock.mockRestore();
  await expect.poll(() => events.filter((id) => id === ":welcome")).toHaveLength(2);
  channel.publish([":joined"]);
  await expect.poll(() => service.told.at(-1)).toEqual([":joined"]);
  expect(service.told).not.toContainEqual([":unjoined"]);
  channel.disconnect();
  await service.close();
});
