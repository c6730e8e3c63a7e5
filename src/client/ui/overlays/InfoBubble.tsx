import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import type { ReactNode } from "react";
import { SecondaryButton } from "../buttons/buttons";
import { Icon } from "../icons/Icon";

type InfoBubbleProps = {
  readonly title: ReactNode;
  readonly children?: ReactNode;
  readonly guideUrl?: string;
  /** With it the bubble can be sent away for good. */
  readonly dismissId?: unknown;
};

/** Something to know about the panel that one is in. */
export function InfoBubble({ title, children, guideUrl, dismissId }: InfoBubbleProps) {
  const { text } = useApp();
  const isSeen = useQuery(":ui/seen?", dismissId ?? null);
  const canDismiss = dismissId !== undefined && dismissId !== null;
  if (canDismiss && isSeen) return null;
  return (
    <div className="info-bubble">
      <div className="flex items-start gap2">
        <span className="pt2px">
          <Icon icon=":phosphor/info" size={16} color=":muted" />
        </span>
        <span className="semibold">{title}</span>
      </div>
      {children && (
        <div className="muted">
          {children}{" "}
          {guideUrl && (
            <a href={guideUrl} target="_blank" rel="noreferrer">
              {text("read-the-guide-btn", "Read the guide")}
            </a>
          )}
        </div>
      )}
      {canDismiss && (
        <div className="flex justify-end">
          <SecondaryButton small onClick={event(":ui/mark-seen", { item: dismissId })}>
            {text("ui/got-it", "Got it")}
          </SecondaryButton>
        </div>
      )}
    </div>
  );
}
