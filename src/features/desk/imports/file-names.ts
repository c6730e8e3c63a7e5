// What a file has to be called so that a script can be made of it.
import { capitalizeWords } from "@client/core/views/texts";

export const scriptExtensions: readonly string[] = [
  "fountain",
  "txt",
  "docx",
  "fdx",
  "pdf",
  "edn",
  "md",
  "doc",
];

/** "my_first SCRIPT.fdx" is "My First Script". */
export const titleOfName = (name: string): string =>
  capitalizeWords(name.replace(/\.[^.]*$/, "").replaceAll("_", " "));
