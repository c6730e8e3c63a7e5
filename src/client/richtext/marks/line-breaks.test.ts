import { expect, test } from "vitest";
import { lineBreakSpans } from "./line-breaks";

test("a row of signs that no line holds isn't drawn sign by sign, and the words beside it are as before", () => {
  for (const sign of ["-", "—", "(", "?", "/"])
    expect(lineBreakSpans(`${sign.repeat(100_000)} so?no`)).toEqual([
      { start: 100_003, end: 100_004, className: "joins-next" },
    ]);
});
