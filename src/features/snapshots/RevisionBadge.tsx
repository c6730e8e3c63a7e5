import { classes } from "@client/ui/styles/colors";
import { capitalised } from "@model/document/text-patterns";

type Colored = { readonly color: string | undefined };

export const RevisionDot = ({ color, isLarge }: Colored & { readonly isLarge?: boolean }) =>
  color ? (
    <span
      role="img"
      aria-label={capitalised(color)}
      className={classes("revision-dot", isLarge && "is-large")}
      data-revision={color}
    />
  ) : null;

export const RevisionBadge = ({ color, label }: Colored & { readonly label?: string | undefined }) =>
  color ? (
    <span className="revision-badge" data-revision={color}>
      {label ?? capitalised(color)}
    </span>
  ) : null;
