import type { OrderPath } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import type { ComponentType } from "react";

export type OnPage = { readonly orderPath: OrderPath };
export type AtParagraph = OnPage & { readonly id: ParagraphId };

type Places = {
  /** Scrolls with the text and lies over it: the bubble over a selection, the element menu. */
  readonly overlay: OnPage;
  /** In the upper margin of the first page. */
  readonly intro: OnPage;
  /** Under the last paragraph. */
  readonly foot: OnPage;
  /** Beside each paragraph's first line, left of the text: the element icon, the beat marker. */
  readonly "left-margin": AtParagraph;
  /** Beside each paragraph, right of the text: change stars, badges of comments. */
  readonly "right-gutter": AtParagraph;
  /** The second column, while a translation is shown. */
  readonly translation: AtParagraph;
};

const views: { [Place in keyof Places]: ComponentType<Places[Place]>[] } = {
  overlay: [],
  intro: [],
  foot: [],
  "left-margin": [],
  "right-gutter": [],
  translation: [],
};

/** Adds a feature's view to a place of the page. Those of paragraphs are drawn some hundred times: keep them light. */
export function placeOnPage<Place extends keyof Places>(
  place: Place,
  view: ComponentType<Places[Place]>,
): void {
  views[place].push(view);
}

export function placedOnPage<Place extends keyof Places>(place: Place, props: Places[Place]) {
  // biome-ignore lint/suspicious/noArrayIndexKey: the list is complete before anything is drawn
  return views[place].map((View, index) => <View key={index} {...props} />);
}
