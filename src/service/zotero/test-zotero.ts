import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { riverPdf } from "@service/sources/test-pdf";

export const TEST_KEY = "SecretKey123";

type Item = { key: string; version: number; data: object; csljson: object };

export const book = (key: string, family: string, title: string, version = 1): Item => ({
  key,
  version,
  data: { title },
  csljson: { id: key, type: "book", title, author: [{ family }], issued: { "date-parts": [[2019]] } },
});

export const attachment = (key: string, parentItem: string): Item => ({
  key,
  version: 1,
  data: { contentType: "application/pdf", filename: "scan.pdf", parentItem },
  csljson: { id: key, type: "document", title: "Full Text PDF" },
});

/** The library of user 7, served on loopback as Zotero's Web API does. */
export async function testZotero(items: readonly Item[]) {
  const library = { items: [...items], deleted: [] as string[], version: 1, key: TEST_KEY };
  const asked: { readonly path: string; readonly key: unknown }[] = [];
  const server = createServer((request, response) => {
    const { pathname: path, searchParams: query } = new URL(request.url ?? "", "http://zotero");
    const key = request.headers["zotero-api-key"];
    asked.push({ path, key });
    const json = (value: unknown) =>
      response.writeHead(200, { "last-modified-version": library.version }).end(JSON.stringify(value));
    if (path === "/storage") return response.end(riverPdf);
    if (path === "/oauth/request") return response.end("oauth_token=asked&oauth_token_secret=half");
    if (path === "/oauth/access")
      return response.end(`oauth_token=x&oauth_token_secret=${TEST_KEY}&userID=7`);
    if (key !== library.key) return response.writeHead(403).end();
    if (path === "/keys/current") return json({ userID: 7, access: { user: { library: true } } });
    if (path.endsWith("/file")) return response.writeHead(302, { location: "/storage" }).end();
    if (path.endsWith("/deleted")) return json({ items: library.deleted });
    if (path.endsWith("/collections"))
      return json([{ key: "C1", data: { name: "Rivers" }, meta: { numItems: 2 } }]);
    const keys = query.get("itemKey")?.split(",");
    if (keys) return json(library.items.filter((item) => keys.includes(item.key)));
    const changed = library.items.filter(({ version }) => version > Number(query.get("since")));
    return json(Object.fromEntries(changed.map((item) => [item.key, item.version])));
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    library,
    asked,
    close(): void {
      server.closeAllConnections();
      server.close();
    },
  };
}
