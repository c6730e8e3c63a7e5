import type { Keyword } from "@model/data";
import type { CSSProperties } from "react";
import { assetUrl } from "../asset-url";
import { Tooltip, type TooltipOptions } from "../overlays/Tooltip";
import { type Color, classes, themeColor } from "../styles/colors";
import { outlines } from "./glyphs";

/** `":phosphor/star"` is a drawing of the outline set, any other id a symbol of the client's own. */
export type IconId = Keyword;

export type IconProps = {
  readonly icon: IconId;
  readonly color?: Color | null;
  readonly size?: number | string;
  /** "fill" or "bold". */
  readonly variant?: string;
  readonly tooltip?: string | TooltipOptions;
  readonly tooltipPlacement?: TooltipOptions["placement"];
  readonly tooltipOffset?: TooltipOptions["offset"];
  readonly stroke?: Color;
  readonly outline?: Color;
  readonly hoverColor?: Color;
  readonly mirror?: boolean;
  readonly style?: CSSProperties;
  readonly className?: string;
  /** Draws the name from the outline set, whatever its namespace. */
  readonly outlineSet?: boolean;
  /** Takes the colour around it. */
  readonly noColor?: boolean;
};

const outlineNames = new Set(outlines.split(/\s+/).map((entry) => entry.split("=")[0]));

function parts(icon: IconId): { group: string | undefined; name: string } {
  const slash = icon.indexOf("/");
  return slash < 0
    ? { group: undefined, name: icon.slice(1) }
    : { group: icon.slice(1, slash), name: icon.slice(slash + 1) };
}

/** `":sidebar.snapshots/hub"` is "sidebar-snapshots--hub", `":import-feedback/3"` "import_feedback--3". */
function symbolId(icon: IconId, variant?: string): string {
  const { group = "ui", name } = parts(icon);
  const ending = variant ? `-${themeColor(variant)}` : "";
  return `${group.replaceAll("-", "_").replaceAll(".", "-")}--${name}${ending}`;
}

/** The width that draws a line of about 1.5 px at any size of the icon. */
const lineWidth = (size: number | string): number => {
  const pixels = Number.parseFloat(String(size)) || 24;
  return Math.min(3, 24 / pixels + 0.6);
};

const box = (size: number | string) => ({
  width: typeof size === "number" || /^[\d.]+$/.test(size) ? `${Number(size) / 16}rem` : size,
});

function Glyph({
  id,
  size,
  style,
  ...rest
}: {
  id: string;
  size: number | string;
  style?: CSSProperties;
  className?: string | undefined;
}) {
  const { width } = box(size);
  const line = { "--line": lineWidth(size) } as CSSProperties;
  const address = `${assetUrl("/img/icons.svg")}#${id}`;
  return (
    <svg {...rest} aria-hidden="true" style={{ ...line, ...style, width, height: width }}>
      <use href={address} xlinkHref={address} />
    </svg>
  );
}

type OutlineIconProps = Pick<IconProps, "icon" | "size" | "color" | "mirror"> & { readonly weight?: string };

/** A drawing of the outline set by its name alone. */
function OutlineIcon({ icon, size = 24, weight = "bold", color, mirror }: OutlineIconProps) {
  let { name } = parts(icon);
  if (!outlineNames.has(name)) {
    console.warn("No drawing for the icon", icon);
    name = "rabbit";
  }
  const isFilled = themeColor(weight) === "fill";
  return (
    <span
      className={classes("flex-cc flex-n", color && `icon-${themeColor(color)}`)}
      style={mirror ? { transform: "scale(-1,1)" } : undefined}
    >
      <Glyph id={`outline--${name}${isFilled ? "-fill" : ""}`} size={size} className="icon" />
    </span>
  );
}

/** Every icon of the client. */
export function Icon(props: IconProps) {
  const { icon, size = 24, variant, stroke, outline, hoverColor, mirror, tooltip, noColor } = props;
  if (stroke && outline) console.warn("do not use both stroke and outline. they're the same");
  const color = noColor ? undefined : themeColor(props.color ?? ":text");
  const line = stroke ?? outline;
  const drawing =
    props.outlineSet || parts(icon).group === "phosphor" ? (
      <OutlineIcon icon={icon} size={size} {...{ color, mirror }} {...(variant ? { weight: variant } : {})} />
    ) : (
      <Glyph
        id={symbolId(icon, variant)}
        size={size}
        className={classes(
          "icon flex-n",
          props.className,
          hoverColor && `icon-${themeColor(hoverColor)}-hover`,
          color && `icon-${color}`,
          line && `stroke-${themeColor(line)}`,
        )}
        style={{
          ...props.style,
          ...(outline ? { strokeWidth: "1rem" } : {}),
          ...(mirror ? { transform: "scale(-1, 1)" } : {}),
        }}
      />
    );
  if (!tooltip) return drawing;
  const options =
    typeof tooltip === "string"
      ? { label: tooltip, placement: props.tooltipPlacement, offset: props.tooltipOffset }
      : tooltip;
  return <Tooltip {...options}>{drawing}</Tooltip>;
}
