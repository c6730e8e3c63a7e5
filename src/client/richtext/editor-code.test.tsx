// @vitest-environment happy-dom
import { Suspense, startTransition, useState } from "react";
import { createRoot } from "react-dom/client";
import { expect, test } from "vitest";
import { useEditorCode } from "./editor-code";

function View() {
  useEditorCode();
  return useState("Ready")[0];
}

test("a view that the editor's code reaches in the middle of drawing is drawn without an error", async () => {
  await import("./editor/field-editor");
  const element = document.createElement("div");
  const errors: unknown[] = [];
  const root = createRoot(element, { onRecoverableError: (error) => errors.push(error) });
  startTransition(() =>
    root.render(
      <Suspense>
        <View />
      </Suspense>,
    ),
  );
  await expect.poll(() => element.textContent).toBe("Ready");
  expect(errors).toEqual([]);
  root.unmount();
});
