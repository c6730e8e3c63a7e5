import { event } from "@client/core/loop/events";
import { query, question } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { useWorkplace } from "@client/core/window/workplace";
import { placeOnPage } from "@client/page/places";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { CheckMark } from "@client/ui/inputs/Checkbox";
import { DialogHeader } from "@client/ui/overlays/DialogHeader";
import { mainModalContent } from "@client/ui/overlays/MainModal";
import { themeColor } from "@client/ui/styles/colors";
import type { Bible } from "@features/outline/season/season-state";
import { keywordOf, lookup, setOf, ValueSet } from "@model/data";
import type { Analysis } from "@model/document/analysis/analysis";
import { nameKey, nameKeys } from "@model/document/letter-case";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { characterParts } from "@model/document/paragraph-parts";
import type { ParagraphId, RichText } from "@model/document/rich-text";
import { useFollowedDocument } from "../modes/state";
import { EmptyView } from "../parts/EmptyView";
import { shadeOf } from "../tags/TagLabel";
import { CharacterRow } from "./CharacterRow";
import { cardsByName, useCharacters, useReport } from "./state";

declare module "@client/core/views/queries" {
  interface Queries {
    /** The style that colours the speeches of these characters on the page. */
    ":highlight-characters/style": (names: ValueSet<string>) => string;
  }
}

const nobody = setOf<string>();

function useHighlighted(): ValueSet<string> {
  const names = useQuery(":settings/value", [":highlighted-characters", useQuery(":edited-script-id") ?? ""]);
  return names instanceof ValueSet ? nameKeys(names) : nobody;
}

function HighlightModal() {
  useFollowedDocument();
  const { dispatch, text } = useApp();
  const highlighted = useHighlighted();
  const characters = useCharacters(useReport().report);
  const title = text("highlight-characters", "Highlight characters");
  useWorkplace(title);
  return (
    <div className="dialog-card highlight-characters">
      <DialogHeader title={title} close={event(":main-modal/close")}>
        {highlighted.size > 0 && (
          <SecondaryButton small onClick={event(":outline.characters/highlight-none")}>
            {text("unselect-all", "Unselect all")}
          </SecondaryButton>
        )}
      </DialogHeader>
      {characters.length === 0 && (
        <EmptyView
          icon=":phosphor/users"
          title={text("highlight-characters/none", "Nobody speaks in this script yet.")}
        />
      )}
      <ul>
        {characters.map((character) => (
          <CharacterRow key={character.name} character={character}>
            <button
              type="button"
              className="production-row flex-g1"
              aria-pressed={highlighted.has(nameKey(character.name))}
              onClick={() =>
                dispatch(
                  event(":outline.characters/toggle-highlight", {
                    name: character.name,
                    "paragraph-id": character.id,
                  }),
                )
              }
            >
              <CheckMark status={highlighted.has(nameKey(character.name)) ? ":checked" : ":unchecked"} />
              <span className="character-name truncate">{character.name}</span>
            </button>
          </CharacterRow>
        ))}
      </ul>
    </div>
  );
}

const speechKinds = new Set([":character", ":dialogue", ":parens"]);

/** The parts of a paragraph that somebody speaks, as selectors within it. */
function speechParts(
  paragraph: Paragraph,
  analysis: Analysis | null | undefined,
): readonly (readonly [speaker: string | undefined, part: string])[] {
  if (paragraph.kind === ":dual") {
    const speakerOf = (cue: RichText | undefined) => characterParts(cue?.t ?? "")["character/name"];
    return [
      [speakerOf(paragraph.character), ' [data-field-area=":content"]'],
      [speakerOf(paragraph["right-character"]), ' [data-field-area=":right-content"]'],
    ];
  }
  const speaker = lookup(analysis?.paragraphs, paragraph.id)?.["character-name"];
  return speechKinds.has(paragraph.kind) ? [[speaker, ""]] : [];
}

query(":highlight-characters/style", (names) => ({
  inputs: [
    question(":document"),
    question(":drafts/bible"),
    question(":analysis"),
    question(":page/rendered-ids"),
  ],
  derive(
    document: Document | undefined,
    bible: Bible | null | undefined,
    analysis: Analysis | null | undefined,
    ids: readonly ParagraphId[] = [],
  ) {
    const cards = cardsByName(document, bible?.document);
    const rules = orderParagraphs({ document }, null, ids).flatMap((paragraph) =>
      speechParts(paragraph, analysis).map(([speaker, part]) => {
        const name = nameKey(speaker ?? "");
        if (!name || !names.has(name)) return "";
        const color = shadeOf(keywordOf(themeColor(cards.get(name)?.color ?? "yellow")), 10);
        return `#${CSS.escape(`p${paragraph.id}-text`)}${part}{background-color:${color}}`;
      }),
    );
    return rules.join("");
  },
}));

const Style = ({ names }: { readonly names: ValueSet<string> }) => (
  <style>{useQuery(":highlight-characters/style", names)}</style>
);

/** Costs a key press nothing while nobody is highlighted. */
function HighlightedSpeeches() {
  const names = useHighlighted();
  return names.size > 0 ? <Style names={names} /> : null;
}

mainModalContent(":highlight-characters", HighlightModal);
placeOnPage("overlay", HighlightedSpeeches);
