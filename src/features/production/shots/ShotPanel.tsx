import { event } from "@client/core/loop/events";
import { query, question } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { type AtParagraph, placeOnPage } from "@client/page/places";
import { placeSidebarMode } from "@client/shell/sidebar/panels";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { EmptyState } from "@client/ui/displays/EmptyState";
import { OrderableList } from "@client/ui/lists/OrderableList";
import { classes } from "@client/ui/styles/colors";
import type { Document } from "@model/document/paragraph";
import type { ParagraphId } from "@model/document/rich-text";
import { asShot, sceneShots, scriptShots } from "@model/production/shots";
import { useFollowedDocument } from "../modes/state";
import { MoveHandle } from "../parts/MoveHandle";
import { SceneNavigator } from "../parts/SceneNavigator";
import { ShotForm, ShotText } from "./ShotForm";

declare module "@client/core/views/queries" {
  interface Queries {
    /** How many shots cover each paragraph. */
    ":shot-list-mode/coverage": () => ReadonlyMap<ParagraphId, number>;
  }
}

query(":shot-list-mode/coverage", () => ({
  inputs: [question(":breakdown-mode/analysed")],
  derive(document: Document | undefined) {
    const counts = new Map<ParagraphId, number>();
    for (const id of scriptShots({ document }).flatMap((shot) => shot["paragraph-ids"] ?? []))
      counts.set(id, (counts.get(id) ?? 0) + 1);
    return counts;
  },
}));

const reorder = (id: ParagraphId, after: ParagraphId | null) =>
  event(":shot-list-mode/reorder-shot", { "shot-id": id, "after-id": after });

function PanelShot({ id, order }: { readonly id: ParagraphId; readonly order: readonly ParagraphId[] }) {
  const { dispatch, text } = useApp();
  const shot = asShot(useQuery(":paragraph-raw", id));
  const isExpanded = Boolean(useQuery(":shot-list-mode/state")?.expanded?.includes(id));
  if (!shot) return null;
  const toggle = event(":shot-list-mode/toggle-shot-expanded", { "shot-id": id, "focus?": true });
  const untitled = text("shot-list/untitled", "Untitled shot");
  return (
    <div className={classes("panel-shot", isExpanded && "is-expanded")}>
      <header id={`shot-list-drag-header-${id}`} className="production-row">
        <MoveHandle id={id} order={order} move={(after) => reorder(id, after)} />
        <span className="shot-number">{order.indexOf(id) + 1}</span>
        {isExpanded ? (
          <ShotText shot={shot} field=":title" className="is-title" placeholder={untitled} />
        ) : (
          <button type="button" className="truncate flex-g1" onClick={() => dispatch(toggle)}>
            {shot.title?.t.trim() || <i className="muted">{untitled}</i>}
          </button>
        )}
        <IconButton
          icon={isExpanded ? ":chevron/up" : ":chevron/down"}
          size={14}
          small
          aria-expanded={isExpanded}
          aria-label={text("details", "Details")}
          onClick={toggle}
        />
      </header>
      {isExpanded && <ShotForm shot={shot} />}
    </div>
  );
}

function ShotPanel() {
  useFollowedDocument();
  const { text } = useApp();
  const sceneId = useQuery(":production/scene-id");
  const document = useQuery(":breakdown-mode/analysed");
  const breakdown = useQuery(":breakdown-mode/analysis");
  const mayWrite = useQuery(":write-access?");
  const order = sceneId ? sceneShots({ document }, breakdown, sceneId).map(({ id }) => id) : [];
  return (
    <div className="production-panel">
      <div className="panel-tools">
        <IconButton
          icon=":phosphor/table"
          size={16}
          small
          tooltip={{ label: text("shot-list/view", "View shot list"), placement: ":bottom" }}
          onClick={event(":shot-list-mode/open-shot-modal")}
        />
      </div>
      <div className="panel-facts">
        <SceneNavigator />
      </div>
      <div className="panel-list">
        <OrderableList
          listId=":production/shot-list"
          isFixed={!mayWrite}
          items={order}
          listItem={({ "item-id": id }) => id && <PanelShot id={id} order={order} />}
          onDrop={(after, id) => reorder(id, after)}
        />
        {mayWrite ? (
          <SecondaryButton
            small
            fullWidth
            icon=":phosphor/camera-plus"
            extraClass="mt2"
            disabled={!sceneId}
            onClick={event(":shot-list-mode/create-shot!", { "scene-id": sceneId })}
          >
            {text("shot-list/add-shot", "Add shot")}
          </SecondaryButton>
        ) : (
          order.length === 0 && (
            <EmptyState
              icon=":phosphor/camera"
              title={text("shot-list/no-shots-here", "This scene has no shots yet.")}
            />
          )
        )}
      </div>
    </div>
  );
}

function OpenBadge({ id }: AtParagraph) {
  const { text } = useApp();
  const count = useQuery(":shot-list-mode/coverage").get(id);
  const isFocused = Boolean(useQuery(":focus-pos", id));
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps the selection
    <span
      className={classes("shot-badge", (Boolean(count) || isFocused) && "is-shown")}
      onMouseDown={(press) => press.stopPropagation()}
    >
      <IconButton
        icon={count ? ":phosphor/camera" : ":phosphor/camera-plus"}
        size={16}
        small
        keepFocus
        caption={count ? String(count) : undefined}
        disabled={!useQuery(":write-access?")}
        tooltip={text("shot-list/add-for-paragraph", "Add shot for this text")}
        onClick={event(":shot-list-mode/create-shot!", { "paragraph-id": id })}
      />
    </span>
  );
}

const ShotBadge = (at: AtParagraph) => (useQuery(":shot-list-mode/open?") ? <OpenBadge {...at} /> : null);

placeOnPage("right-gutter", ShotBadge);
placeSidebarMode(":shot-list-mode", {
  title: (text) => text("shot-list-mode", "Shot List"),
  view: ShotPanel,
  close: (how) => event(":shot-list-mode/toggle", how),
});
