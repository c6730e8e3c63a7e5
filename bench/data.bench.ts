/*
 * Times the basic operations on the app's data with a draft of 5,000 paragraphs: writing and
 * reading Transit, replacing an entry, comparing and printing a path.
 */
import { decode, dictById, encode, equal, print, put } from "@model/data";
import { measure } from "./measure";

const words = "the door opens and nobody is there except the rain on the old stone steps ".repeat(2);
/**
 * The slices start at 40 different places, so the texts are 109 to 148 letters long.
 */
const paragraphs = Array.from({ length: 5_000 }, (_, index) => ({
  id: `p${crypto.randomUUID()}`,
  kind: index % 9 === 0 ? ":scene" : ":action",
  content: { t: words.slice(index % 40) },
}));
const draft = { paragraphs: dictById(paragraphs), "paragraph-order": paragraphs.map(({ id }) => id) };
const text = encode(draft);

console.log(`  a draft of ${paragraphs.length} paragraphs, ${(text.length / 1e6).toFixed(1)} MB`);
measure("write it in Transit", () => encode(draft));
measure("read it from Transit", () => decode(text));
measure("change one paragraph", (index) => {
  const paragraph = paragraphs[index % paragraphs.length]!;
  return put(draft.paragraphs, paragraph.id, { ...paragraph, kind: ":general" });
});
// The second dict is built anew in each run and its building is part of the time; the paragraphs
// in it are the same objects.
measure("compare two equal drafts", () => equal(draft, { ...draft, paragraphs: dictById(paragraphs) }));
measure("print a state path", (index) => print([":document", ":paragraphs", paragraphs[index % 5_000]!.id]));
