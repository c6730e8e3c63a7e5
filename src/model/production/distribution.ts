import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { type Scene, scenesOf } from "./breakdown";
import { groupBy } from "./group-by";

/** A PDF that is mailed to a list. It is prepared first, and never changes after that. */
export type Distribution = {
  readonly id: string;
  readonly "script-id": string;
  readonly "sender-id": string;
  readonly "inserted-at": Date;
  readonly "sent-at"?: Date;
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
};

export function recipientsOf(links: readonly DistributionLink[]) {
  const recipients = [...groupBy(links, ({ email }) => email)];
  return {
    recipients,
    opened: recipients.filter(([, own]) => own.some((link) => link["downloaded-at"])).length,
  };
}

const wordsOf = (paragraph: Paragraph) =>
  [paragraph.character, paragraph.content, paragraph["right-character"], paragraph["right-content"]].map(
    (field) => field?.t ?? "",
  );

/** Without its breaks: locking cuts paragraphs, and that is no change. */
const textOf = ({ paragraphs }: Scene): string => paragraphs.flatMap(wordsOf).join("").replace(/\s+/g, "");

function labelOf({ heading }: Scene): string {
  const number = heading["scene-number"];
  return `${number ? `${formatSceneNumber(number)} ` : ""}${heading.content?.t.toUpperCase() || "UNTITLED"}`;
}

/** The scenes that were changed, added and omitted from one version to another. */
export function changelogBetween(before: Document, after: Document): string {
  const byId = (document: Document) =>
    new Map(scenesOf(orderParagraphs({ document })).map((scene) => [scene.heading.id, scene]));
  const [old, present] = [byId(before), byId(after)];
  const lists = {
    Changed: [...present].filter(([id, scene]) => old.has(id) && textOf(old.get(id)!) !== textOf(scene)),
    Added: [...present].filter(([id]) => !old.has(id)),
    Omitted: [...old].filter(([id]) => !present.has(id)),
  };
  return Object.entries(lists)
    .filter(([, scenes]) => scenes.length > 0)
    .map(([what, scenes]) =>
      [`${what} scenes:`, ...scenes.map(([, scene]) => `- ${labelOf(scene)}`)].join("\n"),
    )
    .join("\n\n");
}
