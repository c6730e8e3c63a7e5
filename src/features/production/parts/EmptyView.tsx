import { EmptyState } from "@client/ui/displays/EmptyState";
import type { ComponentProps } from "react";

/** In the middle of a dialog's free room. */
export const EmptyView = (props: ComponentProps<typeof EmptyState>) => (
  <div className="production-empty">
    <EmptyState {...props} />
  </div>
);
