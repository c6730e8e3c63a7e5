import { flavourId } from "./build";

/** Words of the interface, written for scripts, with those that take their place where documents are written. */
const documentTerms: Readonly<Record<string, string>> = {
  Script: "Document",
  Kestrane: "Plumetta",
  act: "column",
  beats: "blocks",
  Screenplay: "Document",
  scenes: "headings",
  Beat: "Block",
  screenplays: "documents",
  Scripts: "Documents",
  screenplay: "document",
  Scenes: "Headings",
  script: "document",
  Act: "Column",
  acts: "columns",
  Screenplays: "Documents",
  beat: "block",
  Scene: "Heading",
  scene: "heading",
  Beats: "Blocks",
  scripts: "documents",
};

const anyTerm = new RegExp(`\\b(?:${Object.keys(documentTerms).join("|")})\\b`, "g");

/** An English text of the interface in the words of this flavour. Texts that people wrote never pass here. */
export const inFlavourTerms = (text: string, flavour = flavourId): string =>
  flavour === "plumetta" ? text.replace(anyTerm, (term) => documentTerms[term]!) : text;
