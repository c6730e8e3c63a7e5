import type { Script } from "@client/core/records/script-records";
import { formatDateMdy, monthShortNames, todayPlainDate } from "@client/core/views/time-text";
import { useQuery } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import { getIn, lookup } from "@model/data";
import { textAt } from "@model/document/citations/citations";
import {
  marginSections,
  type Placeholder,
  revisionLabel,
  sectionDimensions,
  sectionNames,
  type TemplateText,
  templateParts,
} from "@model/document/lines/headers-footers";
import type { NumberRecord } from "@model/document/paragraph";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import type { ReactNode } from "react";

/** The page that a template is filled in for. */
export type PageOfTemplate = { readonly index: number; readonly number: NumberRecord | undefined };

export const templateClasses = (template: TemplateText | null | undefined) =>
  classes(
    template?.["bold?"] && "bold",
    template?.["italic?"] && "i",
    template?.["underline?"] && "underline",
  );

function todayInWords(): string {
  const { year, month, day } = todayPlainDate();
  return `${monthShortNames[month - 1]} ${String(day).padStart(2, "0")}, ${year}`;
}

const useCurrentRevision = () => ({
  label: useQuery(":revisions/current-label"),
  "revision-color": useQuery(":revisions/current-color"),
});

const CurrentRevisionText = () => revisionLabel(useCurrentRevision());

type CollatedProps = { readonly script: Script; readonly page: number; readonly hasDate: boolean };

function CollatedRevisionText({ script, page, hasDate }: CollatedProps) {
  const collated = useQuery(":page/revision", page);
  const current = useCurrentRevision();
  if (!collated) return " ";
  const named = lookup(script.info?.production?.revisions, textAt(collated, ":id"));
  const revision = collated === true ? current : { ...collated, ...(named as object | undefined) };
  const stored = collated === true ? undefined : getIn(revision, [":date"]);
  const date =
    stored instanceof Date
      ? { year: stored.getFullYear(), month: stored.getMonth() + 1, day: stored.getDate() }
      : todayPlainDate();
  return hasDate ? `${revisionLabel(revision)} (${formatDateMdy(date)})` : revisionLabel(revision);
}

function PageNumberText({ number }: { readonly number: NumberRecord }) {
  const scene = lookup(useQuery(":document/format").elements, ":scene");
  return `${formatSceneNumber({ ...number, "inc-base?": true }, scene)}.`;
}

/** Without a page it is the sample, except for what the script or the clock can tell. */
function contentOf({ shows, placeholder }: Placeholder, script: Script, page?: PageOfTemplate): ReactNode {
  if (shows === "today") return todayInWords();
  if (shows === "title" || shows === "subtitle") return script[shows] || (page ? " " : placeholder);
  if (!page) return placeholder;
  if (shows === "page") return page.number && <PageNumberText number={page.number} />;
  if (shows === "revision") return <CurrentRevisionText />;
  if (!shows) return " ";
  return <CollatedRevisionText script={script} page={page.index} hasDate={shows === "collated-with-date"} />;
}

type FieldProps = {
  readonly script: Script;
  readonly template: TemplateText | null | undefined;
  /** Stands for a blank template. */
  readonly fallback: ReactNode;
  /** With it placeholders show their values; without it, samples on coloured chips. */
  readonly page?: PageOfTemplate;
};

export function HeaderFooterField({ script, template, fallback, page }: FieldProps) {
  if (!template?.t?.trim()) return fallback;
  return templateParts(template.t).map((part, index) => (
    <span
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces have nothing but their place
      key={index}
      className={classes(typeof part !== "string" && !page && `br1 bg-${part.color ?? "blue"}-10`)}
    >
      {typeof part === "string" ? part : contentOf(part, script, page)}
    </span>
  ));
}

type LineProps = {
  readonly kind: "header" | "footer";
  readonly script: Script;
  readonly page: PageOfTemplate;
};

export function HeaderFooterLine({ kind, script, page }: LineProps) {
  const available = useQuery(":document/format").page["max-chars"];
  const sections = marginSections(script.info?.page, kind);
  const widths = sectionDimensions(
    available,
    sections.left?.t ?? "",
    sections.center?.t ?? "",
    sections.right?.t ?? "",
  );
  return (
    <div className={`page-${kind}`}>
      {sectionNames.map((name, index) => (
        <div
          key={name}
          className={classes(`is-${name}`, templateClasses(sections[name]))}
          style={{ flexBasis: `${widths[index]}ch` }}
        >
          <HeaderFooterField script={script} template={sections[name]} fallback=" " page={page} />
        </div>
      ))}
    </div>
  );
}
