/*
 * Shows the exports of a table read and the button that starts a new one. Both parts take the
 * running state from useExports, so the button locks while the list shows a progress row.
 */
import { event } from "@client/core/loop/events";
import { momentText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { LoadingDots } from "@client/ui/displays/Dots";
import { useExports } from "./queries";

export function ExportButton({ label }: { readonly label?: string }) {
  const { text } = useApp();
  const { isRunning } = useExports();
  // The hooks come first, so this early return is allowed; without write access there is no
  // button, and the empty list below shows just its text.
  if (!useQuery(":write-access?")) return null;
  return (
    <SecondaryButton small loading={isRunning} disabled={isRunning} onClick={event(":table-read/export")}>
      {label ?? text("export", "Export")}
    </SecondaryButton>
  );
}

export function ExportsList({ isMobile = false }: { readonly isMobile?: boolean }) {
  const { text } = useApp();
  const { exports, isRunning } = useExports();
  // A first export that is still running counts as content: with no finished exports the list then
  // shows one progress row instead of the empty message.
  if (exports.length === 0 && !isRunning) {
    return (
      <div className="table-read-empty">
        <p>{text("table-read/no-exports", "No exports yet.")}</p>
        <ExportButton label={text("table-read/export-table-read", "Export table read")} />
      </div>
    );
  }
  return (
    <div className="table-read-list">
      {isRunning && (
        <div className="table-read-row">
          <i className="table-read-words">{text("table-read/export-running", "Export running...")}</i>
          <LoadingDots small />
        </div>
      )}
      {exports.map(({ token, "inserted-at": at }) => (
        <div key={token} className="table-read-row">
          <span className="table-read-words">{momentText(at)}</span>
          <IconButton
            size={16}
            icon={isMobile ? ":phosphor/play" : ":phosphor/download-simple"}
            tooltip={isMobile ? text("table-read/play", "Play") : text("download", "Download")}
            onClick={
              isMobile
                ? event(":table-read/play-export", { token })
                : event(":open-link", { "backend-path": `/table_reads/${token}` })
            }
          />
        </div>
      ))}
    </div>
  );
}
