import { colors, measures, paletteOf } from "../styles/tokens";
import { symbolNames } from "./sprite";

const symbol = (group: string, name: string) =>
  `<li><svg class="icon-gray-80" width="36" height="36" aria-hidden="true"><use href="/img/icons.svg#${group}--${name}"/></svg>${name}</li>`;

const groups = () =>
  symbolNames().map(
    ([group, names]) => `<h3>${group}</h3><ul>${names.map((name) => symbol(group, name)).join("")}</ul>`,
  );

/** "/style.html": every symbol with its name, for whoever looks for an icon. */
export const iconPage = (): string => `<!doctype html>
<html lang="en"><meta charset="utf-8"><title>Style</title><link rel="prefetch" href="/img/icons.svg">
<style>
body{margin:2rem;background:${colors.light.ground};color:${colors.light.text};font:13px ${measures["font-ui"]}}
ul{display:grid;grid-template-columns:repeat(auto-fill,8rem);gap:1rem;padding:0}
li{display:grid;justify-items:center;gap:.25rem}
.icon-gray-80{color:${paletteOf("light")["gray-80"]};fill:none;stroke:currentcolor;stroke-width:1.3;stroke-linecap:round;stroke-linejoin:round}
</style>
<h1>The Style</h1><h2>Icons</h2>
${groups().join("\n")}
</html>
`;
