import { IconButton, type IconButtonProps } from "@client/ui/buttons/IconButton";

type Props = Omit<IconButtonProps, "tooltip" | "label"> & { readonly label: string };

/** An icon of the navigation bar. The caret stays in the text. */
export const NavButton = ({ label, ...button }: Props) => (
  <IconButton
    size={20}
    keepFocus
    aria-label={label}
    // An empty one while its panel is open: without any, the button would be made anew.
    tooltip={button["aria-expanded"] ? {} : { label, placement: ":bottom" }}
    {...button}
  />
);
