import { type AddressInfo, connect, createServer, type Socket } from "node:net";
import type { Product } from "./product";

const at = (product: Product, url: string): Product => ({
  ...product,
  url,
  open: (path, options) => product.open(path, { baseURL: url, ...options }),
});

/** A browser that loses its network ends its lines at once, but for those to "localhost". */
export const overNetwork = (product: Product): Product =>
  at(product, product.url.replace("localhost", "127.0.0.1"));

/** The product behind a server that hands on what each browser sends, and goes with the test's process. */
async function behind(product: Product, handOn: (near: Socket, far: Socket) => void): Promise<Product> {
  const { hostname, port } = new URL(product.url);
  const server = createServer((near) => handOn(near, connect(Number(port), hostname)));
  server.listen(0, "127.0.0.1");
  await new Promise((done) => server.once("listening", done));
  server.unref();
  return at(product, `http://127.0.0.1:${(server.address() as AddressInfo).port}`);
}

/** The product behind a line on which everything takes its time, both ways and in order. */
export const overSlowLine = (product: Product, roundTrip: number): Promise<Product> =>
  behind(product, (near, far) => {
    for (const [from, to] of [
      [near, far],
      [far, near],
    ] as const) {
      const later = (act: () => unknown) => setTimeout(act, roundTrip / 2);
      from.on("data", (data) => later(() => to.writable && to.write(data)));
      from.on("end", () => later(() => to.end()));
      from.on("error", () => to.destroy());
      from.on("close", () => later(() => to.destroy()));
    }
  });

/** A line that can be lost. What is sent on a deaf one still arrives, but its answers don't. */
export async function overFrailLine(product: Product) {
  let state: "whole" | "deaf" | "cut" = "whole";
  let onSent = () => {};
  const sockets = new Set<Socket>();
  const own = await behind(product, (near, far) => {
    if (state === "cut") near.destroy();
    near.on("data", (data) => {
      far.write(data);
      onSent();
    });
    far.on("data", (data) => state === "whole" && near.write(data));
    for (const [end, other] of [
      [near, far],
      [far, near],
    ] as const) {
      sockets.add(end);
      end.on("error", () => {});
      end.on("close", () => {
        sockets.delete(end);
        other.destroy();
      });
    }
  });
  return {
    product: own,
    cut() {
      state = "cut";
      for (const socket of sockets) socket.destroy();
    },
    deafen() {
      state = "deaf";
    },
    mend() {
      state = "whole";
    },
    /** Settles when the next thing is sent. */
    sent: () =>
      new Promise<void>((resolve) => {
        onSent = resolve;
      }),
  };
}

export type FrailLine = Awaited<ReturnType<typeof overFrailLine>>;
