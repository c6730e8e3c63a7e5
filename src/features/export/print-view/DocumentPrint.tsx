import { paragraphsToHtml } from "@client/clipboard/html-writer";
import { event, handle } from "@client/core/loop/events";
import { editedScript, editedScriptId, fileNameOf } from "@client/core/records/script-records";
import { shownTranslationId } from "@client/core/state/translation-mode";
import { useQuery } from "@client/core/views/view";
import { listenOnPage } from "@client/core/window/page-listeners";
import { classes } from "@client/ui/styles/colors";
import { orderParagraphs } from "@model/document/paragraph";
import { withHeldSpaces } from "@model/document/prose-look";
import { plainDocument } from "@model/operations/text/strip-change-marks";
import { wordsOf } from "@model/outline/namesakes";
import { withEndnotes } from "@model/print/endnotes";
import { printedDocument } from "@model/print/printed-document";
import { flavourId } from "@model/product/build";
import { useLayoutEffect, useRef } from "react";
import { flushSync } from "react-dom";
import { isExportTopic } from "../export-state";
import { exportedDocument, imageFolder } from "../local-files";
import { wordsOfFile } from "../request";
import { type PrintViewProps, placePrintView } from "./print-views";
import { PRINT_VIEW_ID } from "./readiness";

declare module "./print-views" {
  interface PrintViews {
    /** Its text as HTML. */
    ":document": string;
  }
}

declare module "@client/core/loop/events" {
  interface Events {
    /** Prints the open document. A screenplay has its own pages, which the export makes. */
    ":scripts/print": { readonly "printed?"?: boolean } | null;
  }
}

handle(":scripts/print", ({ state, text }, options) => {
  const { topic } = state;
  const document = isExportTopic(topic) ? exportedDocument(state, topic) : undefined;
  if (!document) return;
  const settings = { "translation-id": shownTranslationId(state) };
  const words = wordsOfFile(text, document, settings["translation-id"]);
  const printed = withEndnotes(printedDocument(plainDocument(document), settings), words);
  const paragraphs = orderParagraphs({ document: printed }).map(({ content, ...paragraph }) => ({
    ...paragraph,
    ...(content && { content: withHeldSpaces(content) }),
  }));
  const html = paragraphsToHtml(paragraphs, {
    imageFolder: imageFolder(editedScriptId(state)),
    citationStyle: document.format?.citations?.style,
    elements: document.format?.elements,
    isWhole: true,
  });
  const script = editedScript(state);
  // As the other files of a document are called.
  const first = paragraphs.find(({ content }) => content?.t.trim());
  const name = (first?.kind === ":title" && wordsOf(first).trim()) || script?.title?.trim();
  const title = fileNameOf(script, name || text("untitled", "Untitled"));
  return {
    "dispatch-after": [event(":print-view/open", { kind: ":document", data: html, title, ...options })],
  };
});

// The browser's own command would print the window, with what happens to be drawn of the text.
listenOnPage(({ dispatch, platform: { window } }) => {
  window.addEventListener("beforeprint", () => {
    if (flavourId === "plumetta" && !window.document.getElementById(PRINT_VIEW_ID))
      flushSync(() => dispatch(event(":scripts/print", { "printed?": true })));
  });
});

function PrintedDocument({ data }: PrintViewProps<string>) {
  const article = useRef<HTMLElement>(null);
  const fontClass = useQuery(":layout/font-class");
  useLayoutEffect(() => {
    // The writer of the HTML escapes every word.
    if (article.current) article.current.innerHTML = data;
  }, [data]);
  return (
    <>
      <style>
        {"@page { margin: 1in; @bottom-center { content: counter(page); font: 9pt sans-serif } }"}
      </style>
      <article ref={article} className={classes("printed-document", fontClass)} />
    </>
  );
}

placePrintView(":document", PrintedDocument);
