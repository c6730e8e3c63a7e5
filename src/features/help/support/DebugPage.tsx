/*
 * Draws a page of maintenance buttons, each of which is given one event to run. Two system queries
 * decide what is offered: console and reload on the desktop, the cache reset in the app, the state
 * tools everywhere.
 */
import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";

/** What support may ask somebody to press. */
export function DebugPage() {
  const { text } = useApp();
  const isDesktop = useQuery(":system/desktop?");
  const isApp = useQuery(":system/app?");
  // The third entry decides whether a button is drawn; undefined hides it just as false does. The
  // label is also the React key, so two tools must not end up with the same text.
  const tools: readonly (readonly [label: string, run: AppEvent, isOffered?: boolean | undefined])[] = [
    [text("debug/open-console", "Open Console"), event(":dev/open-console", { "force?": true }), isDesktop],
    [text("debug/reload", "Reload App"), event(":dev/refresh-desk"), isDesktop],
    [text("debug/reset-offline-cache", "Reset offline cache"), event(":cache/reset"), isApp],
    [text("debug/inspect", "Inspect state"), event(":dev/inspect"), true],
    [text("debug/download-state", "Download state"), event(":dev/download-state"), true],
    [
      text("debug/upload-state", "Upload state"),
      event(":dev/upload-state", { "force?": true, path: "user_debug" }),
      true,
    ],
  ];
  return (
    <section className="support-search" aria-labelledby="support-debug">
      <h3 id="support-debug" className="f5 semibold">
        {text("debug/title", "Debug Support")}
      </h3>
      {tools.map(
        ([label, run, isOffered]) =>
          isOffered && (
            <SecondaryButton key={label} align=":left" onClick={run}>
              {label}
            </SecondaryButton>
          ),
      )}
    </section>
  );
}
