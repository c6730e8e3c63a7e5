/*
 * Holds fixed sample data that the sections share, built once when the module loads. Records refer
 * to one another by id: a share names its account under account-id. The first three shares belong
 * to a script; the fourth takes the second account again and belongs to a draft, because its index
 * is 3.
 */
import type { ParagraphId } from "@model/document/rich-text";

// What the features around the controls would know.

export const accounts = [
  { id: "ines", name: "Ines Okafor", email: "ines@example.com", color: "teal" },
  { id: "tom", name: "Tomas Brandt", email: "tomas@example.com", color: "blue" },
  { id: "mara", name: "Mara Lindqvist", email: "mara@example.com", color: "magenta" },
  { id: "yusuf", name: "Yusuf Adeyemi", email: "yusuf@example.com", color: "brown" },
  { id: "wen", name: "Wen Zhao", email: "wen@example.com", color: "green" },
];

// Tomas holds two shares.
export const collaborators = [...accounts.slice(0, 3), accounts[1]!].map(({ id, color }, index) => ({
  id: `share-${index}`,
  "account-id": id,
  role: "author",
  [index < 3 ? "script-id" : "draft-id"]: "low-water",
  info: { color },
}));

/**
 * The image-id is one of the names that pictureAt can look up.
 */
export const card = { id: "nora" as ParagraphId, "image-id": "marsh.svg" };

export const contacts = [
  { id: "ruth", name: "Ruth Calder", email: "ruth@example.com", description: "Gaffer" },
];

export const groups = [{ id: "camera", name: "Camera crew", members: accounts.slice(0, 3) }];

/**
 * Ids come from the kind and the position, so titled("beat", …) gives beat-0, beat-1, beat-2.
 * Moving a title changes its id.
 */
const titled = (kind: string, titles: readonly string[]) =>
  titles.map((t, index) => ({ id: `${kind}-${index}` as ParagraphId, title: { t } }));

export const notes = titled("note", ["Tide tables", "Clock makers", "", "The flood of 1953"]);
export const beats = titled("beat", ["The clocks disagree", "Low water", "Nine marker posts"]);

/**
 * The id is the position as a string, so "Bellows" has the id "1", while its value is the label
 * itself.
 */
export const scripts = [
  "Low Water",
  "Bellows",
  "The Hollow Year",
  "Nine Marker Posts",
  "Saltmarsh",
  "Spring Tide",
].map((label, index) => ({ id: String(index), label, value: label }));
