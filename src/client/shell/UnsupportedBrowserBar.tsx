/*
 * Shows a bar with a download link when the browser is one to warn about, until the reader closes
 * it.
 */
import { pageInputs } from "@client/core/start/page-inputs";
import { useApp, useQuery } from "@client/core/views/view";
import { useState } from "react";

export function UnsupportedBrowserBar() {
  const { text } = useApp();
  const isUntested = useQuery(":system/warn-browser?");
  // Held in this component alone, so a bar that is mounted anew shows again.
  const [isDismissed, setIsDismissed] = useState(false);
  // Has to stay below the hooks, which React needs to run in the same order on every render.
  if (!isUntested || isDismissed) return null;
  return (
    <aside className="browser-bar" aria-labelledby="browser-bar-title">
      <strong id="browser-bar-title">{text("error/unsupported-browser", "Unsupported Browser")}</strong>
      {text("error/unsupported-browser-description", "Performance and functionality may be degraded")}
      <a href={pageInputs(window).url("/download")}>{text("error/download-app", "Download app")}</a>
      <button type="button" aria-label={text("close", "Close")} onClick={() => setIsDismissed(true)}>
        ×
      </button>
    </aside>
  );
}
