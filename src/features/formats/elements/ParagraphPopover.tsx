/*
 * Shows a small format panel under one paragraph, with a margin ruler, alignment and the spacing
 * above. The state holds the paragraph's id; while it names a paragraph on an editable page, the
 * panel is drawn and placed by measuring the DOM. Changes are written to the paragraph's own
 * format through `:set-fields`, and the panel then reads the combined result from
 * `paragraphFormat`. Spacing takes a detour through events, since a page break and a number of
 * lines are handled apart.
 */
import { event, handle } from "@client/core/loop/events";
import { query } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { paragraphMenuPath } from "@client/editing/format-state";
import { setFieldsOp } from "@client/editing/paragraphs/set-fields-op";
import { PAGE_CONTAINER_ID } from "@client/editing/scrolling/scroll-effects";
import { placeOnPage } from "@client/page/places";
import { IconButton } from "@client/ui/buttons/IconButton";
import { useEscape } from "@client/ui/overlays/escape";
import { paragraphFormat } from "@model/document/document-format";
import type { ElementFormat } from "@model/document/element-kinds";
import { type Paragraph, paragraphById } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { useLayoutEffect, useRef } from "react";
import { elementSteps, MarginRuler } from "../MarginRuler";
import { ChoiceSelect, spacingChoices, spacingLabel, spacingOf } from "../rows";
import { changesBelow } from "../use-format";
import { AlignmentButtons } from "./TextStyleToolbar";

declare module "@client/core/loop/events" {
  interface Events {
    /** So many blank lines above the paragraph, and no page break. */
    ":paragraphs/set-top": { readonly "paragraph-id": ParagraphId; readonly top: number };
  }
}

declare module "@client/core/views/queries" {
  interface Queries {
    ":format-menu/paragraph-id": () => ParagraphId | null | undefined;
  }
}

query(":format-menu/paragraph-id", () => [...paragraphMenuPath, ":paragraph-id"]);

/**
 * `setFieldsOp` returns a sequence whose second item is the payload that `:set-fields` takes; the
 * first is not needed here.
 */
const setOwnFormat = (paragraph: Paragraph, values: ElementFormat) =>
  event(":set-fields", setFieldsOp(paragraph, ...changesBelow([":format"], values))[1]);

handle(":paragraphs/set-top", ({ state }, { "paragraph-id": id, top }) => {
  // An id without a paragraph yields no effects, so the event is then a no-op.
  const paragraph = paragraphById(state, id);
  return paragraph && { dispatch: [setOwnFormat(paragraph, { "page-break?": false, top })] };
});

/** Keeps the element under the paragraph, with the ruler's margin on the page's. */
function usePlaceBelow(id: ParagraphId, margin: number) {
  const element = useRef<HTMLElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the drawn paragraphs tell when the text has moved
  useLayoutEffect(() => {
    const container = document.getElementById(PAGE_CONTAINER_ID);
    const paragraph = document.getElementById(`p${id}`);
    const row = paragraph?.querySelector(".paragraph-row");
    const own = element.current;
    // Without a drawn row there is nothing to measure, so the panel is hidden rather than left at
    // its last place. It shows again when a later run finds the row.
    if (own) own.hidden = !row;
    if (!container || !paragraph || !row || !own) return;
    const place = () => {
      // Both boxes are measured against the window, so the scroll offset has to be added to get a
      // place within the scrolled content. A row bottom at 500, a frame top at 100 and a scroll
      // offset of 300 give a top of 700px.
      const [frame, box] = [container.getBoundingClientRect(), row.getBoundingClientRect()];
      own.style.top = `${box.bottom - frame.top + container.scrollTop}px`;
      // Shifts left by the page margin, counted in characters, so that the ruler's text area
      // starts where the row does. The `max` keeps the panel from leaving the container on the
      // left.
      own.style.left = `max(0px, ${box.left - frame.left}px - ${margin} * var(--char))`;
    };
    // The parent is observed too, because a change in another paragraph can move this one without
    // altering its size.
    const sizes = new ResizeObserver(place);
    for (const each of [container, paragraph, paragraph.parentElement!])
      sizes.observe(each, { box: "border-box" });
    // Placed at once within the layout effect, before the browser paints, instead of waiting for
    // the observer's first report.
    place();
    return () => sizes.disconnect();
  }, [id, margin, useQuery(":page/rendered-ids")]);
  // Below the last line in view it would open under the toolbar.
  // biome-ignore lint/correctness/useExhaustiveDependencies: each paragraph brings it into view once
  useLayoutEffect(() => void element.current?.scrollIntoView({ block: "nearest" }), [id]);
  return element;
}

const close = event(":format-menu/close");

function OpenPopover({ paragraph }: { readonly paragraph: Paragraph }) {
  const { dispatch, text } = useApp();
  const whole = useQuery(":document/format");
  const element = usePlaceBelow(paragraph.id, whole.page["margin-left"]);
  useEscape(true, () => dispatch(close));
  const format = paragraphFormat(whole, paragraph);
  const [indent, width] = [format.indent ?? 0, format["max-chars"] ?? whole.page["max-chars"]];
  const own = { "paragraph-id": paragraph.id };
  const write = (values: ElementFormat) => dispatch(setOwnFormat(paragraph, values));
  // Only numbers set on the paragraph itself count; margins that come from its kind are not the
  // reset's to remove.
  const ownKeys = (["max-chars", "indent"] as const).filter(
    (key) => typeof paragraph.format?.[key] === "number",
  );
  // These paths start at the paragraph's own `:format`, so they go out together with the
  // paragraph's id.
  const unset = ownKeys.map((key) => [":format", `:${key}`]);
  const label = text("format/spacing-above", "Spacing above");
  // Preventing the default of a mouse press keeps focus and selection in the text while the panel
  // is used. A page break has its own event; a number goes to `:paragraphs/set-top`, which also
  // clears the page break.
  return (
    <section
      ref={element}
      aria-label={text("element-menu/margins", "Margins")}
      className="paragraph-format"
      data-menu-of={paragraph.id}
      onMouseDown={(press) => press.preventDefault()}
    >
      <MarginRuler
        indent={indent}
        width={width}
        {...elementSteps(indent, width, write)}
        reset={unset.length > 0 && (() => dispatch(event(":set-fields", { ...own, unset })))}
      />
      <div className="panel">
        <AlignmentButtons format={format} onChoose={(align) => write({ align })} />
        <span className="muted">{label}</span>
        <ChoiceSelect
          label={label}
          entries={spacingChoices(text)}
          value={spacingOf(format)}
          otherLabel={spacingLabel(text, spacingOf(format))}
          onChoose={(top) =>
            dispatch(
              top === ":page-break"
                ? event(":paragraphs/page-break", own)
                : event(":paragraphs/set-top", { ...own, top }),
            )
          }
        />
        <IconButton icon=":ui/close" size={16} small aria-label={text("close", "Close")} onClick={close} />
      </div>
    </section>
  );
}

function ParagraphPopover() {
  // The fallback lets the outer query run on each render, whether or not a paragraph is chosen, as
  // hooks must.
  const paragraph = useQuery(":paragraph-raw", useQuery(":format-menu/paragraph-id") ?? "");
  const { isEditable } = useQuery(":page/surface");
  return paragraph && isEditable ? <OpenPopover paragraph={paragraph} /> : null;
}

placeOnPage("overlay", ParagraphPopover);
