import { log } from "@client/core/errors/log";
import type { Effects } from "@client/core/loop/effects";
import { eventList } from "@client/core/loop/event-list";
import { event, handle } from "@client/core/loop/events";
import { isDocumentFlavour, isMergeTopic } from "@client/core/state/accessors";
import { isHidden } from "@client/core/state/page-mask";
import { lettersLeadBack } from "@client/core/state/reading-position";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { pageLineHeight } from "@client/core/views/view-format";
import { equal, getIn, indexOfId, isUuid } from "@model/data";
import { docKindOf } from "@model/document/containers";
import { mainOrder, type OrderPath, orderIds } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { focusedId, selectionOps } from "../focus/focus-ops";
import { displayedIds, linesAbove } from "./page-window-lines";
import { toText } from "./to-text";

const SOURCE = "editor.events.focus";

const isScript = (state: State, path: OrderPath): boolean =>
  equal(path, mainOrder) || docKindOf(state, path) === ":document/script";

const isRendered = (state: State, id: ParagraphId): boolean =>
  state.edit?.["page/window"]?.["rendered-ids"]?.includes(id) ?? false;

const scrollInNote = (id: ParagraphId): Effects => ({
  "apply-ops": [setAt([":edit", ":note-place"], id)],
  "scroll-into-view": { "element-id": `p${id}`, "container-id": "note-contents" },
});

/** The window moves before the page does, so that the text is there when the page arrives. */
const jumpTo = (scrollTop: number, id?: ParagraphId, block?: ScrollLogicalPosition): Effects => ({
  "scroll-into-view": { "scroll-top": scrollTop, "reveal-id": id, block },
  "dispatch-after": [event(":page/update-window", { "scroll-top": scrollTop, "force?": true })],
});

/** Nothing for who writes in a card or a note. */
function lastPlaceOf(state: State, accountId: string): ParagraphId | undefined {
  const cursor = getIn(state, [":edit", ":collab-state", ":remote-selections", ":accounts", accountId]);
  // Safe: cursors name paragraphs by their ids.
  const id = (getIn(cursor, [":paragraph-id"]) ?? getIn(cursor, [":paragraph-ids", 0])) as
    | ParagraphId
    | undefined;
  return id && indexOfId(orderIds(state), id) >= 0 ? id : undefined;
}

handle(":focus/scroll-to", ({ state }, payload) => {
  const { "account-id": accountId, "direct-scroll-top": direct, block, behavior } = payload;
  const id = payload["paragraph-id"] ?? (accountId ? lastPlaceOf(state, accountId) : undefined);
  if (payload["note?"]) return id ? scrollInNote(id) : undefined;
  const path = payload["order-path"] ?? mainOrder;
  const isPathMissing = !payload["order-path"] && !payload["main?"];
  if (isPathMissing) log.warn(SOURCE, ":editor.events.focus/scroll-to--order-path-missing", payload);
  if (!isScript(state, isPathMissing ? (state.edit?.selection?.["order-path"] ?? path) : path)) {
    log.warn(SOURCE, ":editor.events.focus/ignoring-scroll-not-main-doc", { "order-path": path });
    return;
  }
  if (typeof direct === "number") return jumpTo(direct);
  if (!id) return;
  const isAsked = !payload["behind?"] && indexOfId(orderIds(state), id) >= 0;
  // A copy of one beat can't show more than that.
  if (isAsked && isHidden(state, id) && !state.edit?.draft?.info?.["excerpt-config"]?.["focus-beat-id"])
    return { "dispatch-after": [event(":page/unmask"), event(":focus/scroll-to", payload)] };
  const front = isAsked ? toText(state, { "keep-scroll?": true }) : undefined;
  const blurred = state.edit?.selection?.blurred;
  // Until the pages are known, it also tells where they open.
  const isNoted = lettersLeadBack(state) || !state.edit?.["page/window"]?.["rendered?"];

  const position = () => {
    const ids = displayedIds(state, path);
    const index = indexOfId(ids, id);
    const lines = linesAbove(state, ids, index < 0 ? ids.length : index);
    const head = block !== "start" ? 0 : isDocumentFlavour(state) ? 50 : 200;
    return Math.max(0, (payload["offset-y"] ?? 0) + lines * pageLineHeight(state) + head);
  };
  const isConservative = payload["conservative?"] ?? true;
  // A merge shows its own sheet in place of the page.
  const isInSheet = isAsked && isMergeTopic(state);
  const scroll: Effects = isInSheet
    ? {}
    : !front && !payload["force-scroll-top?"] && isRendered(state, id)
      ? { "scroll-into-view": { "paragraph-id": id, block, behavior, "conservative?": isConservative } }
      : jumpTo(position(), id, isConservative ? undefined : block);
  return {
    ...scroll,
    "dispatch-first": eventList(front),
    // Whoever types elsewhere now, such as in a search, goes on here.
    "apply-ops":
      isAsked && isNoted && (front || !focusedId(state)) && blurred?.["paragraph-id"] !== id
        ? selectionOps(state, { blurred: { "paragraph-id": id, "scrolled?": true } })
        : [],
    dispatch: [
      ...(isInSheet ? [event(":merge/scroll-to", { "paragraph-id": id })] : []),
      ...(state.edit?.["doc-menu"]?.["open?"]
        ? [event(":doc-menu/toggle", { "close?": true, "keep-scroll?": true })]
        : []),
      ...(payload["highlight?"]
        ? [
            event(":paragraphs/flash-class", {
              class: ["bg-ui-off"],
              "paragraph-ids": [id],
              "delay-ms": 1500,
            }),
          ]
        : []),
      ...(payload["focus?"]
        ? [event(":focus/set", { "paragraph-id": id, "order-path": path, offset: ":end" })]
        : []),
    ],
  };
});

handle(":focus/scroll-to-paragraph", ({ state }, payload) => {
  const { "paragraph-id": id, "order-path": path, "y-offset": offset, ...how } = payload;
  if ((!path || equal(path, mainOrder)) && isRendered(state, id)) {
    const target = { ...how, "paragraph-id": id, "order-path": mainOrder, "offset-y": offset };
    return { "dispatch-after": [event(":focus/scroll-to", target)] };
  }
  return isUuid(path?.[2]) ? scrollInNote(id) : undefined;
});

handle(":focus/scroll-by", (_, payload) => ({ "scroll-by": { "page?": true, "up?": payload?.["up?"] } }));

// Unless the page was never there: then it opens at its own place.
handle(":focus/scroll-to-remembered", ({ state }) => {
  const scrollTop = state.edit?.["page/window"]?.["scroll-top"];
  return scrollTop === undefined ? undefined : jumpTo(scrollTop);
});
