/*
 * Checks the skill table against what it refers to: the help articles that replace videos, and the
 * French texts.
 */
import french from "@model/texts/french.json";
import { articlesFor } from "@service/help/articles";
import { expect, test } from "vitest";
import { type Card, isVideo } from "./skill";
import { skillCategories, skillTable } from "./skills";

test("what stands in for a video is there to be read", () => {
  // Holds both "outline" and "outline#rearrange", so that an article matches with or without a
  // heading.
  const anchors = articlesFor("Plumetta").flatMap(({ name, html }) => [
    name,
    ...Array.from(html.matchAll(/ id="([^"]+)"/g), ([, id]) => `${name}#${id}`),
  ]);
  for (const skill of skillTable)
    if (isVideo(skill)) expect(anchors, skill.label).toContain(skill.article.join("#"));
});

test("every lesson has its French texts", () => {
  const wordsOn = (card: Card) =>
    card["card-items"].flatMap(([kind, value]) => {
      if (kind === ":cta") return [value.label];
      // Icons and shortcuts carry no words to translate.
      return kind === ":info" || kind === ":type" ? [value] : [];
    });
  const words = skillTable.flatMap((skill) => [
    skill.label,
    skill.subtitle ?? skill.label,
    ...(isVideo(skill) ? [skill.video.title] : [skill.intro ?? [], skill.steps].flat().flatMap(wordsOn)),
  ]);
  const groups = Object.values(skillCategories).map(({ label }) => label);
  // Comparing the missing texts with an empty list makes a failure name each of them.
  expect([...groups, ...words].filter((each) => !(`lessons/${each}` in french))).toEqual([]);
});
