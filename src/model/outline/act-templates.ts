import { newId } from "@model/data";
import type { TemplateBeat } from "@model/document/structure-template";
import type { Text } from "@model/texts/texts";

type Act = readonly [name: string, ...roles: (string | null)[]];

const episodes = (count: number): readonly Act[] =>
  Array.from({ length: count }, (_, index) => [`Episode ${index + 1}`, null]);

/** For each act its name and the roles of its beats; null is a beat without one. */
const templates = {
  ":three-act": [
    ["Act 1", null],
    ["Act 2", null],
    ["Act 3", null],
  ],
  ":three-act-midpoint": [
    ["Act 1", null],
    ["Act 2A", null],
    ["Act 2B", "Midpoint"],
    ["Act 3", null],
  ],
  ":tv": [
    ["Act 1", null],
    ["Act 2", null],
    ["Act 3", null],
    ["Act 4", null],
    ["Act 5", null],
  ],
  ":paradigm": [
    ["Act 1", "Opening scene", "Inciting incident", "Plot point 1"],
    ["Act 2", null, "Pinch 1", "Midpoint"],
    ["Act 2B", null, "Pinch 2", "Plot point 2"],
    ["Act 3", "Start of Act 3", "End"],
  ],
  ":protect-the-kitty": [
    ["Act 1", "Opening Image", "Theme Stated", "Set up", "Catalyst", "Debate"],
    ["Act 2A", "Break into 2", "B Story", "Fun and Games", "Midpoint"],
    ["Act 2B", "Bad Guys Close in", "All is lost", "Dark Night of the Soul"],
    ["Act 3", "Break into Three", "Finale", "Final Image"],
  ],
  ":quennel-22": [
    [
      "Act 1",
      "Self-revelation, need, and desire",
      "Ghost and story world",
      "Weakness and need",
      "Inciting event",
      "Desire",
      "Ally",
      "Opponent and/or mystery",
      "Fake-ally opponent",
      "First revelation and decision",
    ],
    ["Act 2", "Plan", "Opponent’s plan and main counterattack", "Drive", "Attack by ally", "Apparent defeat"],
    ["Act 2B", "Second revelation and decision", "Audience revelation", "Third revelation and decision"],
    ["Act 3", "Gate, gauntlet, visit to death", "Self-revelation", "Moral decision", "New equilibrium"],
  ],
  ":eps-1": episodes(1),
  ":eps-6": episodes(6),
  ":eps-12": episodes(12),
  ":eps-24": episodes(24),
} as const satisfies Record<string, readonly Act[]>;

export type ActTemplateId = keyof typeof templates;

/** Those that an empty board offers, in their order. */
export const outlineTemplates: readonly { readonly id: ActTemplateId; readonly description: string }[] = [
  { id: ":three-act", description: "Basic 3-act" },
  { id: ":three-act-midpoint", description: "3-act with midpoint break" },
  { id: ":tv", description: "5-act TV" },
  { id: ":paradigm", description: "Brenwick's Paradigm" },
  { id: ":protect-the-kitty", description: "Protect the Kitty!" },
  { id: ":quennel-22", description: "Quennel's 22 Steps" },
];

/** "Act 2A" and "Episode 7". */
function actName(name: string, text: Text): string {
  const [kind, number] = name.split(" ");
  return kind === "Act"
    ? text("board/act-name", "Act %1", [number])
    : text("board/episode-name", "Episode %1", [number]);
}

/** The template's beats under new ids, for `outlineFromTemplate`. */
export function templateBeats(id: ActTemplateId, text: Text): readonly TemplateBeat[] {
  const acts: readonly Act[] = templates[id];
  return acts.flatMap(([name, ...roles]) =>
    roles.map((role, index) => ({
      id: newId(),
      title: { t: "" },
      ...(index === 0 && { "act-name": actName(name, text) }),
      ...(role && { role: text(`board.role/${role}`, role) }),
    })),
  );
}
