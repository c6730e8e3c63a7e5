import { equal } from "@model/data";
import { Decoration } from "prosemirror-view";
import type { ReactNode } from "react";
import { type Inset, insetHtml } from "../marks/insets";
import type { Portals } from "../portals";
import { type DecorationCommand, type DecorationKind, replacing } from "./decoration-plugin";

type Shown = { readonly inset: Inset; readonly element: HTMLElement };

/**
 * The insets of one kind in an editor. Each keeps its element while it moves through the text: a new one would be
 * empty until React has filled it, and the editor would scroll to a caret that isn't there.
 */
export class InsetWidgets {
  private shown = new Map<string, Shown>();

  constructor(
    private readonly kind: DecorationKind,
    private readonly portals: Portals,
    private readonly render: (inset: Inset) => ReactNode,
  ) {}

  replacing(insets: readonly Inset[]): DecorationCommand {
    const before = this.shown;
    this.shown = new Map();
    const widgets = insets.map((inset) => {
      const { key, at } = inset;
      const { tag, className } = insetHtml(inset);
      const known = before.get(key);
      const element = known?.element ?? Object.assign(document.createElement(tag), { className });
      if (!equal(known?.inset, inset)) this.portals.fill(element, () => this.render(inset));
      this.shown.set(key, { inset, element });
      const side = inset.kind === "del-marker" ? 1 : -1;
      return Decoration.widget(at, () => element, {
        kind: this.kind,
        key,
        side,
        marks: [],
        stopEvent: () => true,
      });
    });
    for (const [key, { element }] of before) if (!this.shown.has(key)) this.portals.remove(element);
    return replacing(this.kind, widgets);
  }
}
