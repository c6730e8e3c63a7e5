import type { ReactNode } from "react";
import type { TooltipOptions } from "../overlays/Tooltip";
import { IconButton } from "./IconButton";

type InfoButtonProps = TooltipOptions & { readonly label: ReactNode; readonly "aria-label"?: string };

/** Has something to read: for a pointer, for the keyboard and after a tap. */
export const InfoButton = ({ "aria-label": name, ...tooltip }: InfoButtonProps) => (
  <IconButton
    icon=":ui/info"
    size={14}
    small
    noFrame
    aria-label={name}
    tooltip={{ wrap: true, ...tooltip, staysOnPress: true }}
  />
);
