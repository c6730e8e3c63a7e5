import { type Dict, lookup } from "@model/data";

/** The texts that stand for the placeholders of a template, by their names. */
export type PlaceholderData = Dict<string, string>;

const PLACEHOLDER = /\{\{([^{}\n]*)\}\}/g;

/** The names in a text such as "Dear {{ producer.name }}". */
export const placeholderNames = (text: string): readonly string[] =>
  Array.from(text.matchAll(PLACEHOLDER), ([, name]) => name!.trim()).filter((name) => name !== "");

/** Fills in the texts that are known, as plain text; other placeholders stay as they are written. */
export const renderPlaceholders = (text: string, data: PlaceholderData | null | undefined): string =>
  text.replace(PLACEHOLDER, (written, name: string) => lookup(data, name.trim()) ?? written);
