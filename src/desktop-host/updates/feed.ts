import { basename } from "node:path";

/** A newer version that a feed offers. */
export type Update = {
  readonly version: string;
  readonly address: string;
  /** In hexadecimal digits. */
  readonly sha512: string;
  /** A plain name to keep the file under. */
  readonly name: string;
};

const loopbackNames = ["localhost", "127.0.0.1", "[::1]"];

/** The checksum says what is installed, so nobody on the way may change it. */
const isSafeFeed = ({ protocol, hostname }: URL): boolean =>
  protocol === "https:" || (protocol === "http:" && loopbackNames.includes(hostname));

const numbersOf = (version: string) => version.split(".").map((part) => Number.parseInt(part, 10) || 0);

export function isNewer(version: string, than: string): boolean {
  const [a, b] = [numbersOf(version), numbersOf(than)];
  const at = Array.from({ length: Math.max(a.length, b.length) }, (_, k) => k).find(
    (k) => (a[k] ?? 0) !== (b[k] ?? 0),
  );
  return at !== undefined && (a[at] ?? 0) > (b[at] ?? 0);
}

function readUpdate(text: string, feed: URL): Update {
  const { version, address, sha512 } = JSON.parse(text) as Record<string, unknown>;
  const isWhole =
    typeof version === "string" &&
    /^\d+(\.\d+)*$/.test(version) &&
    typeof address === "string" &&
    typeof sha512 === "string" &&
    /^[\da-f]{128}$/i.test(sha512);
  if (!isWhole) throw new Error("The source of updates names no version, address and SHA-512 checksum");
  const file = new URL(address, feed);
  const name = basename(file.pathname).replace(/[^\w.-]/g, "_");
  return { version, address: file.href, sha512: sha512.toLowerCase(), name: name || "update" };
}

/** What the feed offers, whether or not it is newer than this version. */
export async function fetchUpdate(address: string): Promise<Update> {
  const feed = new URL(address);
  if (!isSafeFeed(feed)) throw new Error("The source of updates must be an https address");
  const response = await fetch(feed, { signal: AbortSignal.timeout(30_000) });
  if (!response.ok) throw new Error(`The source of updates answered with ${response.status}`);
  return readUpdate(await response.text(), feed);
}
