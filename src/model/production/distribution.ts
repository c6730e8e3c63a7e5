import { revisionSummaryText } from "@model/diff/change-texts";
import { distinctNames, nameKey, speltDocument } from "@model/document/letter-case";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { characterParts } from "@model/document/paragraph-parts";
import type { Scene } from "@model/document/passages";
import { sceneNumberIn } from "@model/document/screenplay/scene-number";
import { scenesOf } from "./breakdown";
import { groupBy } from "./group-by";

/** A PDF that is mailed to a list. It is prepared first; until it is sent, newer pages may take the place of its own. */
export type Distribution = {
  readonly id: string;
  readonly "script-id": string;
  readonly "sender-id": string;
  /** From when its pages are. */
  readonly "inserted-at": Date;
  readonly "sent-at"?: Date;
  /** Told of a script's that isn't sent: there are later changes than its pages have. */
  readonly "outdated?"?: boolean;
  /** Opens its files in any browser, as long as the account that was told may read the script. */
  readonly "reader-token"?: string;
  /** The message; its first line is the headline. */
  readonly description?: string;
  readonly changelog?: string;
  readonly info: {
    /** Which report of a schedule it is; a script has none. */
    readonly kind?: `:${string}`;
    /** The shooting day, as "2027-03-15". */
    readonly date?: string;
    readonly subject?: string;
    readonly "with-changes"?: boolean;
    readonly preview: { readonly "export-id": string; readonly diffed?: string };
  };
};

/** One recipient's way to one file, without its token. */
export type DistributionLink = {
  readonly id: string;
  readonly email: string;
  readonly "downloaded-at"?: Date;
  /** Its mail failed, or never went. */
  readonly "missed?"?: boolean;
};

export function recipientsOf(links: readonly DistributionLink[]) {
  const recipients = [...groupBy(links, ({ email }) => email)];
  return {
    recipients,
    missed: recipients.filter(([, own]) => own.every((link) => link["missed?"])).length,
    opened: recipients.filter(([, own]) => own.some((link) => link["downloaded-at"])).length,
  };
}

const wordsOf = (paragraph: Paragraph) =>
  [paragraph.character, paragraph.content, paragraph["right-character"], paragraph["right-content"]].map(
    (field) => field?.t ?? "",
  );

/** Without its breaks: locking cuts paragraphs, and that is no change. */
const textOf = ({ paragraphs }: Scene): string => paragraphs.flatMap(wordsOf).join("").replace(/\s+/g, "");

const labelIn =
  (document: Document) =>
  ({ heading }: Scene): string => {
    const number = heading["scene-number"];
    return `${number ? `${sceneNumberIn({ document }, number)} ` : ""}${heading.content?.t.toUpperCase() || "UNTITLED"}`;
  };

type Speech = { readonly name: string; readonly words: string };

/** What each character says in a scene, by what names are compared by. */
function speechesIn(scene: Scene | undefined): ReadonlyMap<string, Speech> {
  const speeches = new Map<string, Speech>();
  const add = (cue: string | undefined, words = "") => {
    const name = characterParts(cue ?? "")["character/name"].toUpperCase();
    const before = speeches.get(nameKey(name))?.words ?? "";
    if (name) speeches.set(nameKey(name), { name, words: before + words.replace(/\s+/g, "") });
  };
  let cue: string | undefined;
  for (const paragraph of scene?.paragraphs ?? []) {
    if (paragraph.kind === ":character") cue = paragraph.content?.t;
    if (paragraph.kind === ":dialogue") add(cue, paragraph.content?.t);
    if (paragraph.kind === ":dual") {
      add(paragraph.character?.t, paragraph.content?.t);
      add(paragraph["right-character"]?.t, paragraph["right-content"]?.t);
    }
  }
  return speeches;
}

/** The scenes that went from one version to another, and who speaks otherwise in which others. */
export function changelogBetween(older: Document, newer: Document): string {
  const [before, after] = [speltDocument(older), speltDocument(newer)];
  const byId = (document: Document) =>
    new Map(scenesOf(orderParagraphs({ document })).map((scene) => [scene.heading.id, scene]));
  const [old, present] = [byId(before), byId(after)];
  const revised = [...present.values()].filter((scene) => {
    const earlier = old.get(scene.heading.id);
    return !earlier || textOf(earlier) !== textOf(scene);
  });
  const speakers = revised.flatMap((scene) => {
    const [earlier, now] = [speechesIn(old.get(scene.heading.id)), speechesIn(scene)];
    return [...now, ...earlier].flatMap(([key, { name }]) =>
      earlier.get(key)?.words === now.get(key)?.words ? [] : name,
    );
  });
  const deleted = [...old.values()].filter(({ heading }) => !present.has(heading.id));
  const summary = {
    "deleted-sluglines": deleted.map(labelIn(before)),
    "revised-characters": distinctNames(speakers),
    "edited-sluglines": revised.map(labelIn(after)),
  };
  return revisionSummaryText(summary) ?? "";
}
