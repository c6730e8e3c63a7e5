import { event } from "@client/core/loop/events";
import { testSystem } from "@client/core/test-system";
import { type Dict, dict, equal, setOf, type ValueSet } from "@model/data";
import { expect, test } from "vitest";
import { formOf } from "./forms";

declare module "./forms" {
  interface Forms {
    ":test/form": {
      readonly "open?"?: boolean;
      readonly guests?: ValueSet<string>;
      readonly entry?: Dict<string, number>;
    };
  }
}

test("a form is filled field by field, also inside a field, and is gone after a reset", () => {
  const form = ":test/form";
  const page = testSystem();
  page.dispatch(event(":forms/set", { form, value: { guests: setOf(["ann"]) } }));
  page.dispatch(event(":forms/toggle", { form, flag: ":open?" }));
  page.dispatch(event(":forms/add", { form, key: ":guests", item: "bob" }));
  page.dispatch(event(":forms/rem", { form, key: ":guests", item: "ann" }));
  page.dispatch(event(":forms/set-field", { form, key: [":entry", "s1"], value: 0 }));
  const filled = { "open?": true, guests: setOf(["bob"]), entry: dict([["s1", 0]]) };
  expect(equal(formOf(page.state, form), filled)).toBe(true);

  page.dispatch(event(":forms/reset", { form }));
  expect(formOf(page.state, form)).toBeUndefined();
});
