import { effect } from "@client/core/loop/effects";
import { event } from "@client/core/loop/events";
import type { ParagraphId } from "@model/document/rich-text";

type ScrollRequest =
  | { readonly "element-id": string; readonly "container-id": string }
  /** A page break above the paragraph of `reveal-id` may still keep it out of view; then the page goes on to it. */
  | {
      readonly "scroll-top": number;
      readonly "reveal-id"?: ParagraphId;
      /** Where in the view it has to stand. */
      readonly block?: ScrollLogicalPosition;
    }
  | {
      readonly "paragraph-id": ParagraphId;
      readonly block?: ScrollLogicalPosition;
      readonly behavior?: ScrollBehavior;
      /** Only as far as it takes to see the paragraph. */
      readonly "conservative?"?: boolean;
    };

declare module "@client/core/loop/effects" {
  interface Effects {
    readonly "scroll-into-view"?: ScrollRequest;
    readonly "scroll-by"?: { readonly "page?": true; readonly "up?"?: boolean };
  }
}

export const PAGE_CONTAINER_ID = "page-container";

/** What PageUp and PageDown move: the text that has the keyboard, else the first that is there. */
const SCROLLERS = [
  `#${PAGE_CONTAINER_ID}`,
  "#note-contents",
  ".note-contents",
  ".merge-sheet .windowed-list",
];

/** A step leaves a few lines of the screen before in view. */
const SHARE_OF_SCREEN = 0.85;

/** Inside the container's scroll padding, which is what the bars leave free. A long text is in view by any part. */
function isInView(element: Element, container: Element): boolean {
  const style = container.ownerDocument.defaultView!.getComputedStyle(container);
  const view = container.getBoundingClientRect();
  const top = view.top + (Number.parseFloat(style.scrollPaddingTop) || 0);
  const bottom = view.bottom - (Number.parseFloat(style.scrollPaddingBottom) || 0);
  const box = element.getBoundingClientRect();
  if (box.height > (bottom - top) / 2) return box.bottom > top && box.top < bottom;
  return box.top >= top && box.bottom <= bottom;
}

function carryOut(request: ScrollRequest, document: Document): void {
  if ("element-id" in request) {
    const element = document.getElementById(request["element-id"]);
    if (document.getElementById(request["container-id"])?.contains(element))
      element?.scrollIntoView({ block: "nearest" });
    return;
  }
  const container = document.getElementById(PAGE_CONTAINER_ID);
  if (!container) return;
  // Of a long text those words whose comment is open.
  const textOf = (id: ParagraphId | undefined) => {
    const text = document.getElementById(`p${id}-text`);
    return text?.querySelector(".comment-active") ?? text;
  };
  if ("scroll-top" in request) {
    container.scrollTop = request["scroll-top"];
    const text = textOf(request["reveal-id"]);
    const { block } = request;
    if (text && (block || !isInView(text, container))) text.scrollIntoView({ block: block ?? "center" });
    return;
  }
  const { block, behavior, "conservative?": isConservative } = request;
  const text = textOf(request["paragraph-id"]);
  if (!text || (isConservative && isInView(text, container))) return;
  text.scrollIntoView({ block: block ?? (isConservative ? "nearest" : "center"), behavior });
}

// Before the next paint: by then the views have drawn what the same event brought to the page.
effect("scroll-into-view", (request, { dispatch, platform: { window } }) => {
  // A scroll event for the old position would take the page window back there.
  if ("scroll-top" in request)
    window.document.getElementById(PAGE_CONTAINER_ID)?.scrollTo({ top: request["scroll-top"] });
  window.requestAnimationFrame(() => {
    carryOut(request, window.document);
    const top = window.document.getElementById(PAGE_CONTAINER_ID)?.scrollTop;
    // A page too short to go there may not have moved at all, and then no scroll event tells where it is.
    if ("scroll-top" in request && top !== undefined && top !== request["scroll-top"])
      dispatch(event(":page/update-window", { "scroll-top": top }));
  });
});

effect("scroll-by", ({ "up?": isUp }, { platform }) => {
  const { document } = platform.window;
  const texts = SCROLLERS.flatMap((each) => [...document.querySelectorAll(each)]);
  const around = (element: Element | null) => texts.find((each) => each.contains(element));
  // While several paragraphs are selected, the keyboard is beside the text.
  const selected = document.querySelector(".page-text-selected");
  const text = around(document.activeElement) ?? around(selected) ?? texts[0];
  text?.scrollBy({ top: (isUp ? -1 : 1) * SHARE_OF_SCREEN * text.clientHeight });
});
