import { colors, measures, paletteOf, primary, type Theme } from "./tokens";
import { utilityClasses } from "./utilities";

const variables = (values: Readonly<Record<string, string>>) =>
  Object.entries(values)
    .map(([name, value]) => `--${name}:${value}`)
    .join(";");

const grounds = (theme: Theme) =>
  `color-scheme:${theme};${variables({ ...colors[theme], ...paletteOf(theme) })}`;

/**
 * The tokens and the single-purpose classes. "plumetta" on the root element chooses that flavour, "dark-mode" or
 * "light-mode" on any element turns everything in it.
 */
export const styleSheet =
  (): string => `/* biome-ignore-all format lint: written by src/client/ui/styles/write.ts */
@layer base, controls, utilities;
:root{${variables(measures)}}
:root,.light-mode{${grounds("light")};${variables(primary.kestrane.light)}}
.plumetta,.plumetta .light-mode{${variables(primary.plumetta.light)}}
.dark-mode{${grounds("dark")};${variables(primary.kestrane.dark)}}
.plumetta.dark-mode,.plumetta .dark-mode{${variables(primary.plumetta.dark)}}
.dark-mode,.light-mode{color:var(--text)}
@media (prefers-reduced-motion: reduce){:root{--quick:0ms linear;--slide:0ms linear;--leave:0ms linear}}
@layer utilities{
${utilityClasses()}
}
`;
