import { articlesFor } from "@service/help/articles";
import { expect, test } from "vitest";
import { isVideo } from "./skill";
import { skillTable } from "./skills";

test("what stands in for a video is there to be read", () => {
  const anchors = articlesFor("Plumetta").flatMap(({ name, html }) => [
    name,
    ...Array.from(html.matchAll(/ id="([^"]+)"/g), ([, id]) => `${name}#${id}`),
  ]);
  for (const skill of skillTable)
    if (isVideo(skill)) expect(anchors, skill.label).toContain(skill.article.join("#"));
});
