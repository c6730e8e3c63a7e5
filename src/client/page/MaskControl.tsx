import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";

/** Below so many lines the control in the toolbar is near enough. A phone has no toolbar. */
const LONG_SECTION_LINES = 30;

/** Brings back the whole script while the page shows one section. A copy that is limited to a beat has no more. */
export function MaskControl() {
  const { text } = useApp();
  const isNarrow = useQuery(":window/narrow?");
  const isMasked = useQuery(":page/mask")?.["active?"];
  const isLimited = useQuery(":edited-draft")?.info?.["excerpt-config"]?.["focus-beat-id"];
  if (!isMasked || isLimited) return null;
  return (
    <SecondaryButton small={!isNarrow} onClick={event(":page/unmask")}>
      {text("page/unmask", "Remove section focus")}
    </SecondaryButton>
  );
}

export function MaskFoot() {
  const isMasked = useQuery(":page/mask")?.["active?"];
  const isFocusMode = useQuery(":focus-mode?");
  const isNarrow = useQuery(":window/narrow?");
  const height = useQuery(":page/display-lines") ?? 0;
  if (!isMasked || isFocusMode || (!isNarrow && height <= LONG_SECTION_LINES)) return null;
  return (
    <div className="flex-cc pt3">
      <MaskControl />
    </div>
  );
}
