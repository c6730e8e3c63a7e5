import { useQuery } from "@client/core/views/view";
import { classes } from "../styles/colors";

/** What the client is busy with, and the messages that follow each other meanwhile. */
type Spinner = { readonly title?: string | null; readonly "all-messages"?: readonly unknown[] | null };

export function SpinnerPanel() {
  const spinner = useQuery(":ui/spinner") as Spinner | null | undefined;
  const message = useQuery(":ui/set", ":spinner-message") as string | null | undefined;
  const hasText = Boolean(spinner?.title || spinner?.["all-messages"]?.length);
  return (
    <div
      role="status"
      className={classes("flex items-center gap3 sans", !message && "justify-center")}
      style={{ minWidth: 256 }}
    >
      <span className="loader flex-n" />
      {hasText && (
        <div className="flex-col">
          <span className="semibold f5">{spinner?.title}</span>
          <span className="muted f6">
            {message && (
              <span key={message} className="fade-in">
                {message}
              </span>
            )}
            <span className="o-0">.</span>
          </span>
        </div>
      )}
    </div>
  );
}

/** The spinner over the page, whose text would show through it. */
export const SpinnerDialog = () => (
  <div className="dialog-card" style={{ width: "auto" }}>
    <SpinnerPanel />
  </div>
);
