import { capitalizeWords } from "@client/core/views/texts";

/** "my_first SCRIPT.fdx" is "My First Script". */
export const titleOfName = (name: string): string =>
  capitalizeWords(name.replace(/\.[^.]*$/, "").replaceAll("_", " "));
