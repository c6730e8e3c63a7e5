import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { isOnlyAway } from "@client/core/window/leaving";
import { followSight } from "@client/core/window/sight";
import { OverlayLayer } from "@client/ui/overlays/OverlayLayer";
import { positionAtAnchor } from "@client/ui/overlays/position";
import { getIn } from "@model/data";
import { headerFooterPlaceholders, type TemplateText } from "@model/document/lines/headers-footers";
import { type SyntheticEvent, useLayoutEffect, useRef } from "react";
import { templateClasses } from "../HeaderFooter";
import { StyleToggle, useTitlePage } from "../title/title-controls";

const offered = [
  "{{ pg }}",
  "{{ script.title }}",
  "{{ script.subtitle }}",
  "{{ collated-revision-with-date }}",
  "{{ collated-revision }}",
];

const GAP = 8;
/** The bars and the title stand there. */
const TOP_ROOM = 320;
const above = ["top center", "bottom center"] as const;
const below = ["bottom center", "top center"] as const;

/** Edits a box of the title page as the template that it is. */
export function PlaceholderPanel() {
  const { dispatch, text } = useApp();
  const { page, saveInfo } = useTitlePage();
  const {
    field,
    value = "",
    from,
    "cursor-offset": offset,
    "refresh-key": refreshKey,
  } = useQuery(":page/placeholder-input") ?? {};
  const panel = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const box = field && document.querySelector(`.title-box.is-${field.slice(1)}`);
    if (!box || !panel.current) return undefined;
    const { top } = box.getBoundingClientRect();
    // Above the contact details there is room; what stands at the top has none but below.
    const [at, of] = top > panel.current.offsetHeight + TOP_ROOM ? above : below;
    const place = () => positionAtAnchor(at, of, box, panel.current, [0, -GAP], { keepInWindow: true });
    place();
    return followSight(window, place);
  }, [field]);
  if (!field) return null;
  const reportCaret = ({ currentTarget }: SyntheticEvent<HTMLTextAreaElement>) =>
    dispatch(event(":page/placeholder-input-move-cursor", { "cursor-offset": currentTarget.selectionStart }));
  return (
    <OverlayLayer>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a press beside the text area would close the panel */}
      <div
        ref={panel}
        className="placeholder-panel"
        onMouseDown={(press) => press.target instanceof HTMLTextAreaElement || press.preventDefault()}
        onKeyDown={(key) => {
          if (key.key !== "Escape") return;
          key.stopPropagation();
          (document.activeElement as HTMLElement).blur();
        }}
        onBlur={({ target, currentTarget, relatedTarget }) => {
          if (currentTarget.contains(relatedTarget)) return;
          const typed = currentTarget.querySelector("textarea")?.value;
          dispatch(
            isOnlyAway(target) && typed !== undefined
              ? event(":page/set-placeholder-input-value", { value: typed, from: typed })
              : event(":page/close-placeholder-input"),
          );
          if (typed !== undefined && typed !== from) saveInfo([":title-page", field, ":t"], typed, from);
        }}
      >
        <div className="flex gap1">
          {(["bold?", "italic?", "underline?"] as const).map((style) => (
            <StyleToggle key={style} style={style} path={[field, `:${style}`]} keepFocus={false} />
          ))}
        </div>
        <textarea
          key={`${field} ${refreshKey}`}
          // biome-ignore lint/a11y/noAutofocus: the panel is there to be typed in
          autoFocus
          rows={5}
          aria-label={text("title/box-text", "Text of the box")}
          // Safe: the boxes of a title page hold templates.
          className={templateClasses(getIn(page, [field]) as TemplateText | undefined)}
          defaultValue={value}
          onFocus={(focus) => {
            const at = offset || value.length;
            focus.currentTarget.setSelectionRange(at, at);
            reportCaret(focus);
          }}
          onSelect={reportCaret}
          onChange={(change) => {
            dispatch(event(":page/set-placeholder-input-value", { value: change.target.value }));
            reportCaret(change);
          }}
        />
        <div className="placeholder-buttons">
          {offered.map((placeholder) => {
            const { description = "", color = "blue" } = headerFooterPlaceholders.get(placeholder) ?? {};
            return (
              <button
                key={placeholder}
                type="button"
                className={`bg-${color}-10`}
                onClick={() => dispatch(event(":page/insert-placeholder", { placeholder }))}
              >
                {text(`placeholders/${placeholder.slice(3, -3)}`, description)}
              </button>
            );
          })}
        </div>
      </div>
    </OverlayLayer>
  );
}
