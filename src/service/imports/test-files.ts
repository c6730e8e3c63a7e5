import { type Dict, decode, encode, lookup, type Path } from "@model/data";
import type { Document } from "@model/document/paragraph";
import type { Script } from "@service/scripts/records";
import { type Answer, field, type TestClient } from "@service/test-client";
import { extractText } from "unpdf";

export const GIF = Buffer.from("R0lGODlhAQABAIAAAP8AAAAAACH5BAAAAAAALAAAAAABAAEAAAICRAEAOw==", "base64");

export async function upload(
  client: TestClient,
  name: string,
  content: string | Uint8Array,
  params = {},
  uri = "/import_scripts",
): Promise<Answer> {
  const body = new FormData();
  body.set("file", new File([Buffer.from(content)], name));
  body.set("body-params", encode(params));
  const headers = {
    "x-csrf-token": client.csrfToken,
    cookie: client.cookie,
    authorization: `Bearer ${client.authToken}`,
  };
  const response = await fetch(client.url + uri, { method: "POST", headers, body });
  return { status: response.status, body: decode(await response.text()) };
}

/** The script that a file becomes. */
export async function imported(client: TestClient, name: string, content: string | Uint8Array, params = {}) {
  const { body } = await upload(client, name, content, params);
  const draft = field(body, "hash-id") as string;
  if (!draft) throw new Error(String(field(body, "error")));
  const records = (await client.query(":drafts", draft)).body as Dict<Path, unknown>;
  const script = lookup(records, [":scripts", field(body, "script-id") as string]) as Script;
  return { draft, script, document: field(lookup(records, [":drafts", draft]), "document") as Document };
}

export async function exported(
  client: TestClient,
  draft: string,
  params: object,
  version = "",
): Promise<Uint8Array> {
  const { body } = await client.post(`/drafts/${draft}${version}/export`, params);
  if (!field(body, "url")) throw new Error(String(field(body, "error")));
  return new Uint8Array(await (await fetch(field(body, "url") as string)).arrayBuffer());
}

export const pagesOfPdf = async (bytes: Uint8Array): Promise<string[]> =>
  (await extractText(new Uint8Array(bytes))).text;
