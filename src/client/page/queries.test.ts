/*
 * Checks which changes wake the subscription of one list item. A test system holds two numbered
 * items, the edit goes in as path operations on its state, and a spy stands in for the view that
 * would be drawn again.
 */
import { applyToState } from "@client/core/state/app-state";
import { testSystem } from "@client/core/test-system";
import { question } from "@client/core/views/queries";
import { dictById } from "@model/data";
import type { Paragraph } from "@model/document/paragraph";
import { toPathOperations } from "@model/operations/applying/document-operations";
import { expect, test, vi } from "vitest";
import "@client/analyzer/queries";
import "@client/core/views/query-table/document";
import "./queries";

test("a letter wakes no other item of a list, once that is analysed", () => {
  const items = ["a", "b"].map((id): Paragraph => ({ id, kind: ":list-numbered", content: { t: "" } }));
  const { system, subscribe } = testSystem({
    state: { document: { paragraphs: dictById(items), "paragraph-order": ["a", "b"] } },
  });
  // The flag picks the inputs. With false the numbers of the whole document are read too, and "a"
  // counts as item 1, so the answer is true. With true that input is left out, and the letter
  // typed into "b" touches nothing that "a" reads.
  const begins = (isAnalysed: boolean) => subscribe(question(":page/begins-list?", "a", isAnalysed));
  expect(begins(false).get()).toBe(true);
  const woken = vi.fn();
  begins(true).get();
  begins(true).watch(woken);
  const change = [{ p: 0, i: "x" }];
  applyToState(system, toPathOperations([":change-content", { "paragraph-id": "b", change }]));
  expect(woken).not.toHaveBeenCalled();
});
