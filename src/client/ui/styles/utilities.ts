import { type ColorToken, colors, hueNames, measures, primary } from "./tokens";

/** One rule: a class name and its declarations. */
type Rule = readonly [name: string, declarations: string];

const range = (from: number, to: number, step = 1) =>
  Array.from({ length: Math.floor((to - from) / step) + 1 }, (_, index) => from + index * step);

/** 1.75 is written "1p75" in a class. */
const inName = (value: number) => String(value).replace(".", "p");

/** The steps of `pa2`, `mb1p5`, `gap1`, `mr2px`. */
const spaces: readonly (readonly [step: string, value: string])[] = [
  ["0", "0"],
  ["1px", "1px"],
  ["2px", "2px"],
  ...Object.keys(measures)
    .filter((name) => name.startsWith("space-"))
    .map((name) => [name.slice(6), `var(--${name})`] as const),
];

const sides = { a: "", t: "-top", r: "-right", b: "-bottom", l: "-left", h: "-inline", v: "-block" } as const;

const spacing = (): Rule[] =>
  spaces.flatMap(([step, value]) => [
    ...Object.entries(sides).flatMap(([side, suffix]): Rule[] => [
      [`p${side}${step}`, `padding${suffix}:${value}`],
      [`m${side}${step}`, `margin${suffix}:${value}`],
      ...(step === "0" ? [] : [[`n${side}${step}`, `margin${suffix}:calc(-1*${value})`] as const]),
    ]),
    [`gap${step}`, `gap:${value}`] as const,
  ]);

const autoMargins: Rule[] = Object.entries(sides).map(([side, suffix]) => [
  `m${side}-auto`,
  `margin${suffix}:auto`,
]);

/** `w2`, `h1p75`, `minh-1` in rem; `w-50` in percent; `w36p5c` in characters of the page. */
const sizes = (): Rule[] => [
  ...[...range(0.5, 4, 0.25), ...range(5, 12), 14, 16, 18, 20, 24, 28, 32, 40, 48].flatMap((size): Rule[] => [
    [`w${inName(size)}`, `width:${size}rem`],
    [`h${inName(size)}`, `height:${size}rem`],
    [`minw-${inName(size)}`, `min-width:${size}rem`],
    [`minh-${inName(size)}`, `min-height:${size}rem`],
    [`mw${inName(size)}`, `max-width:${size}rem`],
    [`maxh-${inName(size)}`, `max-height:${size}rem`],
  ]),
  ...[10, 20, 25, 30, 33, 40, 50, 60, 70, 75, 80, 90, 100].flatMap((part): Rule[] => [
    [`w-${part}`, `width:${part === 33 ? "calc(100%/3)" : `${part}%`}`],
    [`h-${part}`, `height:${part === 33 ? "calc(100%/3)" : `${part}%`}`],
  ]),
  ...range(1, 80, 0.5).map((count): Rule => [`w${inName(count)}c`, `width:${count}ch`]),
  ["w-auto", "width:auto"],
  ["h-auto", "height:auto"],
  ["mw-100", "max-width:100%"],
  ["maxh-100", "max-height:100%"],
  ["minw-0", "min-width:0"],
  ["vh-100", "height:100vh"],
  ["h-top-bar", "height:var(--top-bar)"],
  ["h-nav-bar", "height:var(--nav-bar)"],
];

const levels = [
  0, 1, 2, 3, 4, 5, 10, 20, 100, 999, 1000, 1001, 1002, 1003, 1004, 1005, 1010, 9999, 10000, 10001, 10002,
  20000, 20001, 20002, 20003, 30000, 30001, 30002,
];

const layout: Rule[] = [
  ["db", "display:block"],
  ["di", "display:inline"],
  ["dib", "display:inline-block"],
  ["dn", "display:none"],
  ["grid", "display:grid"],
  ["contents", "display:contents"],
  ["flex", "display:flex"],
  ["inline-flex", "display:inline-flex"],
  ["flex-c", "display:flex;align-items:center"],
  ["flex-cc", "display:flex;align-items:center;justify-content:center"],
  ["flex-bc", "display:flex;align-items:center;justify-content:space-between"],
  ["flex-ec", "display:flex;align-items:center;justify-content:flex-end"],
  ["flex-nc", "display:flex;align-items:center"],
  ["flex-col", "display:flex;flex-direction:column"],
  ["flex-row", "flex-direction:row"],
  ["flex-wrap", "flex-wrap:wrap"],
  ["flex-n", "flex:none"],
  ["flex-g0", "flex-grow:0;flex-shrink:0"],
  ["flex-g1", "flex-grow:1;min-width:0"],
  ["flex-s0", "flex-shrink:0"],
  ["flex-s1", "flex-shrink:1"],
  ...["start", "center", "end", "stretch", "baseline"].flatMap((place): Rule[] => {
    const value = place === "start" || place === "end" ? `flex-${place}` : place;
    return [
      [`items-${place}`, `align-items:${value}`],
      [`self-${place}`, `align-self:${value}`],
    ];
  }),
  ["justify-start", "justify-content:flex-start"],
  ["justify-center", "justify-content:center"],
  ["justify-end", "justify-content:flex-end"],
  ["justify-between", "justify-content:space-between"],
  ...["relative", "absolute", "fixed", "sticky", "static"].map((value): Rule => [value, `position:${value}`]),
  ["absolute--fill", "inset:0"],
  ["fixed-centered", "right:0;margin-inline:auto"],
  ...["top", "right", "bottom", "left"].flatMap((side): Rule[] => [
    [`${side}-0`, `${side}:0`],
    [`${side}-1`, `${side}:1rem`],
    [`${side}-2`, `${side}:2rem`],
  ]),
  ...levels.map((level): Rule => [`z${level}`, `z-index:${level}`]),
  ...["auto", "hidden", "scroll", "visible"].flatMap((value): Rule[] => [
    [`overflow-${value}`, `overflow:${value}`],
    [`overflow-x-${value}`, `overflow-x:${value}`],
    [`overflow-y-${value}`, `overflow-y:${value}`],
  ]),
  ["pe-n", "pointer-events:none"],
  ["pe-a", "pointer-events:auto"],
  ["no-sel", "user-select:none"],
  ["user-select", "user-select:text"],
  ["pointer", "cursor:pointer"],
  ...["text", "default", "grab", "grabbing", "move", "not-allowed", "col-resize", "row-resize"].map(
    (value): Rule => [`cursor-${value}`, `cursor:${value}`],
  ),
  ...range(0, 100, 10).map((part): Rule => [`o-${part}`, `opacity:${part / 100}`]),
  ["fade-100", "transition:opacity 100ms ease-out"],
  ["fade-300", "transition:opacity var(--slide)"],
];

const type: Rule[] = [
  ...range(1, 9).map((size): Rule => [`f${size}`, `font-size:var(--f${size})`]),
  ...[400, 500, 600, 700].map((weight): Rule => [`fw-${weight}`, `font-weight:${weight}`]),
  ["normal", "font-weight:400;font-style:normal"],
  ["medium", "font-weight:500"],
  ["semibold", "font-weight:600"],
  ["bold", "font-weight:700"],
  ["i", "font-style:italic"],
  ["underline", "text-decoration:underline;text-underline-offset:.2em"],
  ["no-underline", "text-decoration:none"],
  ["strike", "text-decoration:line-through"],
  ["ttu", "text-transform:uppercase"],
  ["ttl", "text-transform:lowercase"],
  ["ttn", "text-transform:none"],
  ["lh-title", "line-height:var(--lh-title)"],
  ["lh-copy", "line-height:var(--lh-copy)"],
  ["lh-control", "line-height:var(--lh-control)"],
  ["lh-solid", "line-height:1"],
  ["sans", "font-family:var(--font-ui)"],
  ["mono", "font-family:var(--font-script)"],
  ["tl", "text-align:left"],
  ["tc", "text-align:center"],
  ["tr", "text-align:right"],
  ["tj", "text-align:justify"],
  ["truncate", "overflow:hidden;text-overflow:ellipsis;white-space:nowrap"],
  ["no-wrap", "white-space:nowrap"],
  ["pre-wrap", "white-space:pre-wrap"],
  ["break-word", "overflow-wrap:anywhere"],
  ...range(1, 10).map(
    (lines): Rule => [
      `line-clamp-${lines}`,
      `display:-webkit-box;-webkit-box-orient:vertical;-webkit-line-clamp:${lines};overflow:hidden`,
    ],
  ),
  ["v-mid", "vertical-align:middle"],
  ["v-top", "vertical-align:top"],
];

const line = "1px solid var(--b,var(--ui-off))";
const borders: Rule[] = [
  ["ba", `border:${line}`],
  ["bt", `border-top:${line}`],
  ["br", `border-right:${line}`],
  ["bb", `border-bottom:${line}`],
  ["bl", `border-left:${line}`],
  ["bn", "border:0"],
  ["bw0", "border-width:0"],
  ["bw1", "border-width:2px"],
  ["bw2", "border-width:4px"],
  ["b--solid", "border-style:solid"],
  ["b--dashed", "border-style:dashed"],
  ["b--dotted", "border-style:dotted"],
  ["br0", "border-radius:0"],
  ...range(1, 4).map((size): Rule => [`br${size}`, `border-radius:var(--br${size})`]),
  ["br-pill", "border-radius:var(--br-pill)"],
  ["br-100", "border-radius:var(--br-100)"],
  ["br--top", "border-bottom-left-radius:0;border-bottom-right-radius:0"],
  ["br--bottom", "border-top-left-radius:0;border-top-right-radius:0"],
  ["br--left", "border-top-right-radius:0;border-bottom-right-radius:0"],
  ["br--right", "border-top-left-radius:0;border-bottom-left-radius:0"],
  ["small-shadow", "box-shadow:var(--shadow-small)"],
  ["page-shadow", "box-shadow:var(--shadow-page)"],
  ["control-shadow", "box-shadow:var(--shadow-control)"],
  ["no-shadow", "box-shadow:none"],
];

/** What a colour name shows as words, as ground, as line and as icon. */
type Paint = { readonly name: string; readonly text: string; readonly bg: string; readonly line: string };

const plain = (name: string, value = `var(--${name})`): Paint => ({
  name,
  text: value,
  bg: value,
  line: value,
});

/**
 * `Plumetta`'s yellow can't be read as words or seen as a line, hues from 50 up are too light for words, and
 * white initials need darker faces than carets do.
 */
const paints = (): Paint[] => {
  const neutrals = (Object.keys(colors.light) as ColorToken[]).filter((name) => !name.startsWith("shadow-"));
  const hues = [...hueNames, "gray", "grey"].flatMap((hue): Paint[] => {
    const token = hue === "grey" ? "gray" : hue;
    const shades = token === "gray" ? [0, 5, 10, 20, 30, 40, 50, 60, 70, 80, 85, 90, 95] : range(0, 90, 10);
    const words = (shade: number) =>
      token === "gray"
        ? shade >= 70
          ? `var(--gray-${shade})`
          : shade >= 50
            ? "var(--strong-muted)"
            : `var(--gray-${shade})`
        : shade >= 50
          ? `var(--${token}-ink)`
          : `var(--${token}-${shade})`;
    return [
      { ...plain(hue, `var(--${token}-50)`), text: words(50) },
      ...shades.map((shade) => ({
        ...plain(`${hue}-${shade}`, `var(--${token}-${shade})`),
        text: words(shade),
      })),
    ];
  });
  return [
    ...neutrals.map(
      (name): Paint =>
        name.startsWith("collab-")
          ? {
              ...plain(name),
              text: `var(--${name.replace("collab", "face")})`,
              bg: `var(--${name.replace("collab", "face")})`,
            }
          : plain(name),
    ),
    { name: "primary", text: "var(--primary-ink)", bg: "var(--primary)", line: "var(--primary-40)" },
    ...Object.keys(primary.kestrane.light)
      // "icon-primary-hover" means primary under the pointer, so the shade of that name has no classes.
      .filter((name) => name !== "primary" && name !== "primary-hover")
      .map((name) => plain(name)),
    ...hues,
    plain("white", "#fff"),
    plain("black", "#000"),
    plain("transparent", "transparent"),
    plain("light-gray", "var(--gray-30)"),
    plain("page-color", "var(--page)"),
    plain("text-color", "var(--text)"),
  ];
};

/** Names that stand alone as a class; the other neutrals would catch elements that are named after their content. */
const standsAlone = (name: string) =>
  /^(muted|strong-muted|primary|on-primary|white|black|(collab|face|revision)-.+)$/.test(name) ||
  /-(\d+|ink|mark|wash)$/.test(name) ||
  /^(gray|grey)$/.test(name) ||
  (hueNames as readonly string[]).includes(name);

const colorClasses = (): string[] =>
  paints().flatMap(({ name, text, bg, line }) => [
    ...(standsAlone(name) ? [`.${name},.${name}-hover:hover{color:${text}}`] : []),
    ...(name in colors.light ? [`.text-${name},.text-${name}-hover:hover{color:${text}}`] : []),
    `.bg-${name},.bg-${name}-hover:hover{background-color:${bg}}`,
    `.b--${name},.b--${name}-hover:hover{border-color:${line}}`,
    `.icon-${name},.icon-${name}-hover:hover,button:hover>.icon-${name}-hover{color:${
      name === "primary" ? "var(--primary-ink)" : line
    }}`,
    `.stroke-${name}{stroke:${line};--icon-stroke:${line}}`,
  ]);

/** The single-purpose classes, one rule on a line. */
export function utilityClasses(): string {
  const rules = [...layout, ...autoMargins, ...spacing(), ...sizes(), ...type, ...borders];
  const names = new Set<string>();
  for (const [name] of rules) {
    if (names.has(name)) throw new Error(`Two rules for the class "${name}"`);
    names.add(name);
  }
  return [...rules.map(([name, declarations]) => `.${name}{${declarations}}`), ...colorClasses()].join("\n");
}
