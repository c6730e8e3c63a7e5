import type { AppEvent } from "@client/core/loop/events";
import type { ProjectId } from "@client/core/records/script-records";
import { useApp, useQuery } from "@client/core/views/view";
import { classes, standardPalette, themeColor } from "@client/ui/styles/colors";
import type { Keyword } from "@model/data";
import { type Status, type StatusKind, statusName } from "@model/statuses/statuses";

const palette: readonly string[] = standardPalette;

/** A colour that the palette doesn't have shows no dot. */
export function StatusDot({ color }: { readonly color: Keyword | null | undefined }) {
  if (!color || !palette.includes(themeColor(color))) return null;
  return <span className={`status-dot bg-${themeColor(color)}-50`} />;
}

type Look = { readonly muted?: boolean | undefined; readonly onClick?: AppEvent | undefined };

/** A dot and a word. */
export function StatusView({ status, muted, onClick }: Look & { readonly status: Status | undefined }) {
  const { dispatch, text } = useApp();
  if (!status) return null;
  const className = classes("status-label", muted && "strong-muted");
  const content = (
    <>
      <StatusDot color={muted ? ":gray" : status.color} />
      <span className="truncate">{statusName(status, text)}</span>
    </>
  );
  return onClick ? (
    <button type="button" className={className} onClick={() => dispatch(onClick)}>
      {content}
    </button>
  ) : (
    <span className={className}>{content}</span>
  );
}

type LabelProps = Look & { readonly kind: StatusKind; readonly id: Keyword };

const OfProject = ({ projectId, kind, id, ...look }: LabelProps & { readonly projectId: ProjectId }) => (
  <StatusView status={useQuery(":statuses.desk/by-id", projectId, kind, id)} {...look} />
);

const OfOpenScript = ({ kind, id, ...look }: LabelProps) => (
  <StatusView status={useQuery(":statuses/by-id", kind, id)} {...look} />
);

/** Without a project the status is one of the open script's. An unknown one shows nothing. */
export const StatusLabel = ({
  projectId,
  ...label
}: LabelProps & { readonly projectId?: ProjectId | null }) =>
  projectId ? <OfProject projectId={projectId} {...label} /> : <OfOpenScript {...label} />;
