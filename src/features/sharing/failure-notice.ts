import type { HandlerContext } from "@client/core/loop/events";
import type { MutationRequest } from "@client/core/records/mutate";

/** Tells the service's own reason where it gave one. */
export const failureNotice = ({
  text,
}: Pick<HandlerContext, "text">): Pick<MutationRequest, "error-notice"> => ({
  "error-notice": {
    "default-message": text("share/failed", "That didn't work. Check your connection and try again."),
  },
});
