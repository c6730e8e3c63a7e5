import type { Text } from "@client/core/views/translation";
import type { IconId } from "@client/ui/icons/Icon";
import type { Color } from "@client/ui/styles/colors";
import type { BreakdownStatus } from "@model/production/types";

type StatusLook = {
  readonly value: BreakdownStatus;
  readonly label: string;
  readonly icon: IconId;
  readonly color: Color;
};

/** How far the breakdown of a scene is. */
export const breakdownStatuses = (text: Text): readonly StatusLook[] => [
  {
    value: ":none",
    label: text("breakdown/not-tagged", "Not tagged"),
    icon: ":phosphor/circle-dashed",
    color: ":gray",
  },
  {
    value: ":tagged",
    label: text("breakdown/in-progress", "In Progress"),
    icon: ":desk/progress",
    color: ":orange",
  },
  { value: ":done", label: text("done", "Done"), icon: ":phosphor/check-circle", color: ":green" },
];
