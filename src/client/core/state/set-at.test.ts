import { expect, test } from "vitest";
import { setAt, setKeysAt } from "./set-at";

test("several keys of a record are set one by one", () => {
  expect(setKeysAt([":env-info", ":window"], { "narrow?": true, "hidden?": false })).toEqual([
    setAt([":env-info", ":window", ":narrow?"], true),
    setAt([":env-info", ":window", ":hidden?"], false),
  ]);
});

test("the compiler refuses what the state doesn't declare", () => {
  const name = ":document" as ":document" | ":previous-topic";
  // It complains where one of these lines has no error. Running them shows nothing more.
  // @ts-expect-error nobody declares the key
  setAt([":env-info", ":window", ":naroww?"], true);
  // @ts-expect-error another type
  setAt([":env-info", ":window", ":narrow?"], "yes");
  // @ts-expect-error its readers expect no null
  setAt([":document"], null);
  // @ts-expect-error one of the two may not be null
  setAt([name], null);
  // @ts-expect-error a paragraph's text has no third item
  setAt([":document", ":paragraphs", "id", ":content", 3], null);
  // @ts-expect-error nobody declares the key
  setKeysAt([":env-info", ":window"], { wide: true });
});
