import { getIn, type Keyword } from "@model/data";
import type { State } from "../state/state";

/** The tab that a sidebar shows, nothing while it is closed. */
export function sidebarTab(state: State, { right = false } = {}): Keyword | undefined {
  const sidebar = getIn(state, [":edit", right ? ":sidebar-right" : ":sidebar"]);
  if (!getIn(sidebar, [":open?"])) return undefined;
  return (getIn(sidebar, [":tab"]) as Keyword | null | undefined) ?? (right ? ":stash" : ":nav");
}

/** A text with inline markup: a tag and what stands in it. */
export type Markup = readonly [tag: Keyword, ...children: readonly unknown[]];

const isMarkup = (value: unknown): value is Markup => Array.isArray(value);

/** Joins texts that stand side by side. A plain `:span` around one thing is that thing. */
export function collapseMarkup([tag, ...children]: Markup): unknown {
  const joined: unknown[] = [];
  for (const [index, child] of children.entries()) {
    const followsText = index > 0 && !isMarkup(children[index - 1]);
    if (isMarkup(child)) joined.push(collapseMarkup(child));
    else joined.push(`${followsText ? joined.pop() : ""}${child ?? ""}`);
  }
  return joined.length === 1 && tag === ":span" ? joined[0] : [tag, ...joined];
}
