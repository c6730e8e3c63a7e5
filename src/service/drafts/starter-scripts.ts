import type { Keyword } from "@model/data";

type Line = readonly [kind: Keyword, text: string];

/** What a new screenwriter finds in their first script, by what they said of themselves. */
export const starterScripts: ReadonlyMap<unknown, readonly Line[]> = new Map<Keyword, readonly Line[]>([
  [
    ":first-script",
    [
      [":action", "FADE IN:"],
      [":scene", "INT. YOUR FIRST SCRIPT - DAY"],
      [
        ":action",
        "A scene starts with a heading: inside or outside, where, and when. This is action. It tells what we see and hear, in the present tense.",
      ],
      [":action", "A WRITER sits down. An OLD HAND looks over their shoulder."],
      [":character", "WRITER"],
      [":dialogue", "How do I make somebody speak?"],
      [":character", "OLD HAND"],
      [":parens", "(kindly)"],
      [":dialogue", "Press Tab on an empty line and type a name. Then Enter, and they talk."],
      [":character", "WRITER"],
      [":dialogue", "And a new scene?"],
      [":character", "OLD HAND"],
      [":dialogue", "Begin a line with INT. or EXT. Margins and pages take care of themselves."],
      [":action", "The Old Hand leaves. The Writer selects all of this, deletes it, and begins."],
    ],
  ],
  [
    ":dabbled",
    [
      [":action", "FADE IN:"],
      [":scene", "INT. YOUR NEXT SCRIPT - DAY"],
      [
        ":action",
        "Enter starts the element that usually comes next, Tab on an empty line picks another. INT. or EXT. starts a scene.",
      ],
      [":character", "WRITER"],
      [":dialogue", "I'll delete this and take it from here."],
    ],
  ],
]);
