import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { IconButton } from "@client/ui/buttons/IconButton";
import { Icon } from "@client/ui/icons/Icon";
import { useTyped } from "@client/ui/inputs/use-typed";
import { useFocusOnce } from "@client/ui/instance";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { Popover } from "@client/ui/overlays/Popover";
import { closesWithScreen } from "@client/ui/overlays/with-screen";
import { tagName } from "@model/production/tags";
import { type ProductionTag, type Tagging, taggingsOrder } from "@model/production/types";
import { type KeyboardEvent, useRef } from "react";
import { MergeTaggings } from "../breakdown/TaggingDialogs";
import { TaggingActions } from "../breakdown/TaggingInspector";
import { RecordField } from "../parts/RecordField";
import { TagColorPicker, tagMenuItems, useMayEditTags } from "../tags/TagLabel";
import type { ElementsView } from "./state";

type OfTag = { readonly tag: ProductionTag };

function TagNameForm({ tag }: OfTag) {
  const { dispatch, text } = useApp();
  const stored = tagName(text, tag);
  const { typed, setTyped, handOver } = useTyped(stored);
  const end = () => dispatch(event(":breakdown-taggings/edit-tag-title", { "tag-id": null }));
  const save = (left: { readonly target: EventTarget }) => {
    const label = handOver(left);
    if (label !== undefined)
      dispatch(event(":production/update-tag", { "tag-id": tag.id, "info-changes": { label } }));
  };
  const keyDown = (pressed: KeyboardEvent) => {
    if (pressed.key !== "Enter" && pressed.key !== "Escape") return;
    pressed.preventDefault();
    pressed.stopPropagation();
    if (pressed.key === "Enter") save(pressed);
    end();
  };
  const name = text("production.tags/name", "Tag name");
  return (
    <>
      <input
        ref={useFocusOnce({ select: true })}
        id="breadcrumb-tag-name"
        className="field"
        maxLength={200}
        placeholder={name}
        aria-label={name}
        value={typed ?? stored}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={save}
        onKeyDown={keyDown}
      />
      <SecondaryButton small onClick={end}>
        {text("save", "Save")}
      </SecondaryButton>
    </>
  );
}

function CategoryHeader({ tag }: OfTag) {
  const { text } = useApp();
  const isEdited = useQuery(":breakdown-taggings/state")?.["edited-tag-id"] === tag.id;
  const mayEdit = useMayEditTags();
  return (
    <>
      <TagColorPicker tag={tag} />
      {isEdited ? <TagNameForm key={tag.id} tag={tag} /> : <h3 className="truncate">{tagName(text, tag)}</h3>}
      {mayEdit && !isEdited && (
        <IconButton
          icon=":ui/edit"
          size={14}
          small
          className="on-hover"
          tooltip={{ label: text("breakdown/edit-category", "Edit category"), placement: ":bottom" }}
          onClick={event(":breakdown-taggings/edit-tag-title", { "tag-id": tag.id })}
        />
      )}
    </>
  );
}

function Breadcrumb({ tag, tagging }: OfTag & { readonly tagging: Tagging }) {
  const { dispatch, text } = useApp();
  return (
    <>
      <button
        type="button"
        className="crumb"
        onClick={() => dispatch(event(":breakdown-taggings/set-active-tagging", { "tagging-id": null }))}
      >
        {tagName(text, tag)}
      </button>
      <Icon icon=":caret/right" size={12} color=":muted" />
      <RecordField
        id={tagging.id}
        orderPath={taggingsOrder}
        field=":content"
        className="is-title"
        placeholder={text("breakdown/name-placeholder", "Tagging name…")}
      />
      {useQuery(":write-access?") && (
        <IconButton
          icon=":ui/edit"
          size={14}
          small
          className="on-hover"
          tooltip={{ label: text("rename", "Rename"), placement: ":bottom" }}
          onClick={event(":breakdown-mode/start-rename-tagging", { "tagging-id": tagging.id })}
        />
      )}
    </>
  );
}

function ElementFilter() {
  const { dispatch, text } = useApp();
  const typed = useQuery(":breakdown-taggings/state")?.["filter-query"] ?? "";
  const filter = (query: string) => event(":breakdown-taggings/set-filter", { query });
  const label = text("breakdown/filter", "Filter elements...");
  return (
    <div className="production-row element-filter">
      <Icon icon=":phosphor/magnifying-glass" size={14} color={typed.trim() ? ":text" : ":strong-muted"} />
      <input
        id="element-filter"
        className="production-bare"
        autoComplete="off"
        placeholder={label}
        aria-label={label}
        value={typed}
        onChange={({ target }) => dispatch(filter(target.value))}
      />
      {typed.trim() && (
        <IconButton
          icon=":ui/close"
          size={12}
          small
          aria-label={text("clear", "Clear")}
          onClick={filter("")}
        />
      )}
    </div>
  );
}

const mergeFlag = closesWithScreen(":breakdown-taggings/merge-popover");
const categoryFlag = closesWithScreen(":breakdown-taggings/category-popover");

/** Over the table or the detail: where one is, and what can be done with the chosen elements. */
export function ElementsBar({
  view,
  active,
}: {
  readonly view: ElementsView;
  readonly active: Tagging | undefined;
}) {
  const { dispatch, text } = useApp();
  const mergeButton = useRef<HTMLButtonElement>(null);
  const { tag, tags } = view;
  const ids = active ? [active.id] : view.selected;
  const categories = tagMenuItems(tags, tag?.id, (id) =>
    event(":breakdown-mode/set-tag-id", { "tagging-ids": ids, "tag-id": id }),
  );
  const mayWrite = useQuery(":write-access?");
  const isOff = ids.length === 0;
  const openMerge = event(":ui/toggle-on", { flag: mergeFlag });
  return (
    <div className="modal-bar">
      <div className="production-row bar-place">
        {!tag && <h3>{text("breakdown/elements", "Elements")}</h3>}
        {tag && (active ? <Breadcrumb tag={tag} tagging={active} /> : <CategoryHeader tag={tag} />)}
      </div>
      {!active && <ElementFilter />}
      {mayWrite && (
        <>
          <SecondaryButton
            ref={mergeButton}
            small
            icon=":phosphor/unite"
            disabled={isOff}
            onClick={openMerge}
          >
            {text("merge", "Merge")}
          </SecondaryButton>
          <Popover
            open={mergeFlag}
            anchor={mergeButton}
            anchorCorner="bottom right"
            popoverCorner="top right"
            shadow
            preventOverflow
          >
            <MergeTaggings
              isInPopover
              request={{ "from-ids": ids }}
              onClose={() => dispatch(event(":ui/toggle-off", { flag: mergeFlag }))}
            />
          </Popover>
          <MenuButton
            popoverFlag={categoryFlag}
            items={categories}
            button={
              <SecondaryButton
                small
                icon=":phosphor/tag"
                disabled={isOff || categories.length === 0}
                onClick={event(":ui/toggle", { flag: categoryFlag })}
              >
                {text("breakdown/change-category", "Change category")}
              </SecondaryButton>
            }
          />
        </>
      )}
      {active && (
        <TaggingActions
          tagging={active}
          tags={tags}
          merge={openMerge}
          remove={event(":breakdown-taggings/remove-tagging", { "tagging-id": active.id })}
        />
      )}
    </div>
  );
}
