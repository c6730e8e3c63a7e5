/** Chinese, Japanese and Korean characters with their signs, for use between the brackets of a pattern. */
export const WIDE = String.raw`\u2e80-\u9fff\uac00-\ud7a3\uf900-\ufaff\ufe30-\ufe6f\uff01-\uff60\uffe0-\uffe6\u{20000}-\u{3ffff}`;

const wide = new RegExp(`[${WIDE}]`, "u");

/** Such characters are as wide as the type is high, and a line may end between any two of them. */
export const hasWide = (text: string): boolean => wide.test(text);

const NEVER_FIRST = String.raw`\s\p{M}\p{Cf}\p{Pe}\p{Pi}\p{Pf}!"%',\-./:;?|¢°‐‑‒–․‥…‧‰′″‼⁇⁈⁉℃、。々〜〻゛゜ゝゞ゠・ヽヾ﹐﹒﹔﹕﹖﹗﹪！％，．：；？｡､･￠`;
const NEVER_LAST = String.raw` \t-\r\u00a0\u2060\p{Ps}\p{Pi}\p{Pf}"$'+\\¡£¥±¿‑€﹩＄￡￥￦`;

const breaks = new RegExp(
  [
    `(?<=[${WIDE}])(?<![${NEVER_LAST}])(?=[^${NEVER_FIRST}]|[“‘][${WIDE}])`,
    `(?<=[^${NEVER_LAST}]|[${WIDE}][”’])(?=[${WIDE}])(?![${NEVER_FIRST}])`,
  ].join("|"),
  "gu",
);

/** The offsets beside wide characters at which a browser may end a line. */
export const wideBreaks = (text: string): number[] => Array.from(text.matchAll(breaks), ({ index }) => index);
