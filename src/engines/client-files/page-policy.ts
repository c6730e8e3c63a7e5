import { createHash } from "node:crypto";

/** No other site may put a page of ours into a frame. */
export const framePolicy = "frame-ancestors 'self'";

/** Only our own files and the scripts that stand in this very page may run, whatever a text brings along. */
export function pagePolicy(page: string, otherScripts: readonly string[] = []): string {
  const inline = Array.from(
    page.matchAll(/<script(?![^>]*\ssrc=)[^>]*>([\s\S]*?)<\/script>/g),
    ([, code = ""]) =>
      `'sha256-${createHash("sha256").update(code.replaceAll("\r\n", "\n")).digest("base64")}'`,
  );
  const scripts = ["'self'", "'wasm-unsafe-eval'", ...inline, ...otherScripts];
  return `script-src ${scripts.join(" ")}; object-src 'none'; base-uri 'none'; ${framePolicy}`;
}
