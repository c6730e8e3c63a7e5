/**
 * Colours, type, spacing, shape and motion of both flavours in both themes. A token is named as the class that
 * uses it: `bg-ui-off` shows `ui-off`, `pa2` is `space-2`.
 */

export type Flavour = "kestrane" | "plumetta";
export type Theme = "light" | "dark";

/** The same in every theme and flavour. */
export const measures = {
  "font-ui":
    '"Inter", ui-sans-serif, system-ui, -apple-system, "Segoe UI", "Helvetica Neue", Arial, sans-serif',
  "font-script": '"Courier Prime", "Courier New", Courier, "Liberation Mono", monospace',
  "font-document":
    '"Inter", ui-sans-serif, system-ui, -apple-system, "Segoe UI", "Helvetica Neue", Arial, sans-serif',
  f1: "2.25rem",
  f2: "1.75rem",
  f3: "1.375rem",
  f4: "1.125rem",
  f5: "1rem",
  f6: "0.875rem",
  f7: "0.8125rem",
  f8: "0.75rem",
  f9: "0.6875rem",
  "lh-title": "1.25",
  "lh-copy": "1.5",
  "lh-control": "1.25rem",
  regular: "400",
  medium: "500",
  semibold: "600",
  bold: "700",
  "space-1": "0.25rem",
  "space-1p5": "0.375rem",
  "space-2": "0.5rem",
  "space-2p5": "0.75rem",
  "space-3": "1rem",
  "space-3p5": "1.5rem",
  "space-4": "2rem",
  "space-5": "4rem",
  "space-6": "8rem",
  br1: "0.25rem",
  br2: "0.375rem",
  br3: "0.625rem",
  br4: "1rem",
  "br-pill": "62.5rem",
  "br-100": "100%",
  "nav-bar": "3rem",
  "top-bar": "2.75rem",
  sidebar: "20rem",
  "desk-sidebar": "17rem",
  comments: "22rem",
  "mobile-bar": "3.25rem",
  "mobile-tabs": "3.5rem",
  control: "2rem",
  "control-small": "1.625rem",
  "control-large": "2.75rem",
  row: "2rem",
  quick: "100ms ease-out",
  slide: "300ms ease",
  leave: "600ms ease",
} as const;

/** Grounds, neutrals, meanings, marks in the text and people. What the dark theme leaves out stays as it is. */
export const colors = {
  light: {
    ground: "#f9fafc",
    app: "#f1f2f6",
    page: "#ffffff",
    "page-read-only": "#fbf8f1",
    "page-container-read-only": "#f2eee4",
    "light-ui-off": "#f4f5f8",
    "ui-off": "#e7e9ee",
    "dark-ui-off": "#c6cad3",
    "ui-gray": "#868e99",
    field: "#8a919d",
    text: "#212529",
    muted: "#505761",
    "strong-muted": "#616973",
    overlay: "#1b1c204d",
    "info-wash": "#d0ebff",
    "info-mark": "#228be6",
    "info-ink": "#1864ab",
    "success-wash": "#d3f9d8",
    "success-mark": "#2f9e44",
    "success-ink": "#167b30",
    "warning-wash": "#ffe8cc",
    "warning-mark": "#e8590c",
    "warning-ink": "#be3b01",
    "error-wash": "#ffe3e3",
    "error-mark": "#e03131",
    "error-ink": "#c62627",
    "ai-wash": "#e5dbff",
    "ai-mark": "#7950f2",
    "ai-ink": "#5f3dc4",
    synced: "#0b8a72",
    online: "#37a84b",
    "page-text": "#212529",
    match: "#ffe894",
    "match-current": "#ffc933",
    "comment-mark": "#fff3bf",
    "comment-mark-open": "#ffe274",
    added: "#d8f5dd",
    removed: "#ffe0e0",
    misspelt: "#e03131",
    placeholder: "#616973",
    "page-line": "#d5d9e0",
    "shadow-control": "0 0 0 1px #14182814, 0 1px 2px #14182814",
    "shadow-small": "0 0 0 1px #1418280f, 0 2px 4px #1418280a, 0 10px 28px -6px #1418282e",
    "shadow-page": "0 0 0 1px #1418280d, 0 1px 2px #1418280a, 0 14px 36px -18px #14182826",
    "shadow-dialog": "0 0 24px 4px #cccccc",
    "collab-blue": "#0481ff",
    "collab-red": "#f30a0a",
    "collab-green": "#159700",
    "collab-magenta": "#cc00ab",
    "collab-purple": "#4f00d0",
    "collab-brown": "#9b5d00",
    "collab-teal": "#00a6a6",
    "collab-taupe": "#968f84",
    "face-blue": "#046fde",
    "face-red": "#e60205",
    "face-green": "#138403",
    "face-magenta": "#cc00ab",
    "face-purple": "#4f00d0",
    "face-brown": "#9b5d00",
    "face-teal": "#097f7f",
    "face-taupe": "#777167",
    "revision-blue": "#3d70c7",
    "revision-pink": "#cb3973",
    "revision-yellow": "#867009",
    "revision-green": "#467d5a",
    "revision-goldenrod": "#926407",
    "revision-buff": "#7d694e",
    "revision-salmon": "#c44b02",
    "revision-cherry": "#c44846",
  },
  dark: {
    ground: "#101113",
    app: "#101113",
    page: "#1b1c20",
    "page-read-only": "#211f1a",
    "page-container-read-only": "#14130f",
    "light-ui-off": "#232429",
    "ui-off": "#2f3137",
    "dark-ui-off": "#4c4f59",
    "ui-gray": "#7f8490",
    field: "#757b87",
    text: "#e3e5ea",
    muted: "#b0b4bf",
    "strong-muted": "#979ca8",
    overlay: "#000000a6",
    "info-wash": "#14293d",
    "info-mark": "#5eaffa",
    "info-ink": "#80c1fe",
    "success-wash": "#182e1a",
    "success-mark": "#6bc075",
    "success-ink": "#8ace90",
    "warning-wash": "#38220f",
    "warning-mark": "#f29b55",
    "warning-ink": "#f5ad76",
    "error-wash": "#3b1e1d",
    "error-mark": "#f28581",
    "error-ink": "#f99e9a",
    "ai-wash": "#27243d",
    "ai-mark": "#a89af8",
    "ai-ink": "#b9affd",
    synced: "#0ab385",
    online: "#53b060",
    "page-text": "#cfd2d9",
    match: "#4b3f12",
    "match-current": "#6c5300",
    "comment-mark": "#3a3317",
    "comment-mark-open": "#5a4c18",
    added: "#1e3b26",
    removed: "#4a2426",
    misspelt: "#ff8787",
    placeholder: "#979ca8",
    "page-line": "#3a3c43",
    "shadow-control": "0 0 0 1px #ffffff14, 0 1px 2px #00000066",
    "shadow-small": "0 0 0 1px #ffffff17, 0 2px 4px #00000040, 0 14px 32px -6px #000000a6",
    "shadow-page": "0 0 0 1px #ffffff0d, 0 14px 36px -18px #00000099",
    "shadow-dialog": "0 0 24px 4px #333333",
    "collab-blue": "#42a0ff",
    "collab-red": "#f85d5d",
    "collab-green": "#6cd75b",
    "collab-magenta": "#ff80eb",
    "collab-purple": "#b98fff",
    "collab-brown": "#cd994b",
    "collab-teal": "#00bdbd",
    "collab-taupe": "#968f84",
    "revision-blue": "#669bf3",
    "revision-pink": "#f8689d",
    "revision-yellow": "#b0993f",
    "revision-green": "#6ca680",
    "revision-goldenrod": "#c29245",
    "revision-buff": "#ad977b",
    "revision-salmon": "#fb6f2c",
    "revision-cherry": "#f1736d",
  },
} as const;

const primaryShades = [
  "1",
  "5",
  "10",
  "20",
  "30",
  "35",
  "40",
  "50",
  "60",
  "70",
  "80",
  "90",
  "95",
  "99",
] as const;

/** `Plumetta`'s fill is light and carries black; words and icons take the ink. */
export const primary = {
  kestrane: {
    light: {
      primary: "#4c1bb8",
      "primary-hover": "#5b37c2",
      "primary-pressed": "#39148a",
      "on-primary": "#ffffff",
      "primary-ink": "#4c1bb8",
      "primary-wash": "#efebfa",
      "primary-wash-strong": "#e2daf6",
      focus: "#786cff",
      selection: "#dcd3f6",
      ...shadesOf(
        "primary",
        primaryShades,
        "#eae5f7 #d7cdf0 #c5b9f2 #9981e5 #7758d4 #786cff #5b37c2 #4c1bb8 #39148a #2e176b #270e5d #130b25 #725ddc #270e5d",
      ),
    },
    dark: {
      primary: "#725ddc",
      "primary-hover": "#6751d4",
      "primary-pressed": "#5a45c0",
      "on-primary": "#ffffff",
      "primary-ink": "#b4a8f5",
      "primary-wash": "#2b2740",
      "primary-wash-strong": "#383154",
      focus: "#9a8cff",
      selection: "#453a72",
      ...shadesOf(
        "primary",
        primaryShades,
        "#28243b #312b4a #3b335b #4e4382 #6250b4 #8d80ff #9484ec #a698f2 #b4a8f5 #c5bbf8 #d5cefa #e9e5fd #725ddc #d5cefa",
      ),
    },
  },
  plumetta: {
    light: {
      primary: "#f2c93a",
      "primary-hover": "#f6d456",
      "primary-pressed": "#e5ba26",
      "on-primary": "#000000",
      "primary-ink": "#705200",
      "primary-wash": "#fdf4d3",
      "primary-wash-strong": "#fae9ae",
      focus: "#b07f00",
      selection: "#fbe8a6",
      ...shadesOf(
        "primary",
        primaryShades,
        "#fff9e3 #fef2c9 #fce9a6 #f8da72 #f5d053 #f2c93a #b88a00 #f2c93a #8a6500 #705200 #574000 #2e2200 #ddb21f #574000",
      ),
    },
    dark: {
      primary: "#f2c93a",
      "primary-hover": "#f6d456",
      "primary-pressed": "#ddb21f",
      "on-primary": "#000000",
      "primary-ink": "#f2c93a",
      "primary-wash": "#322c19",
      "primary-wash-strong": "#443a1b",
      focus: "#f2c93a",
      selection: "#5c4e20",
      ...shadesOf(
        "primary",
        primaryShades,
        "#2c2819 #38311b #463c1c #65551d #8d741f #f2c93a #d9b02c #f2c93a #f4d159 #f6d975 #f8e196 #fcf0cb #ddb21f #f8e196",
      ),
    },
  },
} as const;

/** 0 and 10 are washes, 20 and 30 lines, 40 to 60 marks; the ink is for words. */
const hueShades = ["0", "10", "20", "30", "40", "50", "60", "70", "80", "90", "ink"] as const;
const grayShades = ["0", "5", "10", "20", "30", "40", "50", "60", "70", "80", "85", "90", "95"] as const;

const hues = {
  red: {
    light: "#fff5f5 #ffe3e3 #ffc9c9 #ffa8a8 #ff8787 #ff6b6b #fa5252 #f03e3e #e03131 #c92a2a #c62627",
    dark: "#2a1918 #3b1e1d #542726 #743332 #a54746 #e4706d #f28581 #f99e9a #fcb8b4 #fed4d1 #f99e9a",
  },
  pink: {
    light: "#fff0f6 #ffdeeb #fcc2d7 #faa2c1 #f783ac #f06595 #e64980 #d6336c #c2255c #a61e4d #a61e4d",
    dark: "#29181d #3a1e26 #532634 #713247 #a14564 #df6e92 #ee83a4 #f59cb6 #f9b7c9 #fdd3dd #f59cb6",
  },
  grape: {
    light: "#f8f0fc #f3d9fa #eebefa #e599f7 #da77f2 #cc5de8 #be4bdb #ae3ec9 #9c36b5 #862e9c #862e9c",
    dark: "#241a27 #312036 #462a4d #5f386a #874f96 #be79d0 #ce8cdf #d9a4e7 #e3bcee #efd6f5 #d9a4e7",
  },
  violet: {
    light: "#f3f0ff #e5dbff #d0bfff #b197fc #9775fa #845ef7 #7950f2 #7048e8 #6741d9 #5f3dc4 #5f3dc4",
    dark: "#1e1c2b #27243d #363057 #4a4078 #695aab #9887eb #a89af8 #b9affd #cac4fe #dedbfe #b9affd",
  },
  indigo: {
    light: "#edf2ff #dbe4ff #bac8ff #91a7ff #748ffc #5c7cfa #4c6ef5 #4263eb #3b5bdb #364fc7 #364fc7",
    dark: "#191e2b #1f263e #29345a #37477c #4c63b0 #7592f1 #87a4fe #a0b8fe #b8cbff #d4dffe #a0b8fe",
  },
  blue: {
    light: "#e7f5ff #d0ebff #a5d8ff #74c0fc #4dabf7 #339af0 #228be6 #1c7ed6 #1971c2 #1864ab #1864ab",
    dark: "#131f2b #14293d #163958 #1a4d7a #1e6dad #449eed #5eaffa #80c1fe #a3d1ff #c8e3ff #80c1fe",
  },
  cyan: {
    light: "#e3fafc #c5f6fa #99e9f2 #66d9e8 #3bc9db #22b8cf #15aabf #1098ad #0c8599 #0b7285 #0b7285",
    dark: "#0d2226 #022d34 #003e48 #045460 #067686 #09abc1 #06bed7 #55cde3 #8cdbea #bae9f3 #55cde3",
  },
  teal: {
    light: "#e6fcf5 #c3fae8 #96f2d7 #63e6be #38d9a9 #20c997 #12b886 #0ca678 #099268 #087f5b #027a57",
    dark: "#10221b #0c2f23 #02412f #025840 #027c5b #0ab385 #3ac496 #6ed1ab #99ddc1 #c1ebd8 #6ed1ab",
  },
  green: {
    light: "#ebfbee #d3f9d8 #b2f2bb #8ce99a #69db7c #51cf66 #40c057 #37b24d #2f9e44 #2b8a3e #167b30",
    dark: "#152216 #182e1a #1c4021 #23572b #2d7b3a #53b060 #6bc075 #8ace90 #aadbae #cbe9cd #8ace90",
  },
  lime: {
    light: "#f4fce3 #e9fac8 #d8f5a2 #c0eb75 #a9e34b #94d82d #82c91e #74b816 #66a80f #5c940d #4a7a00",
    dark: "#1a2113 #202c13 #2b3d15 #3a5417 #628830 #8cbc53 #a0cd6d #add386 #bbd7a0 #d5e7c4 #add386",
  },
  yellow: {
    light: "#fff9db #fff3bf #ffec99 #ffe066 #ffd43b #fcc419 #fab005 #f59f00 #f08c00 #e67700 #906402",
    dark: "#241d0e #312609 #463401 #5e4700 #a68008 #dfb032 #efc356 #e9c673 #e3c990 #eedebb #e9c673",
  },
  orange: {
    light: "#fff4e6 #ffe8cc #ffd8a8 #ffc078 #ffa94d #ff922b #fd7e14 #f76707 #e8590c #d9480f #be3b01",
    dark: "#281b11 #38220f #502d0e #6e3b0a #a65c12 #e38837 #f29b55 #f5ad76 #f5c099 #fad8c0 #f5ad76",
  },
  purple: {
    light: "#f3f0ff #e5dbff #d0bfff #b197fc #9775fa #845ef7 #7950f2 #7048e8 #6741d9 #5f3dc4 #5f3dc4",
    dark: "#1e1c2b #27243d #363057 #4a4078 #695aab #9887eb #a89af8 #b9affd #cac4fe #dedbfe #b9affd",
  },
} as const;

export const gray = {
  light:
    "#f8f9fa #f9fafb #f1f3f5 #e9ecef #dee2e6 #ced4da #adb5bd #868e96 #495057 #343a40 #343638 #212529 #060504",
  dark: "#1e1f23 #222327 #28292e #32343a #40424a #545761 #757985 #969ba6 #b5b9c2 #cfd2d9 #d9dbe1 #e6e8ec #f6f7f9",
} as const;

function shadesOf<Name extends string, Shade extends string>(
  name: Name,
  shades: readonly Shade[],
  values: string,
): Record<`${Name}-${Shade}`, string> {
  const list = values.split(" ");
  // Safe: every shade gets its key.
  return Object.fromEntries(shades.map((shade, index) => [`${name}-${shade}`, list[index]!])) as never;
}

type Hue = keyof typeof hues;
export const hueNames = Object.keys(hues) as readonly Hue[];
type HueToken = `${Hue}-${(typeof hueShades)[number]}` | `gray-${(typeof grayShades)[number]}`;

/** The palette of one theme. */
export const paletteOf = (theme: Theme) =>
  Object.assign(
    {},
    ...hueNames.map((hue) => shadesOf(hue, hueShades, hues[hue][theme])),
    shadesOf("gray", grayShades, gray[theme]),
  ) as Record<HueToken, string>;

export type ColorToken = keyof typeof colors.light | keyof typeof primary.kestrane.light | HueToken;

/** Every colour as one flavour shows it in one theme. */
export const colorsOf = (flavour: Flavour, theme: Theme): Record<ColorToken, string> => ({
  ...colors.light,
  ...colors[theme],
  ...primary[flavour][theme],
  ...paletteOf(theme),
});
