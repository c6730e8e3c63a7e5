import { trackerHost, trackerKey, version } from "@model/product/build";
import { backendRequest, KEPT_ALIVE } from "../channels/backend-request";
import { pageCsrfToken } from "../channels/csrf-token";
import type { Components } from "../loop/components";
import { pageInputs } from "../start/page-inputs";
import type { SentException } from "./error-client";

/**
 * Sends exceptions to the build's error-tracking service. Without one, the client's own service keeps the
 * errors as files; warnings would only fill its disk. `started` grows while the system starts.
 */
export const exceptionSender =
  (started: Partial<Components>, window: Window & typeof globalThis) =>
  async (exception: SentException): Promise<void> => {
    if (trackerKey && trackerHost) {
      const body = JSON.stringify({ key: trackerKey, ...exception });
      const keepalive = new Blob([body]).size < KEPT_ALIVE;
      await window.fetch(trackerHost, { method: "POST", body, keepalive, credentials: "omit" });
    } else if (exception.properties.level === "error") {
      await backendRequest(
        {
          fetch: (address, options) => window.fetch(address, options),
          url: pageInputs(window).url,
          version,
          csrfToken: () => started[":csrf-token-store"]?.value ?? pageCsrfToken(window),
          authToken: () => started[":app-state"]?.value["auth-token"],
          // Whatever the answer is, a report must not lead to further events.
          dispatch: () => {},
        },
        { method: ":post", uri: "/debug/error", params: exception },
      );
    }
  };
