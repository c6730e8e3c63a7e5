import { event } from "@client/core/loop/events";
import { useApp } from "@client/core/views/view";
import { useEffect, useRef } from "react";

/** What comes and goes faster isn't worth a word. */
const SETTLE_MS = 1000;

/**
 * Reads out what has come into a list and what has left it, where the page only shows it. While `typed` changes it
 * waits, since the next key would cut off the words. Then it says all again, or silence would deny what is still so.
 */
export function useHeard(
  facts: readonly string[],
  say: (come: string, gone: string) => string | undefined,
  typed?: string,
): void {
  const { dispatch } = useApp();
  const told = useRef<readonly string[]>([]);
  const joined = facts.join("\n");
  // biome-ignore lint/correctness/useExhaustiveDependencies: it was said of other letters
  useEffect(() => {
    told.current = [];
  }, [typed]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only other facts are news
  useEffect(() => {
    const timer = setTimeout(() => {
      const before = told.current;
      told.current = facts;
      const come = facts.filter((fact) => !before.includes(fact)).join(", ");
      const gone = before.filter((fact) => !facts.includes(fact)).join(", ");
      const message = (come || gone) && say(come, gone);
      if (message) dispatch(event(":notifications/flash", { "heard?": true, message }));
    }, SETTLE_MS);
    return () => clearTimeout(timer);
  }, [joined, typed]);
}
