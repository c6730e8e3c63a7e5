/*
 * Checks the line of text that formulaLine gives for a Word formula. Each case is in a short
 * notation, which a helper turns into the XML that formulaLine parses.
 */
import { expect, test } from "vitest";
import { formulaLine } from "./word-formula";

/** "f(num('a') den('b'))" is a fraction, and "chr=|" a setting. */
function formula(short: string): string {
  // A value ends at a space or ")", so "endChr=)" gives an empty one and leaves the bracket to
  // close dPr.
  const xml = short
    .replaceAll("&", "&amp;")
    .replace(/'(.*?)'|(\w+)=([^\s)]*)/g, (_, text: string, name: string, value: string) =>
      name ? `<m:${name} m:val="${value}" />` : `<m:r><m:t>${text}</m:t></m:r>`,
    );
  // A ")" doesn't say what it closes, so the names wait here: in "e(d('x'))" the first closes d,
  // the second e.
  const open: string[] = [];
  const whole = xml.replace(/(\w+)\(|\)/g, (_, name?: string) => {
    if (name) open.push(name);
    return name ? `<m:${name}>` : `</m:${open.pop()}>`;
  });
  return `<m:oMath>${whole}</m:oMath>`;
}

test.each([
  ["nary(sub('0') sup('1') e('x'))", "∫_0^1 x"],
  ["nary(naryPr(chr=∑) sub('i=1') sup('n') e('i'))", "∑_(i=1)^n i"],
  ["rad(deg('3') e('8'))", "³√8"],
  ["rad(deg('n') e('8'))", "8^(1/n)"],
  ["rad(radPr(degHide=1) deg() e('x+1'))", "√(x+1)"],
  ["d(dPr(begChr=[ endChr=]) e('0,1'))", "[0,1]"],
  ["sSup(e(d(dPr(begChr=| endChr=|) e('x'))) sup('2'))", "|x|^2"],
  ["d(e(m(mr(e('a') e('b')) mr(e('c') e('d')))))", "(a, b; c, d)"],
  ["d(dPr(begChr={ endChr=) e(eqArr(e('x,&x>0') e('0,&x=0'))))", "{x,x>0; 0,x=0"],
  ["bar(barPr(pos=top) e('x'))", "x\u0305"],
  ["acc(e('x'))", "x\u0302"],
  ["f(num('a') den('b+c'))", "a/(b+c)"],
  ["sSup(e(f(num('a') den('b'))) sup('2'))", "(a/b)^2"],
])("%s is %j", (short, line) => {
  expect(formulaLine(formula(short))).toBe(line);
});
