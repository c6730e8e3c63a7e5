import { type AddressInfo, connect, createServer } from "node:net";
import type { Product } from "./product";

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
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return { ...product, url, open: (path, options) => product.open(path, { baseURL: url, ...options }) };
}
