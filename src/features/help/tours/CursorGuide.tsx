/*
 * Draws a pointer, or an eye, at one spot of the window for the cursor guide that the state holds.
 * The spot comes from the box of a named element or from a fixed position.
 */
import { useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { OverlayLayer } from "@client/ui/overlays/OverlayLayer";
import { classes } from "@client/ui/styles/colors";
import { useTarget } from "./use-target";

const EYE_ABOVE = 16;
/** The drawing with its way. */
const POINTER = 40;

/** Points at the control that comes next. Without one on the screen there is nothing to see. */
export function CursorGuide() {
  const guide = useQuery(":ui/cursor-guide");
  const box = useTarget(guide?.["element-id"]);
  const isEye = guide?.kind === ":eye";
  // A box from 100 to 200 across and 50 to 90 down puts the cursor at (150, 70), but the eye at
  // (150, 34), 16 above its top edge.
  const middle =
    box && ([(box.left + box.right) / 2, isEye ? box.top - EYE_ABOVE : (box.top + box.bottom) / 2] as const);
  // A named element wins over `pos`: while its box is missing nothing is drawn, even if `pos` is
  // set.
  const place = guide?.["element-id"] ? middle : guide?.pos;
  if (!place) return null;
  // Just `:left` and `:top` flip the drawing; `:right` and `:bottom` leave it as it is. The
  // window's edge flips it too: at a width of 1000, any x above 960 does.
  const sides = Array.isArray(guide?.["dir"]) ? guide["dir"] : [];
  return (
    <OverlayLayer isTopmost>
      <div
        aria-hidden
        className={classes(
          "cursor-guide",
          isEye && "is-eye",
          (sides.includes(":left") || place[0] > innerWidth - POINTER) && "is-left",
          (sides.includes(":top") || place[1] > innerHeight - POINTER) && "is-above",
        )}
        style={{ translate: `${place[0]}px ${place[1]}px` }}
      >
        <Icon icon={isEye ? ":phosphor/eye" : ":things/cursor"} size={isEye ? 24 : 32} noColor />
      </div>
    </OverlayLayer>
  );
}
