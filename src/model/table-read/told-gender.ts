// Whether a character is a man or a woman, as the script tells it. Only a voice goes by this: the card keeps what its
// writer has chosen.
import { nameFinder } from "@model/document/names-in-text";
import { type HoldsDocument, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { characterLookupName } from "@model/document/paragraph-text";
import { characterCards } from "./reading";

type ToldGender = ":male" | ":female";
type Words = { readonly [Gender in ToldGender]: ReadonlySet<string> };

const listOf = (words: string): ReadonlySet<string> => new Set(words.split(/\s+/));

const roles: Words = {
  ":male":
    listOf(`mr sir lord king prince duke man men boy guy gentleman father dad daddy papa grandfather grandpa
    husband son brother uncle nephew policeman fireman salesman doorman waiter actor monk priest butler groom`),
  ":female": listOf(`mrs ms miss madam madame lady queen princess duchess woman women girl mother mom mum mama
    grandmother grandma wife daughter sister aunt niece policewoman saleswoman waitress actress nun maid bride`),
};

const firstNames: Words = {
  ":male":
    listOf(`aaron abe abraham adam adrian ahmed al alan albert alexander alfred ali andre andrew andy anthony
    antonio arnold arthur barry ben benjamin bernard bill billy bob bobby boris brad brandon brian bruce bryan carl
    carlos cedric charles chuck clark claude colin craig dan daniel danny darren dave david dean dennis derek dimitri
    dominic don donald doug douglas duncan dylan ed eddie edgar edmund eduardo edward eli elliot eric ernest ethan
    eugene evan felix fernando finn francois frank franklin fred frederick gabriel gareth gary geoffrey george gerald
    gilbert giovanni glenn gordon graham greg gregory gus hans harold harry harvey hector henri henry herbert homer
    howard hugh hugo ian igor isaac ivan jack jackson jacob jacques jake james jason jeff jeffrey jeremy jerome jerry
    jesus jim jimmy joe joel johan john johnny jonas jonathan jose joseph josh joshua juan julian karl keith ken
    kenneth kevin kurt kyle larry lars lawrence leo leon leonard lewis liam louis lucas luis luke marcel marco marcus
    mario mark martin marvin matt matteo matthew maurice michael miguel mike mohammed muhammad nathan neil nicholas
    nick nigel noah norman oliver omar oscar otto owen pablo patrick paul pedro pete peter phil philip pierre rafael
    ralph ramon raymond ricardo richard rick rob robert roberto roger roland roman ron ronald roy russell ryan
    samuel scott sean sebastian sergei seth simon stan stanley stefan stephen steve steven stuart ted theo theodore
    thomas tim timothy toby todd tom tommy tony travis trevor tyler victor vincent vladimir walter warren wayne
    william yusuf zachary`),
  ":female":
    listOf(`abigail ada adele agatha agnes aisha alexandra alice alicia alison amanda amber amelia amy ana
    andrea angela angelina anita ann anna anne annie ariel audrey barbara beatrice becky bella beth betty beverly
    bianca bonnie brenda bridget camila camille candace carla carmen carol caroline cassandra catherine cathy cecilia
    celia charlotte chloe christina christine cindy claire clara claudia colette cynthia daisy daphne deborah debbie
    delia denise diana diane dolores donna dora doris dorothy edith eileen elaine eleanor elena elisa eliza elizabeth
    ella ellen eloise elsa emily emma erica erin esther ethel eva eve evelyn fatima faye fiona flora florence frances
    francesca gabriela gail gemma genevieve georgia gina giulia gladys gloria grace greta gwen hannah harriet hazel
    heather heidi helen helena holly ida ines ingrid irene iris isabel isabella isla ivy jane janet janice jean
    jennifer jenny jessica jill joan joanna josephine joy joyce juanita judith judy julia julie juliet karen kate
    katherine kathleen kathy katie laura lauren lea leila lena lily linda lisa liz lola lorraine louise lucia lucy lydia
    mabel madeleine maggie marcia margaret maria marie marilyn marina marjorie martha mary matilda maya megan melanie
    melissa mia michelle mildred miranda miriam molly monica nadia nancy naomi natalie natasha nicole nina nora olga
    olivia pamela patricia paula pauline pearl peggy penelope penny phoebe phyllis polly priya rachel rebecca renee rita
    rosa rose rosemary rosie ruby ruth sabrina sally samantha sandra sara sarah sharon sheila shirley silvia sofia
    sonia sophia sophie stella stephanie susan suzanne sylvia tamara tanya teresa tessa theresa tina ursula valerie
    vanessa vera veronica victoria violet virginia vivian wanda wendy yasmin yvonne zoe`),
};

const nameOf = (card: Paragraph): string => characterLookupName(card) ?? "";

const toldBy = (words: Words, name: string): ToldGender | undefined => {
  const own = name.match(/\p{L}+/gu) ?? [];
  return ([":male", ":female"] as const).find((gender) => own.some((word) => words[gender].has(word)));
};

/** "Anna takes his hand" says less than "he sits down". */
const pronouns: ReadonlyMap<string, number> = new Map([
  ["he", 3],
  ["himself", 3],
  ["his", 1],
  ["her", -1],
  ["she", -3],
  ["herself", -3],
]);

/** By names in lower case: above nothing is "he", below it "she". Only who is alone in a paragraph is surely meant. */
function pronounsOf(state: HoldsDocument, names: readonly string[]): ReadonlyMap<string, number> {
  const found = new Map<string, number>();
  const findWords = nameFinder([...names, ...pronouns.keys()]);
  for (const { kind, content } of orderParagraphs(state)) {
    if (kind !== ":action") continue;
    let alone: string | undefined;
    for (const { name } of findWords(content?.t ?? "")) {
      const weight = pronouns.get(name);
      if (weight === undefined && alone && name !== alone) break;
      if (weight === undefined) alone = name;
      else if (alone) found.set(alone, (found.get(alone) ?? 0) + weight);
    }
  }
  return found;
}

/** For a character's card, by a title in the name, by "he" and "she" in the action, or by the first name. */
export function toldGenders(state: HoldsDocument): (card: Paragraph) => ToldGender | undefined {
  const balances = pronounsOf(state, characterCards(state).map(nameOf));
  return (card) => {
    const name = nameOf(card);
    const balance = balances.get(name) ?? 0;
    const told = balance > 0 ? ":male" : balance < 0 ? ":female" : undefined;
    return toldBy(roles, name) ?? told ?? toldBy(firstNames, name);
  };
}
