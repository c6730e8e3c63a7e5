import { Tooltip } from "@client/ui/overlays/Tooltip";
import { isRemoval, type Marks, markSegments, type RichText } from "@model/document/rich-text";
import { createElement, type ReactNode } from "react";
import {
  type DecoratedSpan,
  decoratedSpans,
  type EditDecorations,
  spanKeys,
} from "./editor/edit-decorations";
import type { TextProps } from "./field-props";
import { InlineReference } from "./InlineReference";
import { changemarkDecorationAttrs } from "./marks/change-marks";
import { deletionInsets, type Inset, insetHtml, pageBreakInsets } from "./marks/insets";
import { lineBreakSpans } from "./marks/line-breaks";
import { editorMarkKeys, type HtmlForm, markHtml, referenceHtml, referenceKindOf } from "./marks/mark-html";
import { textBoxAttributes } from "./text-offsets";
import "./richtext.css";

/** A field without an editor. `RichTextField` takes its place without moving a pixel. */
export function StaticText(props: TextProps) {
  const { content, decorations, paragraphId, field, placeholder, pages, renderPageBreak } = props;
  const { t: text } = content;
  const insets = [
    ...(renderPageBreak ? pageBreakInsets(pages, text.length) : []),
    ...deletionInsets(decorations, text.length),
  ];
  const spans = [...spansOf(decorations, text), ...lineBreakSpans(text)];
  const isPlain = !content.ms && spans.length === 0 && insets.length === 0;
  return (
    <div {...textBoxAttributes(paragraphId, field)} data-placeholder={text === "" ? placeholder : undefined}>
      {isPlain ? text : runs(content, spans, insets, renderPageBreak)}
      {(text === "" || text.endsWith("\n")) && <br />}
    </div>
  );
}

const spansOf = (decorations: EditDecorations | undefined, { length }: string): readonly DecoratedSpan[] =>
  decorations ? spanKeys.flatMap((key) => decoratedSpans(decorations, key, length)) : [];

const deletedRuns = (value: RichText): ReactNode =>
  runs(value, spansOf({ changemarks: changemarkDecorationAttrs({ ...value, del: true }) }, value.t), []);

export function insetContent(inset: Inset, renderPageBreak: TextProps["renderPageBreak"]): ReactNode {
  switch (inset.kind) {
    case "page-break":
      return renderPageBreak?.(inset.entry);
    case "deleted-text":
      return deletedRuns(inset.value);
    case "deletion-marker":
      return (
        <Tooltip
          label={<div className="paragraph-text">{deletedRuns(inset.value)}</div>}
          placement=":bottom"
          delayMs={192}
          maxWidth={320}
          wrap
          dark
        >
          <span role="img" aria-label={inset.value.t}>
            ▲
          </span>
        </Tooltip>
      );
    case "del-marker":
      return "¶";
  }
}

function element({ tag, className, attributes, style }: HtmlForm, key: string, child: ReactNode): ReactNode {
  const css = style && { [style[0] === "background-color" ? "backgroundColor" : style[0]]: style[1] };
  // A drag that begins on a link selects text, as it does in the editor.
  const draggable = tag === "a" ? false : undefined;
  return createElement(tag, { key, className, ...attributes, style: css, draggable }, child);
}

function run(text: string, marks: Marks, over: readonly DecoratedSpan[], key: string): ReactNode {
  const className = over.map((span) => span.className).join(" ");
  const role = over.find((span) => span.role)?.role;
  const kind = referenceKindOf(marks);
  if (kind) {
    const form = referenceHtml(kind, marks[kind]);
    const decorated = { ...form, className: `${form.className} ${className}`.trim() };
    return text
      .split("")
      .map((_, index) =>
        element(decorated, `${key} ${index}`, <InlineReference kind={kind} target={marks[kind]} />),
      );
  }
  return editorMarkKeys.reduceRight<ReactNode>(
    (child, mark) => (isRemoval(marks[mark]) ? child : element(markHtml(mark, marks[mark]), key, child)),
    className ? (
      <span key={key} className={className} role={role}>
        {text}
      </span>
    ) : (
      text
    ),
  );
}

function runs(
  content: RichText,
  spans: readonly DecoratedSpan[],
  insets: readonly Inset[],
  renderPageBreak?: TextProps["renderPageBreak"],
): ReactNode[] {
  const { t: text } = content;
  const cuts = [
    ...new Set([...spans.flatMap(({ start, end }) => [start, end]), ...insets.map(({ at }) => at)]),
  ];
  cuts.sort((a, b) => a - b);

  const nodes: ReactNode[] = [];
  const addInsets = (at: number) => {
    for (const inset of insets) {
      if (inset.at !== at) continue;
      const { tag, className } = insetHtml(inset);
      nodes.push(createElement(tag, { key: inset.key, className }, insetContent(inset, renderPageBreak)));
    }
  };
  markSegments((_, marks, [start, end]) => {
    let from = start;
    for (const to of [...cuts.filter((cut) => start < cut && cut < end), end]) {
      addInsets(from);
      const over = spans.filter((span) => span.start <= from && to <= span.end);
      nodes.push(run(text.slice(from, to), marks, over, `${from}`));
      from = to;
    }
  }, content);
  addInsets(text.length);
  return nodes;
}
