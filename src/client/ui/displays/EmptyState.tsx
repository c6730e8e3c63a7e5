import type { ReactNode } from "react";
import { Icon, type IconId } from "../icons/Icon";

type EmptyStateProps = {
  readonly icon: IconId;
  /** What is missing, in one sentence. */
  readonly title: ReactNode;
  /** What to do about it. */
  readonly children?: ReactNode;
};

export const EmptyState = ({ icon, title, children }: EmptyStateProps) => (
  <div className="flex-col items-center ph3 pv3p5 f7 tc muted">
    <Icon icon={icon} color=":ui-gray" />
    <p className="mt2 medium text-text">{title}</p>
    {children}
  </div>
);
