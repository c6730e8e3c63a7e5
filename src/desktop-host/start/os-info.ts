import type { OsInfo } from "./host";

/** All runs of digits in a version's text. */
const numbersOf = (version: string | undefined): readonly number[] =>
  Array.from(version?.matchAll(/\d+/g) ?? [], Number);

/** macOS goes by another number than its kernel. */
function macosRelease(kernel: string): string | undefined {
  const [n = 0] = numbersOf(kernel);
  if (n >= 25) return String(n + 1);
  if (n >= 20) return String(n - 9);
  return n >= 5 ? `10.${n - 4}` : undefined;
}

const WINDOWS_11 = 22_000;

const isOldWindows = ([major, , build = 0]: readonly number[]): boolean =>
  major !== undefined && (major < 10 || (major === 10 && build < WINDOWS_11));

/** `version` is the system's own, where the process can ask for it; `kernel` is what Node.js calls the release. */
export function osInfoOf(platform: NodeJS.Platform, kernel: string, version?: string): OsInfo | undefined {
  if (platform !== "darwin" && platform !== "win32") return undefined;
  const isMac = platform === "darwin";
  const release = version ?? (isMac ? macosRelease(kernel) : kernel);
  const numbers = numbersOf(release);
  const [major = 12] = numbers;
  return {
    kind: isMac ? ":macos" : ":windows",
    "old?": isMac ? major < 12 : isOldWindows(numbers),
    release: release ?? null,
    version: numbers,
  };
}
