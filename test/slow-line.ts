import { type AddressInfo, connect, createServer } from "node:net";
import type { Product } from "./product";

const at = (product: Product, url: string): Product => ({
  ...product,
  url,
  open: (path, options) => product.open(path, { baseURL: url, ...options }),
});

/** A browser that loses its network ends its lines at once, but for those to "localhost". */
export const overNetwork = (product: Product): Product =>
  at(product, product.url.replace("localhost", "127.0.0.1"));

/** The product behind a line on which everything takes its time, both ways and in order. */
export async function overSlowLine(product: Product, roundTrip: number): Promise<Product> {
  const { hostname, port } = new URL(product.url);
  const server = createServer((near) => {
    const far = connect(Number(port), hostname);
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
  }).listen(0, "127.0.0.1");
  await new Promise((done) => server.once("listening", done));
  // It goes with the test's process.
  server.unref();
  return at(product, `http://127.0.0.1:${(server.address() as AddressInfo).port}`);
}
