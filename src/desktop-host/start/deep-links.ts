import { decode } from "@model/data";
import { flavourId } from "@model/product/build";

export type DeepLink = {
  readonly path: string | null;
  /** What the link carries: for a sign-in a token for one use and where to go. */
  readonly params: unknown;
};

function paramsOf(text: string): unknown {
  try {
    return decode(Buffer.from(decodeURIComponent(text), "base64").toString("utf8"));
  } catch {
    return null; // The path still counts.
  }
}

export function readDeepLink(link: string): DeepLink {
  const [, path = "", params] = /^\w+:\/\/([^?]+)(?:\?params=([^&]+).*)?/s.exec(link) ?? [];
  return { path: path.replace(/\/+$/, "") || null, params: params === undefined ? null : paramsOf(params) };
}

export const deepLinkAmong = (args: readonly string[]): string | undefined =>
  args.find((arg) => arg.startsWith(`${flavourId}://`));
