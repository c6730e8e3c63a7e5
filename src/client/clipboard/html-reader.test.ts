// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { htmlToParagraphs } from "./html-reader";

test.each([
  [
    '<ul><li role="checkbox" aria-checked="true"><s>Done</s></li></ul>',
    [[":list-check", { t: "Done" }, true]],
  ],
  [
    '<ul><li><input type="checkbox"><s>Two</s> three</li></ul>',
    [[":list-check", { t: "Two three", ms: [{ start: 0, end: 3, marks: { s: true } }] }, false]],
  ],
  ['<ul><li><input type="checkbox">Open</li></ul>', [[":list-check", { t: "Open" }, false]]],
  [
    '<u><a href="https://a.org/">Sea</a></u>',
    [[":general", { t: "Sea", ms: [{ start: 0, end: 3, marks: { link: "https://a.org/" } }] }, undefined]],
  ],
  ['<span style="font-weight: 600">Half</span>', [[":general", { t: "Half" }, undefined]]],
  [
    '<center>One</center><span style="display: block">Two</span><span>Three</span>',
    ["One", "Two", "Three"].map((t) => [":general", { t }, undefined]),
  ],
  [
    "<table><tr><th><p>Name</p></th>\n <th>Age</th></tr><tr><td><b>Ann</b></td><td></td></tr></table>",
    [
      [":general", { t: "Name | Age" }, undefined],
      [":general", { t: "Ann |", ms: [{ start: 0, end: 3, marks: { b: true } }] }, undefined],
    ],
  ],
  [
    '<figure><p><img src="a" alt="Dot"></p><figcaption><p>A dot</p></figcaption></figure>',
    [[":image", { t: "A dot" }, undefined]],
  ],
  ['<img src="data:image/png;base64,AA" alt="Dot"><hr>', []],
  [`<img src="data:image/png;base64,${"A".repeat(3000)}" alt="Sky">`, [[":image", { t: "Sky" }, undefined]]],
  [
    'Hello <img src="https://a.b/1f600.png" alt="😀"> there<img src="https://a.b/x.gif" width="1" alt="">, 10<sup>6</sup> x<span style="vertical-align:super">2</span> H<sub>2</sub>O',
    [[":general", { t: "Hello 😀 there, 10⁶ x² H₂O" }, undefined]],
  ],
  [
    'Press <img src="https://a.b/i.svg" style="width: 16px; height: 16px;">, so <img src="https://a.b/e.svg" alt="E=mc" style="width: 9.5ex; height: 5.2ex; vertical-align: -1ex;"> holds.',
    [[":general", { t: "Press , so E=mc holds." }, undefined]],
  ],
  [
    '<p>Rain.</p><p><img src="https://a.b/leaf.png" width="24" height="24"></p><p><img src="https://a.b/c.png" width="16">Sun.</p><img src="https://a.b/line.png" width="400" height="12"><p>Wind.</p>',
    [
      [":general", { t: "Rain." }, undefined],
      [":image", { t: "" }, undefined],
      [":general", { t: "Sun." }, undefined],
      [":image", { t: "" }, undefined],
      [":general", { t: "Wind." }, undefined],
    ],
  ],
  [
    "<hr><p>Rain.</p><hr><p>Sun.</p><div><hr><p></p></div>",
    [
      [":general", { t: "Rain." }, undefined],
      [":general", { t: "* * *" }, undefined],
      [":general", { t: "Sun." }, undefined],
    ],
  ],
])("%s", (html, expected) => {
  expect(htmlToParagraphs(html).map((each) => [each.kind, each.content, each["checked?"]])).toEqual(expected);
});

test("a comment that Word copies along is neither a sign in the sentence nor a footnote", () => {
  const html = `<p>She <a style="mso-comment-reference:MT_1">went</a><span class=MsoCommentReference><span><a
    class=msocomanchor id="_anchor_1" href="#_msocom_1" name="_msoanchor_1">[MT1]</a></span></span> home.</p>
    <div style='mso-element:comment-list'><hr class=msocomoff align=left size=1 width="33%"><div style='mso-element:comment'>
    <div id="_com_1" class=msocomtxt><a name="_msocom_1"></a><p class=MsoCommentText><a href="#_msoanchor_1"
    class=msocomoff>[MT1]</a>Why?</p></div></div></div>`;
  expect(htmlToParagraphs(html, true).map(({ content }) => content)).toEqual([{ t: "She went home." }]);
});

test("titles and signatures keep their side of the page", () => {
  const html =
    '<p style="text-align:center">* * *</p><div align="right">Yours,<p>J.</p><p style="text-align:start">PS</p></div>' +
    '<table align="center"><tr><td>Age</td></tr></table>';
  expect(htmlToParagraphs(html).map(({ content, format }) => [content?.t, format?.align])).toEqual([
    ["* * *", ":center"],
    ["Yours,", ":right"],
    ["J.", ":right"],
    ["PS", undefined],
    ["Age", undefined],
  ]);
});

test.each([
  [
    "Word",
    `<p>One.<a href="#_ftn1" name="_ftnref1"><span>[1]</span></a> Two.</p><p>Three.<a href="#_ftn2" name="_ftnref2">[2]</a></p>
    <div style="mso-element:footnote-list"><br clear=all><hr>
      <div id=ftn1><p><a href="#_ftnref1" name="_ftn1">[1]</a> A <i>b</i>.</p></div>
      <div id=ftn2><p><a href="#_ftnref2" name="_ftn2">[2]</a> C.</p><p>D.</p></div></div>`,
  ],
  [
    "Google Docs",
    `<p>One.<sup><a href="#ftnt1" id="ftnt_ref1">[1]</a></sup> Two.</p><p>Three.<sup><a href="#ftnt2" id="ftnt_ref2">[2]</a></sup></p><hr>
    <div><p><a href="#ftnt_ref1" id="ftnt1">[1]</a><span> A <i>b</i>.</span></p></div>
    <div><p><a href="#ftnt_ref2" id="ftnt2">[2]</a> C. D.</p></div>`,
  ],
  [
    "an encyclopedia",
    `<p>One.<sup id="cite_ref-1"><a href="https://e.org/w#cite_note-1"><span>[</span>1<span>]</span></a></sup> Two.</p>
    <p>Three.<sup id="cite_ref-2"><a href="https://e.org/w#cite_note-2">[2]</a></sup></p>
    <ol><li id="cite_note-1"><b><a href="https://e.org/w#cite_ref-1">^</a></b> A <i>b</i>.</li>
    <li id="cite_note-2"><b><a href="https://e.org/w#cite_ref-2">^</a></b> C. D.</li></ol>`,
  ],
])("footnotes come along from %s", (_, html) => {
  const [first, second, ...footnotes] = htmlToParagraphs(html, true);
  expect(footnotes.map(({ kind, content }) => [kind, content])).toEqual([
    [":footnote", { t: "A b.", ms: [{ start: 2, end: 3, marks: { i: true } }] }],
    [":footnote", { t: "C. D." }],
  ]);
  const marker = (start: number, index: number) => [
    { start, end: start + 1, marks: { footnote: footnotes[index]!.id } },
  ];
  expect([first?.content, second?.content]).toEqual([
    { t: "One.* Two.", ms: marker(4, 0) },
    { t: "Three.*", ms: marker(6, 1) },
  ]);
});

test("a source with two numbers becomes two footnotes, and the heading above it stays", () => {
  const html = `<p>One.<sup id="r1"><a href="#n">[1]</a></sup> Two.<sup id="r2"><a href="#n">[1]</a></sup></p>
    <div id="notes"><h2>Notes</h2><p id="n">^ <a href="#r1">a</a> <a href="#r2">b</a> Hale.</p></div>`;
  expect(htmlToParagraphs(html, true).map(({ kind, content }) => [kind, content?.t])).toEqual([
    [":general", "One.* Two.*"],
    [":heading-2", "Notes"],
    [":footnote", "Hale."],
    [":footnote", "Hale."],
  ]);
});

test("links within a page are no footnotes, and lead nowhere", () => {
  const html = `<div id="top"><ul><li><a href="#a">1</a></li></ul><p id="a">A <a href="#top">↑</a></p></div>`;
  expect(htmlToParagraphs(html, true).map(({ kind, content }) => [kind, content])).toEqual([
    [":list", { t: "1" }],
    [":general", { t: "A ↑" }],
  ]);
});

test.each([
  ["Word", "<p class=MsoNormal><o:p>&nbsp;</o:p></p>"],
  ["Google Docs", "<br>"],
  ["a mail", "<div><br></div>"],
])("an empty line between scenes from %s is kept as space", (_, empty) => {
  const [one, two, three, four] = ["One.", "Two.", "Three.", "Four."].map((text) => `<p>${text}</p>`);
  const tops = (html: string) => htmlToParagraphs(html).map(({ format }) => format?.top);
  expect(tops(`<b>${empty}${one}${two}<p></p>${empty}${three}${four}${empty}</b>`)).toEqual([
    undefined,
    undefined,
    2,
    undefined,
  ]);
  // Here it only parts paragraphs, also beside a list.
  expect(tops([one, two, three].join(empty))).toEqual([undefined, undefined, undefined]);
  const list = "<ul><li>A</li><li>B</li><li>C</li></ul>";
  expect(tops([one, two, three + list].join(empty)).filter(Boolean)).toEqual([]);
});

test("a page that begins in Word begins here, too", () => {
  const page = "<br clear=all style='mso-special-character:line-break;page-break-before:always'>";
  const section = "<span><br clear=all style='page-break-before:auto;mso-break-type:section-break'></span>";
  const html = `${page}<p>One.</p><p><span>${page}</span></p><p>Two.</p>${section}<p>Three.</p><p style='page-break-before:always'>Four.</p>`;
  expect(htmlToParagraphs(html).map(({ format }) => format)).toEqual([
    undefined,
    { "page-break?": true },
    undefined,
    { "page-break?": true },
  ]);
});

test("a page begins where it did below a picture's words, and with words above a picture", () => {
  const picture = '<p><img src="https://a.b/sky.png"></p>';
  const html = `${picture}<p class=MsoCaption>Sky.<br style='page-break-before:always'></p><p>One.</p><p>Two.</p>
    ${picture}<p class=MsoCaption style='page-break-before:always'>Sun.</p>${picture}`;
  expect(htmlToParagraphs(html).map(({ content, format }) => [content?.t, format?.["page-break?"]])).toEqual([
    ["Sky.", undefined],
    ["One.", true],
    ["Two.", undefined],
    ["", undefined],
    ["Sun.", true],
    ["", undefined],
  ]);
});

test("a line break begins a further line of its paragraph, and two leave a space", () => {
  const lines = htmlToParagraphs("<p>One<br>two<br></p><p>three<br><br>four</p>");
  expect(lines.map(({ content, format }) => [content?.t, format?.top])).toEqual([
    ["One", undefined],
    ["two", 0],
    ["three", undefined],
    ["four", undefined],
  ]);
});

const fromWord = (number: number, text: string) =>
  `<p class=MsoListParagraph style='mso-list:l0 level1 lfo1'><span style='mso-list:Ignore'>${number}.</span>${text}</p>`;

test.each([
  ["<ol><li><p>Mix.</p><p>Well.</p></li><li>Bake.</li></ol>", "1. Mix.|Well.|(2.) Bake."],
  ["<ol><li>Mix.<br>Well.</li><li>Bake.</li></ol>", "1. Mix. Well.|2. Bake."],
  [
    '<ol><li>Mix.</li></ol><p>Wait.</p><ol start="2"><li>Bake.</li><li>Eat.</li></ol>',
    "1. Mix.|Wait.|(2.) Bake.|(3.) Eat.",
  ],
  [`${fromWord(1, "Mix.")}<p>Wait.</p>${fromWord(2, "Bake.")}`, "1. Mix.|Wait.|(2.) Bake."],
  // Copied from the end of a list, they go on with another one.
  ['<ol start="3"><li>Eat.</li><li>Wash up.</li></ol>', "1. Eat.|2. Wash up."],
  ["<ul><li>Eggs<ul><li>Two</li></ul>fresh ones</li><li>Milk</li></ul>", "- Eggs|- Two|fresh ones|- Milk"],
])("steps keep the numbers that %s shows", (html, expected) => {
  let count = 0;
  const shown = htmlToParagraphs(html).map(({ kind, content }) => {
    count = kind === ":list-numbered" ? count + 1 : 0;
    const words = content?.t.replace(/^\d\./, "($&)");
    return (count ? `${count}. ` : kind === ":list" ? "- " : "") + words;
  });
  expect(shown.join("|")).toBe(expected);
});
