import { dualWorld, mixedWorld } from "./random-duals";
import { compoundWorld, type World } from "./random-edits";

/**
 * Sessions that once lost or doubled words, or left writers with different texts, and what each of them showed. A world
 * whose steps change has other sessions for the same numbers.
 */
export const onceFailed: readonly (readonly [seed: number, what: string, world?: World])[] = [
  [1035151, "text stays behind when a paragraph hands over to another"],
  [1035651, "the same when a merge is taken back"],
  [3006137, "the same with a cut beside it"],
  [6021858, "typing is lost in a paragraph that a co-writer brings back too"],
  [12054676, "a cut that brings back one paragraph of a block takes out the others"],
  [13056851, "the same with another order of the block"],
  [21051249, "undoing erases a text that a co-writer has replaced as a whole"],
  [42057275, "typing is lost in the text by which two cuts differ"],
  [52063189, "typing stays in the other paragraph when a merge is taken back"],
  [900001386, "typing is lost in the second copy of a paragraph that two bring back"],
  [910025125, "the same after a cut"],
  [1200010697, "the same in a note"],
  [1200010720, "the same in a line of a note"],
  [930035376, "two copies that come back lose words or lines that only one of them has"],
  [3120043459, "typing leaves the end of a paragraph when the next one is merged and cut at its start"],
  [771048664, "a removal is undone across a merge of the paragraph it was cut from"],
  [3924, "lines that went through two notes go out of sight when both are removed"],
  [402222, "the same with lines that were there before"],
  [113523, "the same when one note comes back"],
  [415513, "the same with a merge in the note"],
  [115432, "lines added to a note go out of sight when two others remove it"],
  [120919, "the same after a move between two notes"],
  [131739, "the same when undoing brings a line back into the note"],
  [820945, "a title that one erases and restores is there twice in a note that others bring back"],
  [31603, "the same when the two steps are sent apart"],
  [57054, "joined lines are there twice when two write in both and a third has deleted them"],
  [2058905, "the same in speeches", dualWorld],
  [7000983, "a part of a deleted paragraph is there twice when one has moved it away and others write in it"],
  [700118, "the same with paragraphs put between the parts", compoundWorld],
  [707146, "the same", compoundWorld],
  [40007863, "the same when the part is joined to another paragraph", dualWorld],
  [40000780, "the same when two write in it and each of them has cut it", dualWorld],
  [10488, "the same", dualWorld],
  [
    60003934,
    "a part that somebody writes in is there twice when its paragraph is deleted and brought back",
    mixedWorld,
  ],
  [5406, "the same when two bring it back"],
  [
    742,
    "a deleted paragraph has its words twice when one writes in it and another brings it back without a word",
  ],
  [813026423, "undoing a dual dialogue leaves a speech beside it that a co-writer has changed", dualWorld],
  [816006644, "a title is there twice in a note that comes back without the lines it has lost"],
  [824019073, "two parts that must get other ids get the same one", mixedWorld],
  [
    814011914,
    "a part goes back behind a paragraph that is in a dual dialogue now, and nobody can apply it",
    dualWorld,
  ],
  [20000010, "a merge and the removal of what it joins give way to each other for ever", dualWorld],
];
