/*
 * Draws one set of sample texts in two fonts, first as static text and, after Edit is pressed, as
 * editable fields of the same width, font and indent. Below them stand an input whose rich text is
 * echoed as JSON and a dialog that can bring in another input. The samples get their text through
 * props, while the system's state holds the paragraphs that a footnote refers to. The editor code
 * is awaited before the first render, which already mounts an input.
 */
import { marked } from "@model/document/fixtures/marked";
import { useState } from "react";
import { createRoot } from "react-dom/client";
import "@features/account/queries";
import { openFieldCommands } from "@client/core/loop/field-commands";
import { testSystem } from "@client/core/test-system";
import { appOf } from "@client/core/views/app";
import "@client/core/views/query-table/document";
import { AppContext } from "@client/core/views/view";
import { dictById } from "@model/data";
import "@features/desk/queries";
import type { PageEntry } from "@model/document/lines/paginate-paragraph";
import type { Paragraph } from "@model/document/paragraph";
import "@client/richtext/client";
import { loadEditorCode } from "@client/richtext/editor-code";
import type { TextProps } from "@client/richtext/field-props";
import { RichTextField } from "@client/richtext/RichTextField";
import { RichTextInput } from "@client/richtext/RichTextInput";
import { StaticText } from "@client/richtext/StaticText";
import * as offsets from "@client/richtext/text-offsets";
import "@client/ui/interface-state";
import { Modal } from "@client/ui/overlays/Modal";
import "@client/ui/styles";

declare global {
  interface Window {
    offsets: typeof offsets;
  }
}
window.offsets = offsets;

/**
 * Several samples below mark this text by character offset, so an edit here shifts what they
 * cover. "office" is 4 to 10, the double space sits at 26 and 27, and "AVAST" is 35 to 40.
 */
const long =
  "The office fills with fine  light. AVAST, a well-known wave; supercalifragilisticexpialidociously long. ";

/**
 * Offsets start at zero and ends are exclusive. Some ranges cut through words: in "marks" the bold
 * runs meet at 6, between the two f's of "office", and the selection in "decorations" runs from 50
 * to 70, "nown wave; supercali". In "references" the mention and the tag lie on single spaces, at
 * 4 and 5, and the footnote on the asterisk at 9. In "split" the page starts at 34, inside the
 * underline from 30 to 40, so that run is divided by the break.
 */
const samples: Readonly<Record<string, TextProps>> = {
  plain: { content: { t: long } },
  empty: { content: { t: "" }, placeholder: "Your title..." },
  breaks: { content: { t: " one\ntwo\n" } },
  marks: {
    content: marked(
      long,
      [0, 6, { b: true }],
      [6, 12, { b: true, i: true, u: true }],
      [17, 24, { highlight: "green", s: true }],
      [28, 33, { link: "https://a.example", "upper-case": true }],
      [35, 40, { "text-color": "red", highlight: "#ffee0080" }],
    ),
  },
  references: {
    content: marked("See   now*", [4, 5, { mention: "a" }], [5, 6, { tag: "t" }], [9, 10, { footnote: "f" }]),
  },
  decorations: {
    content: marked(long, [2, 14, { i: true }]),
    decorations: {
      comments: [[[0, 10], "c"]],
      misspellings: [[4, 10]],
      "search-results": [[[17, 21], true]],
      "remote-selections": [[[22, 33], { color: ":teal" }]],
      changemarks: [[[35, 40], { changemark: "ins" }]],
      selection: [50, 70],
      "delete-marks": [{ t: "gone", offset: 11 }],
      "del-marker?": true,
    },
  },
  signs: { content: marked("Wait--what?No—it’s -5…or/or --", [5, 8, { b: true }]) },
  hover: {
    content: marked("Cited* text", [5, 6, { footnote: "cites" }]),
    decorations: { "delete-marks": [{ t: "old words", offset: 7 }], "hover-deletes?": true },
  },
  split: {
    content: marked(long, [30, 40, { u: true }]),
    pages: [{ offset: 34 } as PageEntry],
    // The page entry above is a cast object with an offset and nothing else; code that reads
    // another property of it will find undefined.
    renderPageBreak: () => <div style={{ height: 60, borderTop: "1px solid" }}>(MORE)</div>,
  },
};

/** A field that comes while a dialog is open. */
function Answer() {
  const [isAsking, setIsAsking] = useState(false);
  // Nothing sets this back to false. Write sits inside the dialog, so the field mounts while the
  // dialog is still open, and it stays after OK closes it.
  const [isWriting, setIsWriting] = useState(false);
  return (
    <>
      <button type="button" onClick={() => setIsAsking(true)}>
        Ask
      </button>
      <Modal open={isAsking}>
        <button type="button" onClick={() => setIsWriting(true)}>
          Write
        </button>
        <button type="button" onClick={() => setIsAsking(false)}>
          OK
        </button>
      </Modal>
      {isWriting && (
        <RichTextInput
          id="answer"
          orderPath={[]}
          docKind=":comment"
          focusPos={{ offset: ":end" }}
          onTextChange={() => {}}
        />
      )}
    </>
  );
}

function Samples() {
  // Edit goes one way: no control brings the static text back without a reload.
  const [isLive, setIsLive] = useState(false);
  // Filled by text changes alone, so the output stays empty until the first one.
  const [note, setNote] = useState("");
  return (
    <>
      <button type="button" onClick={() => setIsLive(true)}>
        Edit
      </button>
      <main style={{ display: "flex", gap: 20, padding: 20, width: 720 }}>
        {["Courier Prime", "Inter"].map((font) => (
          <section key={font} style={{ width: 320, font: `16px/24px "${font}"`, textIndent: 16 }}>
            {Object.entries(samples).map(([name, sample]) => {
              // The font is part of the id because a sample is shown once per font, as in "plain
              // Inter". Static and live versions share the id, so a sample can be found under the
              // same one before and after Edit.
              const id = `${name} ${font}`;
              // The two branches are different component types, so React unmounts the static text
              // and mounts a new field even though the key is equal.
              return isLive ? (
                <RichTextField
                  key={id}
                  {...sample}
                  paragraphId={id}
                  orderPath={[]}
                  docKind=":document"
                  disableBrowserSpellcheck
                />
              ) : (
                <StaticText key={id} {...sample} paragraphId={id} />
              );
            })}
          </section>
        ))}
      </main>
      <RichTextInput
        id="note"
        orderPath={[]}
        docKind=":comment"
        onTextChange={({ rt }) => setNote(JSON.stringify(rt))}
      />
      <output>{note}</output>
      <Answer />
    </>
  );
}

const csljson = { author: [{ family: "Reed" }], issued: { raw: "1999" } };
/**
 * "cites" is the footnote id used by the "hover" sample, and its child "source" carries the
 * citation data. Rename an id in both places.
 */
const paragraphs = dictById<Paragraph>([
  { id: "cites", kind: ":document/footnote", "paragraph-order": ["source"] },
  { id: "source", kind: ":citation", metadata: { csljson } },
]);
/**
 * The order is empty, so these paragraphs can be looked up by id but are not part of the
 * document's sequence.
 */
const { system } = testSystem({
  state: { document: { paragraphs, "paragraph-order": [] } },
  given: { ":paragraph-command-pub": openFieldCommands(window.setTimeout) },
});
await loadEditorCode();
createRoot(document.getElementById("app")!).render(
  <AppContext value={appOf(system)}>
    <Samples />
  </AppContext>,
);
