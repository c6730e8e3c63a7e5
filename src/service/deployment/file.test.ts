import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { testFolder } from "@service/storage/test-store";
import { expect, test } from "vitest";
import { readDeployment } from "./file";

const team = '{ "id": "a", "name": "A", "admins": ["a@example.com"] }';

test.each([
  ['{ "clients": [{ "secret": hush }] }', /^deployment\.json is not valid JSON[^h]*$/],
  ['{ "sidebar-card": { "title": "Hi", "href": "javascript:x" } }', "sidebar-card.href must be a web"],
  ['{ "banners": { "id": "a", "title": "A", "columns": [{ "kind": "x" }] } }', "banners.columns[0].kind"],
  ['{ "staf": [] }', 'the key "staf" must be one of staff, organizations, teams'],
  ["[]", "the whole must be an object"],
  ['{ "staff": ["nobody"] }', "staff[0] must be an email address"],
  [
    `{ "teams": [${team}, { "id": "b", "name": "B" }] }`,
    "teams[1].admins must be a list with at least one entry",
  ],
  [`{ "teams": [${team}], "organizations": [${team}] }`, 'the id "a" must be used only once'],
  [
    '{ "clients": [{ "id": "c", "name": "C", "secret": "s", "redirects": ["javascript:x"] }] }',
    "clients[0].redirects[0]",
  ],
])("%s stops the start with a sentence that names the entry", (content, sentence) => {
  const folder = testFolder();
  writeFileSync(join(folder, "deployment.json"), content);
  expect(() => readDeployment(folder)).toThrow(sentence);
});
