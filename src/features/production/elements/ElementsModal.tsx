import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { mainModalContent } from "@client/ui/overlays/MainModal";
import { Select } from "@client/ui/pickers/Select";
import { classes } from "@client/ui/styles/colors";
import { asTagging } from "@model/production/taggings";
import { tagName } from "@model/production/tags";
import type { ProductionTag } from "@model/production/types";
import { useTaggingPictures } from "../breakdown/TaggingInspector";
import { useFollowedDocument } from "../modes/state";
import { EmptyView } from "../parts/EmptyView";
import { LargeModal } from "../parts/LargeModal";
import { Steps, useSceneEntries } from "../parts/SceneNavigator";
import { TagLabel, TagSelect, useMayEditTags } from "../tags/TagLabel";
import { ElementsBar } from "./ElementsBar";
import { ElementTable, useTaggingDrop } from "./ElementTable";
import { type ElementsView, taggingsIn } from "./state";
import { imagesFlag, TaggingDetail } from "./TaggingDetail";
import "./elements.css";

type OfView = { readonly view: ElementsView };

function SceneFilter({ view }: OfView) {
  const { dispatch, text } = useApp();
  const isFiltered = Boolean(useQuery(":breakdown-taggings/state")?.["filter-query"]?.trim() || view.sceneId);
  return (
    <>
      <Select
        width={360}
        triggerClass="production-select is-narrow"
        aria-label={text("scene", "Scene")}
        entries={[
          { key: "all", value: null, label: text("all-scenes", "All Scenes") },
          ...useSceneEntries(true),
        ]}
        activeValue={view.sceneId}
        activeLabel={text("breakdown/all-scenes", "All scenes")}
        onSelect={({ value }) =>
          dispatch(
            event(":breakdown-taggings/set-scene-filter", { "scene-id": value ? String(value) : null }),
          )
        }
      />
      <Steps
        previous={[
          text("production/previous-scene", "Previous scene"),
          event(":breakdown-taggings/prev-scene"),
        ]}
        next={[text("production/next-scene", "Next scene"), event(":breakdown-taggings/next-scene")]}
      />
      {isFiltered && (
        <SecondaryButton small onClick={event(":breakdown-taggings/clear-filters")}>
          {text("clear-filters", "Clear Filters")}
        </SecondaryButton>
      )}
    </>
  );
}

function CategoryRow({ tag, view }: OfView & { readonly tag: ProductionTag }) {
  const { dispatch } = useApp();
  const breakdown = useQuery(":breakdown-mode/analysis");
  const count = taggingsIn(breakdown, breakdown["taggings-by-tag"].get(tag.id) ?? [], view.sceneId).length;
  const own = { "tag-id": tag.id };
  const { isOver, handlers } = useTaggingDrop(tag !== view.tag, () =>
    dispatch(event(":breakdown-taggings/drop-on-tag", own)),
  );
  return (
    <button
      type="button"
      className={classes("side-row", isOver && "is-drop-target", view.sceneId && count === 0 && "is-empty")}
      aria-current={tag === view.tag}
      onClick={() => dispatch(event(":breakdown-taggings/set-selected-tag-id", own))}
      {...handlers}
    >
      <TagLabel tag={tag} />
      <small>{count}</small>
    </button>
  );
}

function Categories({ view }: OfView) {
  const { dispatch, text } = useApp();
  const title = text("production/categories", "Categories");
  const add = useMayEditTags() && (
    <IconButton
      icon=":ui/plus"
      size={14}
      small
      alignLeft
      caption={text("production/add-category", "Add category")}
      onClick={event(":breakdown-taggings/add-category")}
    />
  );
  if (useQuery(":window/narrow?")) {
    return (
      <div className="modal-bar">
        <TagSelect
          tags={view.tags}
          value={view.tag?.id}
          placeholder={title}
          aria-label={title}
          onChoose={(id) => dispatch(event(":breakdown-taggings/set-selected-tag-id", { "tag-id": id }))}
        />
        {add}
      </div>
    );
  }
  return (
    <nav className="modal-side" aria-label={title}>
      <h3>{title}</h3>
      {view.tags.map((tag) => (
        <CategoryRow key={tag.id} tag={tag} view={view} />
      ))}
      {add}
    </nav>
  );
}

function NoElements({ view: { tag, sceneId } }: OfView) {
  const { text } = useApp();
  const ofTag = sceneId
    ? text("breakdown/none-found", "No elements found for %1", [tagName(text, tag)])
    : text("breakdown/none-of-tag", "No %1 elements yet", [tagName(text, tag)]);
  return (
    <EmptyView
      icon=":phosphor/tag"
      title={tag ? ofTag : text("breakdown/none", "No breakdown elements yet")}
    />
  );
}

function ElementsModal() {
  useFollowedDocument();
  const { dispatch, text } = useApp();
  const view = useQuery(":breakdown-taggings/view");
  const active = asTagging(useQuery(":paragraph-raw", view.activeId ?? ""));
  const { isOver, handlers } = useTaggingPictures(active?.id, () =>
    dispatch(event(":ui/toggle-on", { flag: imagesFlag(active?.id) })),
  );
  const list =
    view.rows.length > 0 ? <ElementTable key={view.tag?.id} view={view} /> : <NoElements view={view} />;
  return (
    <LargeModal
      className="elements-modal"
      title={text("breakdown/elements-title", "Breakdown elements")}
      tools={<SceneFilter view={view} />}
      close={event(":main-modal/close")}
    >
      <div className="modal-body">
        <Categories view={view} />
        <div className={classes("modal-pane", isOver && "is-file-over")} {...handlers}>
          <ElementsBar view={view} active={active} />
          {active ? <TaggingDetail key={active.id} tagging={active} /> : list}
        </div>
      </div>
    </LargeModal>
  );
}

mainModalContent(":breakdown-elements", ElementsModal);
