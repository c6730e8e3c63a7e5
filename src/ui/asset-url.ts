import { pageInputs } from "../core/page-inputs";

/** The address of one of the page's own files, such as "/img/icons.svg". */
export const assetUrl = (path: string): string => pageInputs(window).assetUrl(path);
