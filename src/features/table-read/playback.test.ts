import "@client/editing/client";
import { event } from "@client/core/loop/events";
import type { State } from "@client/core/state/state";
import { testSystem } from "@client/core/test-system";
import { dictById } from "@model/data";
import { newParagraph } from "@model/document/new-paragraph";
import { expect, test } from "vitest";
import "@features/account/settings";
import "./playback";
import { tableRead } from "./state";

test("settings that change during a read hold from the next line on", () => {
  const words = [
    [":scene", "INT. KITCHEN"],
    [":action", "Steam."],
    [":dialogue", "Tea?"],
    [":scene", "EXT. ROAD"],
    [":dialogue", "Later."],
  ] as const;
  const lines = words.map(([kind, t]) => newParagraph(kind, { content: { t } }));
  const ids = lines.map(({ id }) => id);
  const state = {
    topic: [":drafts", "d"],
    document: { paragraphs: dictById(lines), "paragraph-order": ids },
    "current-account": { id: "a", settings: {} },
    edit: {
      draft: { id: "d", "script-id": "s" },
      "table-read": { order: ids, cursor: 1, "play-status": ":stopped" },
    },
  } as unknown as State;
  const window = testSystem({ state });
  const heardAfter = (key: string, value: unknown) => {
    window.dispatch(event(":settings/set", { p: [":scripts", "s", ":tts", key], v: value }));
    return tableRead(window.state).order?.map((id) => ids.indexOf(id));
  };
  expect(heardAfter(":vocalized", ":dialogues")).toEqual([0, 1, 2, 4]);
  expect(heardAfter(":no-autoplay-next?", true)).toEqual([0, 1, 2]);
  expect(heardAfter(":vocalized", ":all")).toEqual([0, 1, 2]);
  expect(heardAfter(":no-autoplay-next?", null)).toEqual([0, 1, 2, 3, 4]);
});
