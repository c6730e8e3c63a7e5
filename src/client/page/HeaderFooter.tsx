import type { Script } from "@client/core/records/script-records";
import { dayOf, numericDayText, shortDayText } from "@client/core/views/time-text";
import { useQuery } from "@client/core/views/view";
import { classes } from "@client/ui/styles/colors";
import { lookup } from "@model/data";
import type { CollatedRevision } from "@model/document/analysis/analysis";
import {
  marginSections,
  namesPageRevision,
  type Placeholder,
  placeSections,
  revisionLabel,
  sectionNames,
  type TemplateText,
  templateParts,
} from "@model/document/lines/headers-footers";
import type { NumberRecord } from "@model/document/paragraph";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { pageRevision } from "@model/snapshots/snapshots";
import type { ReactNode } from "react";

/** The page that a template is filled in for. */
type PageOfTemplate = { readonly index: number; readonly number: NumberRecord | undefined };

export const templateClasses = (template: TemplateText | null | undefined) =>
  classes(
    template?.["bold?"] && "bold",
    template?.["italic?"] && "i",
    template?.["underline?"] && "underline",
  );

type Revision = CollatedRevision | undefined;

/** Fills in a template for one page; a placeholder without a value leaves nothing. */
function useFilling(script: Script, { number }: PageOfTemplate, collated: Revision) {
  const scene = lookup(useQuery(":document/format").elements, ":scene");
  const current = {
    label: useQuery(":revisions/current-label"),
    color: useQuery(":revisions/current-color"),
  };
  const collatedText = (hasDate: boolean) => {
    if (!collated) return "";
    const revision = pageRevision(script.info?.production, collated, current);
    const label = revisionLabel(revision);
    return hasDate ? `${label} (${numericDayText(dayOf(revision["filed-at"] ?? new Date()))})` : label;
  };
  const textFor = ({ shows }: Placeholder): string => {
    if (shows === "today") return shortDayText(dayOf(new Date()));
    if (shows === "title" || shows === "subtitle") return script[shows] ?? "";
    if (shows === "page")
      return number ? `${formatSceneNumber({ ...number, "inc-base?": true }, scene)}.` : "";
    if (shows === "revision") return revisionLabel(current);
    return shows ? collatedText(shows === "collated-with-date") : "";
  };
  return (template: TemplateText | null | undefined): string =>
    templateParts(template?.t)
      .map((part) => (typeof part === "string" ? part : textFor(part)))
      .join("");
}

/** The sample, except for what the script or the clock can tell. */
function sampleOf({ shows, placeholder }: Placeholder, script: Script): string {
  if (shows === "today") return shortDayText(dayOf(new Date()));
  return ((shows === "title" || shows === "subtitle") && script[shows]) || placeholder;
}

type FieldProps = {
  readonly script: Script;
  readonly template: TemplateText | null | undefined;
  /** Stands for a blank template. */
  readonly fallback: ReactNode;
};

/** A template with samples on coloured chips. */
export function HeaderFooterField({ script, template, fallback }: FieldProps) {
  if (!template?.t?.trim()) return fallback;
  return templateParts(template.t).map((part, index) => (
    <span
      // biome-ignore lint/suspicious/noArrayIndexKey: pieces have nothing but their place
      key={index}
      className={typeof part === "string" ? undefined : `br1 bg-${part.color ?? "blue"}-10`}
    >
      {typeof part === "string" ? part : sampleOf(part, script)}
    </span>
  ));
}

type LineProps = {
  readonly kind: "header" | "footer";
  readonly script: Script;
  readonly page: PageOfTemplate;
};

export function HeaderFooterLine(props: LineProps) {
  return namesPageRevision(props.script.info?.page) ? (
    <LineWithRevision {...props} />
  ) : (
    <Line {...props} collated={undefined} />
  );
}

/** Asks for the revision only where it shows: the answer is worked out anew with every analysis. */
const LineWithRevision = (props: LineProps) => (
  <Line {...props} collated={useQuery(":page/revision", props.page.index)} />
);

function Line({ kind, script, page, collated }: LineProps & { readonly collated: Revision }) {
  const available = useQuery(":document/format").page["max-chars"];
  const fill = useFilling(script, page, collated);
  const { left, center, right } = marginSections(script.info?.page, kind);
  const placed = placeSections(available, fill(left), fill(center), fill(right));
  return (
    <div className={`page-${kind}`}>
      {[left, center, right].map((template, index) => {
        const { at, width, lines } = placed[index]!;
        return (
          <div
            key={sectionNames[index]}
            className={classes(`is-${sectionNames[index]}`, templateClasses(template))}
            style={{ left: `${at}ch`, width: `${width}ch` }}
          >
            {lines.join("\n")}
          </div>
        );
      })}
    </div>
  );
}
