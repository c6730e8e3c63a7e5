import type { Keyword } from "@model/data";
import type { Text } from "@model/texts/texts";

export type Line = readonly [kind: Keyword, text: string];

function firstLesson(text: Text): readonly Line[] {
  const writer = text("starter/writer", "WRITER");
  const oldHand = text("starter/old-hand", "OLD HAND");
  return [
    [":action", text("starter/fade-in", "FADE IN:")],
    [":scene", text("starter/first-heading", "INT. YOUR FIRST SCRIPT - DAY")],
    [
      ":action",
      text(
        "starter/scene",
        "A scene starts with a heading: inside or outside, where, and when. This is action. It tells what we see and hear, in the present tense.",
      ),
    ],
    [":action", text("starter/two-people", "A WRITER sits down. An OLD HAND looks over their shoulder.")],
    [":character", writer],
    [":dialogue", text("starter/how-to-speak", "How do I make somebody speak?")],
    [":character", oldHand],
    [":parens", text("starter/kindly", "(kindly)")],
    [
      ":dialogue",
      text("starter/tab", "Press Tab on an empty line and type a name. Then Enter, and they talk."),
    ],
    [":character", writer],
    [":dialogue", text("starter/new-scene", "And a new scene?")],
    [":character", oldHand],
    [
      ":dialogue",
      text("starter/int", "Begin a line with INT. or EXT. Margins and pages take care of themselves."),
    ],
    [
      ":action",
      text("starter/end", "The Old Hand leaves. The Writer selects all of this, deletes it, and begins."),
    ],
  ];
}

const reminder = (text: Text): readonly Line[] => [
  [":action", text("starter/fade-in", "FADE IN:")],
  [":scene", text("starter/next-heading", "INT. YOUR NEXT SCRIPT - DAY")],
  [
    ":action",
    text(
      "starter/keys",
      "Enter starts the element that usually comes next, Tab on an empty line picks another. INT. or EXT. starts a scene.",
    ),
  ],
  [":character", text("starter/writer", "WRITER")],
  [":dialogue", text("starter/take-it", "I'll delete this and take it from here.")],
];

/** What a new screenwriter finds in their first script, by what they said of themselves. */
export const starterScripts: ReadonlyMap<unknown, (text: Text) => readonly Line[]> = new Map([
  [":first-script", firstLesson],
  [":dabbled", reminder],
]);
