// The words by which a change is known in lists.
import { useApp, useQuery } from "@client/core/views/view";
import { kindLabel } from "@client/editing/toolbar/ElementChooser";
import { RichTextLine } from "@client/ui/displays/RichTextLine";
import { classes } from "@client/ui/styles/colors";
import type { Hunk } from "@model/diff/hunks";
import { caseLanguageIn } from "@model/document/case-language";
import { paragraphFormat } from "@model/document/document-format";
import { elementKindList } from "@model/document/element-kinds";
import type { Paragraph } from "@model/document/paragraph";
import { emptyRichText, type RichText } from "@model/document/rich-text";
import { useComparedParagraph } from "./Subdocs";

const textOf = ({ title, content }: Paragraph): RichText => (title?.t ? title : (content ?? emptyRichText));

/** A speech has its speaker and its words, and what returns with a scene the heading. */
function useNamingParagraphs({ "paragraph-ids": ids }: Hunk): readonly Paragraph[] {
  const returning = useQuery(":merge/review")?.comparison.returning.get(ids[0]!);
  const [id = null, next = null] = returning ?? ids;
  const [paragraph, speech] = [useComparedParagraph(id), useComparedParagraph(next)];
  if (!paragraph) return [];
  return speech && paragraph.kind === ":character" ? [paragraph, speech] : [paragraph];
}

/** Where there are no words, as in a picture or an empty line, its kind. */
export function useHunkName(hunk: Hunk): string {
  const { text } = useApp();
  const paragraphs = useNamingParagraphs(hunk);
  const [kind] = elementKindList(paragraphs.slice(0, 1).map((each) => each.kind));
  return paragraphs.map((each) => textOf(each).t).join(" ") || (kind ? kindLabel(text, kind) : "");
}

export function HunkWords({ hunk }: { readonly hunk: Hunk }) {
  const format = useQuery(":document/format");
  const paragraphs = useNamingParagraphs(hunk);
  const name = useHunkName(hunk);
  if (!paragraphs.some((each) => textOf(each).t)) return name;
  return (
    <q className={classes(hunk.kind === ":remove" && "strike")}>
      {paragraphs.map((each, index) => (
        <span
          key={each.id}
          className={classes(!each.title?.t && paragraphFormat(format, each)["upper-case?"] && "ttu")}
          lang={caseLanguageIn(each, format.language)}
        >
          {index > 0 && " "}
          <RichTextLine value={textOf(each)} />
        </span>
      ))}
    </q>
  );
}
