import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { ValueSet } from "@model/data";

declare module "@client/core/views/queries" {
  interface Queries {
    ":skills/acquired": () => ValueSet<unknown> | undefined;
    ":skills/ui-state": () => unknown;
    ":skills/current": () => unknown;
    ":tutorial": () => unknown;
    ":tour": () => unknown;
    ":tour/tutorial?": () => boolean | undefined;
    ":videos/state": () => unknown;
    ":videos/open?": () => boolean | undefined;
    ":videos/url": () => string | undefined;
  }
}

pathQueries({
  ":skills/acquired": [":current-account", ":settings", ":skills", ":acquired"],
  ":skills/ui-state": [":ui", ":skills"],
  ":skills/current": [":ui", ":skills", ":current"],
  ":tutorial": [":edit", ":tutorial"],
  ":tour": [":edit", ":tour"],
  ":tour/tutorial?": [":edit", ":tour", ":tutorial?"],
  ":videos/state": [":video-overlay"],
  ":videos/open?": [":video-overlay", ":open?"],
  ":videos/url": [":video-overlay", ":url"],
});
