import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { chromium } from "../scripts/chromium.js";

/** The browser for a machine that can't keep pages apart, as a container often can't. Only for pages of our own. */
export function chromiumWithoutSandbox(folder: string): string {
  const file = join(folder, "chromium");
  const command = `exec "${chromium()}" --no-sandbox --disable-dev-shm-usage "$@"`;
  writeFileSync(file, `#!/bin/sh\n${command}\n`, { mode: 0o755 });
  return file;
}
