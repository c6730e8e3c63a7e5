import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import "@client/sync/undo";
import { id, outline } from "@model/outline/test-outline";
import { expect, test } from "vitest";
import "./beat-events";

test.each(["kestranepro", "plumetta"])(
  "whoever writes in a section that they remove goes on above it, and in it again after an undo: %s",
  (app) => {
    const state = { ...outline("One: A B | Two: C D", app), topic: [":drafts", "d"], edit: {} };
    const system = testSystem({ state: state as unknown as State });
    const focused = () => system.state.edit?.selection?.["focus-id"];
    system.dispatch(event(":focus/set", { "paragraph-id": id("C2"), offset: 1 }));
    system.dispatch(event(":outline.beats/remove", { "beat-id": id("C") }));
    expect(focused()).toBe("B2");
    system.dispatch(event(":undo"));
    expect(focused()).toBe("C2");
  },
);
