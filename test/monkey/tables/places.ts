// Where one can write in a text. A row says what stands there before; "^" is the caret.
import { dict, type Keyword } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { childOrder, mainOrder, type Paragraph } from "@model/document/paragraph";
import type { Field } from "@model/document/rich-text";
import { footnotesPath, newFootnoteOps, webpageReference } from "@model/notes/footnotes";
import { newNoteOps, notesPath } from "@model/notes/note-ops";
import { beatsPath, cardPath } from "@model/outline/cards";
import type { Flavour } from "../../../scripts/flavours.js";
import type { Given } from "../../writer";
import type { Place } from "./subjects";

const heading = { kestrane: ":scene", plumetta: ":heading-1" } as const;
const prose = { kestrane: ":action", plumetta: ":general" } as const;

/** The line in question stands in a scene of its own, between two others. */
export function script(flavour: Flavour, lines: readonly Paragraph[], isHeading = false): readonly Given[] {
  // A line that is a heading opens its own scene, so the pier's heading and text are left out for
  // it. The last three lines are the same in both cases, and the heading of a card relies on that
  // when it replaces the second to last.
  const [head, text] = [heading[flavour], prose[flavour]];
  return [
    [head, "INT. HARBOUR - DAY"],
    [text, "Gulls cry."],
    ...(isHeading
      ? []
      : ([
          [head, "EXT. PIER - NIGHT"],
          [text, "Waves roll."],
        ] as const)),
    ...lines,
    [text, "A lamp burns."],
    [head, "INT. OFFICE - DAY"],
    [text, "Nobody is in."],
  ];
}

export function around(marked: string) {
  // "The old ^boat waits." gives "The old " and "boat waits.", and "^" alone gives two empty
  // strings. Without a caret the whole text counts as before it.
  const [before = "", behind = ""] = marked.split("^");
  return { before, behind };
}

/**
 * The kinds ":text" and ":heading" stand for whatever the flavour uses, ":action" or ":general"
 * and ":scene" or ":heading-1". Other kinds are taken as they are. `fields` is spread after the
 * content and would replace a `content` of its own.
 */
type Row = readonly [name: string, ...lines: (readonly [kind: Keyword, marked: string, fields?: object])[]];

const inText = (flavour: Flavour | undefined, [name, ...lines]: Row): Place => ({
  name,
  ...(flavour && { flavour }),
  scene: (shown) => {
    const made = lines.map(([kind, marked, fields]) => {
      const given = kind === ":text" ? prose[shown] : kind === ":heading" ? heading[shown] : kind;
      return newParagraph(given, { content: { t: marked.replace("^", "") }, ...fields });
    });
    // The caret tells which of the lines the case is about, so one line of a row must have it in
    // its marked text; carets in `fields` aren't looked for. With none the index is -1, and taking
    // the id throws.
    const index = lines.findIndex(([, marked]) => marked.includes("^"));
    const { id } = made[index]!;
    // The test looks at the kind as the row gives it, so ":heading" is recognised before it
    // becomes ":scene" or ":heading-1".
    return {
      lines: script(shown, made, /^:heading|^:scene/.test(lines[index]![0])),
      line: id,
      order: mainOrder,
      field: { id },
      ...around(lines[index]![1]),
    };
  },
});

const old = (flavour: Flavour, fields: object = {}) =>
  newParagraph(prose[flavour], { content: { t: "The old boat waits." }, ...fields });

const alternateOf = (
  name: string,
  flavour: Flavour | undefined,
  linesOf: (flavour: Flavour) => readonly Paragraph[],
): Place => ({
  name,
  ...(flavour && { flavour }),
  scene: (shown) => {
    const lines = linesOf(shown);
    // The alternate belongs to the last of the lines and takes its kind, so `linesOf` must return
    // at least one. For a speech that is the dialogue and not the cue above it.
    const { id, kind } = lines.at(-1)!;
    const path = childOrder(id, ":alts");
    const fields = { content: { t: "A new ship waits." }, "alt?": true, "parent-id": id };
    const alternate = newParagraph(kind, fields);
    // `line` and `order` name the original in the script, while `field` names the alternate in its
    // own list. What happens to the original can thus be tried while someone writes in the
    // alternate. The two texts differ, so one can't be taken for the other.
    return {
      lines: script(shown, lines),
      ops: [[":insert-paragraphs-after", { path, paragraphs: [alternate] }]],
      line: id,
      order: mainOrder,
      field: { id: alternate.id, order: path, within: "#alts-container" },
      ...around("A new ^ship waits."),
      // The field is looked for in "#alts-container", so this tab has to be open before anyone
      // goes to it.
      show: (window) => window.send(":history/open", { "paragraph-id": id, tab: ":alts", "open?": true }),
    };
  },
});

const inScript: readonly Place[] = [
  ...(
    [
      ["start of a line", [":text", "^The old boat waits."]],
      ["middle of a line", [":text", "The old ^boat waits."]],
      ["end of a line", [":text", "The old boat waits.^"]],
      ["empty line", [":text", "^"]],
      ["heading", [":heading", "INT. HOLD^ - NIGHT"]],
    ] satisfies Row[]
  ).map((row) => inText(undefined, row)),
  ...(
    [
      ["cue", [":character", "MA^RA"], [":dialogue", "We sail at dawn."]],
      ["speech", [":character", "MARA"], [":dialogue", "We sail ^at dawn."]],
      [
        "dual speech",
        [
          ":dual",
          "We sail ^at dawn.",
          { character: { t: "MARA" }, "right-character": { t: "IVO" }, "right-content": { t: "No." } },
        ],
      ],
    ] satisfies Row[]
  ).map((row) => inText("kestrane", row)),
  ...(
    [
      ["list item", [":list", "Tea"], [":list", "Old ^milk", { "indent-level": 1 }], [":list", "Salt"]],
      ["quote", [":quote", "The old ^boat waits."]],
      ["picture's description", [":image", "The old ^boat waits."]],
    ] satisfies Row[]
  ).map((row) => inText("plumetta", row)),
];

/** Whatever takes the heading away leads its card to another line, and back. The next scene has its own. */
const headingOfCard: Place = {
  name: "heading of a card",
  scene: (flavour) => {
    const { before, behind } = around("INT. HOLD^ - NIGHT");
    const names = [before + behind, "INT. OFFICE - DAY"];
    // One card for the line in question and one for the heading of the next scene. Each heading
    // takes its card's title as content and its id as "beat-id", so the two agree from the start.
    const cards = names.map((t) => newParagraph(":outline/beat", { title: { t } }));
    const [line, next] = cards.map(({ id, title }) =>
      newParagraph(heading[flavour], { content: title, "beat-id": id }),
    );
    // The last three lines of the script are a text, the office heading and its text, so -2 is
    // that heading. It is exchanged for one with the same words that also has a card. `with`
    // returns a copy.
    return {
      lines: script(flavour, [line!], true).with(-2, next!),
      ops: [[":insert-paragraphs-after", { path: beatsPath, paragraphs: cards }]],
      line: line!.id,
      order: mainOrder,
      field: { id: line!.id },
      before,
      behind,
    };
  },
};

/**
 * One id for both sides: the paragraph keeps its translated text under it, and the op enters the
 * translation itself under it. If they differed, the text would belong to no entry.
 */
const translation = "11111111-1111-4111-8111-111111111111";

const translated = (name: string, linesAbove: readonly Paragraph[], kind: Keyword): Place => ({
  name,
  flavour: "kestrane",
  scene: (flavour) => {
    // The field's name has two parts, ":translations" and the id. goTo joins them with a space for
    // `data-field`, and `pathOf` with slashes, which leads to "paragraphs", the line's id,
    // "translations" and the translation's id. The caret stands in the German text, and the
    // original stays in `content`.
    const line = newParagraph(kind, {
      content: { t: "The old boat waits." },
      translations: dict([[translation, { t: "Das alte Boot." }]]),
    });
    return {
      lines: script(flavour, [...linesAbove, line]),
      ops: [
        [
          ":set-fields",
          {
            to: dict<Field, unknown>([
              [[":translations", translation], { id: translation, label: "German" }],
            ]),
          },
        ],
      ],
      line: line.id,
      order: mainOrder,
      field: { id: line.id, name: [":translations", translation] },
      ...around("Das alte ^Boot."),
      show: async (window) => {
        await window.send(":translation-mode/toggle");
        await window.send(":translation-mode/load-translation", { "translation-id": translation });
      },
    };
  },
});

const besideScript: readonly Place[] = [
  translated("translation", [], ":action"),
  translated(
    "translation of a speech",
    [newParagraph(":character", { content: { t: "MARA" } })],
    ":dialogue",
  ),
  alternateOf("alternate", undefined, (flavour) => [old(flavour)]),
  alternateOf("alternate of a speech", "kestrane", () => [
    newParagraph(":character", { content: { t: "MARA" } }),
    newParagraph(":dialogue", { content: { t: "The old boat waits." } }),
  ]),
  {
    name: "note",
    scene: (flavour) => {
      // The middle one of three lines is meant, so it has a neighbour on either side within the
      // note. The script itself gets no extra lines, as the case takes place in the note.
      const lines = ["High at six.", "The old boat waits.", "Low at noon."].map((t) =>
        newParagraph(":general", { content: { t } }),
      );
      const { note, ops } = newNoteOps({ title: { t: "Tides" } }, lines);
      return {
        lines: script(flavour, []),
        ops,
        line: lines[1]!.id,
        order: childOrder(note.id),
        field: { id: lines[1]!.id, within: ".note-panel" },
        ...around("The old ^boat waits."),
        show: (window) => window.send(":notes/select", { id: note.id }),
        "inside?": true,
      };
    },
  },
  ...["footnote", "cited work"].map(
    (name): Place => ({
      name,
      flavour: "plumetta",
      scene: (flavour) => {
        // Made for both names, but handed to the second footnote for "cited work" alone. Both the
        // footnote and the work hold the same words, so a single marked text serves for either
        // field.
        const work = webpageReference({ csljson: { id: "tides", title: "Tides" } }, "The old boat waits.");
        const [first, second] = [
          newFootnoteOps([], "About gulls."),
          newFootnoteOps(name === "footnote" ? [] : [work], "The old boat waits."),
        ];
        // In "See*." the asterisk is the character from 3 to 4, and it carries the mark that
        // points to the footnote. The first line gets the first footnote and the second line the
        // other, in the order of their ops.
        const [above, line] = [first, second].map(({ id }) =>
          newParagraph(":general", {
            content: { t: "See*.", ms: [{ start: 3, end: 4, marks: { footnote: id } }] },
          }),
        );
        // `line` is the paragraph with the asterisk, while the writing goes on in the footnote's
        // text or in the work's ":locator". A deed on the line therefore reaches the place where
        // the footnote is referred to.
        return {
          lines: script(flavour, [above!, line!]),
          ops: [...first.ops, ...second.ops],
          line: line!.id,
          order: mainOrder,
          field: {
            within: ".note-panel",
            ...(name === "footnote"
              ? { id: second.id, order: footnotesPath }
              : { id: work.id, name: ":locator", order: childOrder(second.id) }),
          },
          ...around("The old ^boat waits."),
          show: (window) => window.send(":notes/select", { id: ":footnote" }),
        };
      },
    }),
  ),
];

/**
 * `cast` and `source` aren't among these; whoever wants them takes them by their own names.
 */
export const places: readonly Place[] = [...inScript, headingOfCard, ...besideScript];

/** A character's card, which stands beside the script. */
export const cast = (
  [
    ["character's name", ":title", "Mara ^Lind"],
    ["character's description", ":content", "The old ^boat is hers."],
  ] as const
).map(
  ([name, field, marked]): Place => ({
    name,
    flavour: "kestrane",
    scene: (flavour) => {
      const { before, behind } = around(marked);
      // `slice(1)` turns ":title" into "title". For the name this replaces "Mara" with "Mara
      // Lind"; for the description it adds a `content` and the title stays "Mara".
      const card = newParagraph(":outline/character", {
        title: { t: "Mara" },
        [field.slice(1)]: { t: before + behind },
      });
      // The path is worked out from the card and used for the op as well as for the scene, so that
      // both mean the same list.
      const order = cardPath(card);
      return {
        lines: script(flavour, []),
        ops: [[":insert-paragraphs-after", { path: order, paragraphs: [card] }]],
        line: card.id,
        order,
        field: { id: card.id, name: field, within: ".world-panel" },
        before,
        behind,
        // The panel is opened before the card, and the field is then looked for within
        // ".world-panel".
        show: async (window) => {
          await window.send(":sidebar-right/open", { tab: ":story-elements", "pin?": true });
          await window.send(":outline/open-card", { "card-id": card.id });
        },
      };
    },
  }),
);

/** The works that cite a source have its name as well. */
export const source: Place = {
  name: "cited source's name",
  flavour: "plumetta",
  scene: (flavour) => {
    const { note, ops } = newNoteOps({ title: { t: "The old boat" }, source: {} });
    // The work takes the note's id as its own and repeats its title, which ties the citation to
    // this source. The case writes in the note's title, while the footnote and the asterisk in the
    // script give the source a place where it is cited.
    const work = webpageReference({ csljson: { id: note.id, title: "The old boat" } }, "1");
    const footnote = newFootnoteOps([work], "");
    const marked = newParagraph(":general", {
      content: { t: "See*.", ms: [{ start: 3, end: 4, marks: { footnote: footnote.id } }] },
    });
    // The note's ops come before those of the footnote whose work refers to it. Unlike in the
    // cases above, `line` is the note itself and `order` the list of notes, not a line of the
    // script.
    return {
      lines: script(flavour, [marked]),
      ops: [...ops, ...footnote.ops],
      line: note.id,
      order: notesPath,
      field: { id: note.id, name: ":title", within: ".note-panel" },
      ...around("The old ^boat"),
      show: (window) => window.send(":notes/select", { id: note.id }),
    };
  },
};
