import { createHash } from "node:crypto";
import type { Settings } from "@service/settings";

const CAPTCHA_ORIGIN = "https://challenges.cloudflare.com";

/** No other site may put a page of ours into a frame. */
export const framePolicy = "frame-ancestors 'self'";

/** Only our own files and the scripts that stand in this very page may run, whatever a text brings along. */
export function applicationPolicy(page: string, { captcha }: Settings): string {
  const inline = Array.from(
    page.matchAll(/<script(?![^>]*\ssrc=)[^>]*>([\s\S]*?)<\/script>/g),
    ([, code = ""]) =>
      `'sha256-${createHash("sha256").update(code.replaceAll("\r\n", "\n")).digest("base64")}'`,
  );
  const scripts = ["'self'", "'wasm-unsafe-eval'", ...inline, ...(captcha ? [CAPTCHA_ORIGIN] : [])];
  return `script-src ${scripts.join(" ")}; object-src 'none'; base-uri 'none'; ${framePolicy}`;
}
