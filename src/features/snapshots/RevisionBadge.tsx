/*
 * Shows a revision colour as a bare dot or as a badge with text. Both render nothing without a
 * colour and expose it as data-revision.
 */
import { useApp } from "@client/core/views/view";
import { classes, colorLabel } from "@client/ui/styles/colors";

type Colored = { readonly color: string | undefined };

/**
 * The dot has no text, so the colour's label goes into aria-label.
 */
export function RevisionDot({ color, isLarge }: Colored & { readonly isLarge?: boolean }) {
  const { text } = useApp();
  return color ? (
    <span
      role="img"
      aria-label={colorLabel(text, color)}
      className={classes("revision-dot", isLarge && "is-large")}
      data-revision={color}
    />
  ) : null;
}

export function RevisionBadge({ color, label }: Colored & { readonly label?: string | undefined }) {
  const { text } = useApp();
  return color ? (
    <span className="revision-badge" data-revision={color}>
      {label ?? colorLabel(text, color)}
    </span>
  ) : null;
}
