import type { ClientFiles, ServedFile } from "@desktop-host/windows/client-files";
import type { Connection } from "./connection";

export type Paused = {
  readonly requestId: string;
  readonly request: { readonly url: string; readonly method: string };
  readonly frameId: string;
  readonly resourceType: string;
};

/** The documents that are being printed, by the address at which their page finds them. */
export type PrintedDocuments = Map<string, string>;

/** They hold what co-writers wrote: they may show things, but run nothing. */
const printedHeaders = {
  "content-type": "text/html; charset=utf-8",
  "content-security-policy": "script-src 'none'; object-src 'none'; form-action 'none'; frame-src 'none'",
};

const printed = (html: string | undefined): ServedFile | undefined =>
  html === undefined ? undefined : { content: Buffer.from(html), headers: printedHeaders };

/** Answers a request for the application's own address, where no server listens. */
export async function answer(
  browser: Connection,
  { request, requestId }: Paused,
  files: ClientFiles,
  documents: PrintedDocuments,
): Promise<void> {
  const file =
    request.method === "GET"
      ? (printed(documents.get(request.url)) ?? (await files(request.url)))
      : undefined;
  await browser.ask("Fetch.fulfillRequest", {
    requestId,
    responseCode: file ? 200 : 404,
    responseHeaders: Object.entries(file?.headers ?? {}).map(([name, value]) => ({ name, value })),
    body: file?.content.toString("base64") ?? "",
  });
}

const localNetwork = ["local-network-access", "loopback-network", "local-network"];

/** The service may run on this machine, which a page from elsewhere may not reach by itself. */
export const allowLocalNetwork = (browser: Connection, origin: string): Promise<unknown> =>
  Promise.all(
    localNetwork.map((name) =>
      // Browsers know some of the names only.
      browser
        .ask("Browser.setPermission", { origin, permission: { name }, setting: "granted" })
        .catch(() => {}),
    ),
  );
