// The resources that a sheet, strip, day or resource needs, and the menus that add to them.

import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { IconButton } from "@client/ui/buttons/IconButton";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { useAnswers } from "@client/ui/use-answers";
import { lookup } from "@model/data";
import type { ParagraphId } from "@model/document/rich-text";
import { tagName } from "@model/production/tags";
import { allIdsOf } from "@model/schedule/resources";
import { resourceName } from "@model/schedule/row-values";
import type { Day, Resource, Sheet, Strip } from "@model/schedule/types";
import { separator } from "../board/row-menus";
import { CategoryDot, CategoryLabel } from "../resources/parts";
import { useDerived, useItem, useMayWrite } from "../views/use-item";
import type { Category, Named } from "../views/view-queries";
import { Fold } from "./parts";

type Ids = readonly ParagraphId[];
type OfEntity = { readonly entity: Sheet | Strip | Day | Resource };
type ListProps = OfEntity & { readonly ids: Ids };

/** The strips through which a sheet or day has a resource that isn't linked to it itself. */
function useSourceStrips({ entity }: OfEntity, resourceId: ParagraphId): Ids {
  const derived = useDerived(entity.id);
  const isDay = entity.kind === ":schedule/day";
  const use = useQuery(":schedule/resource-use", (isDay && derived["board-id"]) || "", resourceId);
  const all = use?.["strip-ids"] ?? [];
  const strips = useAnswers(":schedule/derived", all);
  if (isDay) return all.filter((_, k) => strips[k]?.["day-id"] === entity.id);
  return lookup(derived["strip-resources"], resourceId) ?? [];
}

function StripLabels({ ids }: { readonly ids: Ids }) {
  const app = useApp();
  const labels = useAnswers(":schedule/derived", ids).map((strip) =>
    app.text("schedule/strip-n", "Strip %1", [strip?.["strip-label"] ?? ""]),
  );
  const text = `(${labels.join(", ")})`;
  return (
    labels.length > 0 && (
      <small className="truncate" title={text}>
        {text}
      </small>
    )
  );
}

type ItemProps = OfEntity & { readonly id: ParagraphId; readonly mayBecomeMain?: boolean };

export function ResourceListItem({ entity, id, mayBecomeMain }: ItemProps) {
  const { dispatch, text } = useApp();
  const resource = useItem(id, ":schedule/resource");
  const tag = useQuery(":production/ordered-tags").find((each) => each.id === resource?.["tag-id"]);
  const sources = useSourceStrips({ entity }, id);
  const isUnavailable = useDerived(entity.id)["unavailable-resource-ids"]?.includes(id);
  const mayWrite = useMayWrite();
  const mayUnlink =
    entity.kind === ":schedule/day"
      ? resource && allIdsOf(resource).some((each) => entity["linked-resource-ids"]?.has(each))
      : sources.length === 0;
  const link = { "entity-id": entity.id, "resource-id": id };
  return (
    <div className="inspector-resource">
      <button type="button" onClick={() => dispatch(event(":schedule/select-row", { "row-id": id }))}>
        <CategoryDot tag={tag} />
        <span className="truncate flex-n mw-100">{resourceName(resource)}</span>
        {isUnavailable && (
          <span className="unavailable-badge">{text("schedule/unavailable", "Unavailable")}</span>
        )}
        <StripLabels ids={sources} />
      </button>
      {mayWrite && mayBecomeMain && (
        <IconButton
          icon=":phosphor/star"
          size={14}
          small
          tooltip={text("schedule/mark-main-set", "Mark as Main Set")}
          onClick={event(":schedule/set-main-set", link)}
        />
      )}
      {mayWrite && mayUnlink && (
        <IconButton
          icon=":format/unlink"
          size={14}
          small
          tooltip={text("schedule/unlink", "Unlink resource")}
          onClick={event(":schedule/unlink-resource", link)}
        />
      )}
    </div>
  );
}

const unlinked = (category: Category, { entity, ids }: ListProps): readonly Named[] =>
  category.resources.filter(({ id }) => id !== entity.id && !ids.includes(id));

const linkChoices = (category: Category, list: ListProps): readonly MenuItem[] =>
  unlinked(category, list).map(({ id, name }) => ({
    key: id,
    label: name,
    "on-click": event(":schedule/link-resource", { "entity-id": list.entity.id, "resource-id": id }),
  }));

function CategoryGroup({ category, ...list }: ListProps & { readonly category: Category }) {
  const { text } = useApp();
  const { entity } = list;
  const ids = list.ids.filter((id) => category.resources.some((each) => each.id === id));
  const choices = linkChoices(category, list);
  const mayWrite = useMayWrite();
  if (ids.length === 0) return null;
  const kindWord = {
    ":schedule/sheet": text("schedule/sheet", "Sheet"),
    ":schedule/strip": text("schedule/strip", "Strip"),
    ":schedule/day": text("schedule/day", "Day"),
    ":schedule/resource": text("schedule/entity", "Entity"),
  }[entity.kind];
  const create = event(":schedule/add-resource", { "link-entity-id": entity.id, "tag-id": category.id });
  const menu = mayWrite && (
    <MenuButton
      icon=":phosphor/plus"
      size={14}
      fuzzySearch
      autoFlip
      preventOverflow
      disabled={choices.length === 0}
      tooltip={
        choices.length === 0
          ? text("schedule/nothing-to-link", "No resources to link")
          : text("schedule/link-to", "Link a resource to this %1", [kindWord])
      }
      items={[
        { label: text("schedule/create-new", "Create new..."), "on-click": create },
        separator,
        ...choices,
      ]}
    />
  );
  const title = (
    <>
      <span className="truncate">{tagName(text, category)}</span>
      <span className="inspector-count">{ids.length}</span>
    </>
  );
  return (
    <Fold title={title} flag={[":tag-list-item-collapsed?", category.id]} startsOpen tools={menu}>
      {ids.map((id) => (
        <ResourceListItem key={id} entity={entity} id={id} />
      ))}
    </Fold>
  );
}

const submenu = (label: MenuItem["label"], items: readonly MenuItem[]): MenuItem => ({
  label,
  popover: { items, "menu-opts": { fuzzySearch: true } },
});

/** The inspector stands at the right edge, where a menu that begins at the left of its button would turn away from it. */
const wideMenu = {
  size: 14,
  anchorCorner: "bottom right",
  menuCorner: "top right",
  autoFlip: true,
  preventOverflow: true,
} as const;

/** By category, with the menu that adds one. A scene shows its sets in a section of their own. */
export function ResourceList(list: ListProps) {
  const { text } = useApp();
  const categories = useQuery(":schedule/categories");
  const isScene = list.entity.kind === ":schedule/strip" || list.entity.kind === ":schedule/sheet";
  const offered = categories.filter((each) => unlinked(each, list).length > 0);
  return (
    <>
      {categories
        .filter(({ kind }) => !isScene || kind !== ":tag/set")
        .map((category) => (
          <CategoryGroup key={category.id} category={category} {...list} />
        ))}
      {useMayWrite() && (
        <MenuButton
          {...wideMenu}
          icon=":phosphor/plus"
          caption={text("schedule/add-resource", "Add resource...")}
          items={[
            {
              label: text("schedule/create-new", "Create new..."),
              "on-click": event(":schedule/add-resource", { "link-entity-id": list.entity.id }),
            },
            offered.length > 0 && separator,
            ...offered.map((each) => ({
              key: each.id,
              ...submenu(<CategoryLabel tag={each} />, linkChoices(each, list)),
            })),
          ]}
        />
      )}
    </>
  );
}

export function ChangeSetMenu(list: ListProps) {
  const { text } = useApp();
  const entity = { "entity-id": list.entity.id };
  const sets = useQuery(":schedule/categories").filter(({ kind }) => kind === ":tag/set");
  const choices = sets
    .flatMap((category) => unlinked(category, list))
    .map(({ id, name }) => ({
      key: id,
      label: name,
      "on-click": event(":schedule/swap-set-resource", { ...entity, "resource-id": id }),
    }));
  return (
    <MenuButton
      {...wideMenu}
      icon=":phosphor/arrows-clockwise"
      caption={text("schedule/change-set-button", "Change Set")}
      className="inspector-button"
      items={[
        {
          label: text("schedule/create-new", "Create new..."),
          "on-click": event(":schedule/prompt-change-set", entity),
        },
        choices.length > 0 && separator,
        choices.length > 0 && submenu(text("schedule/sets", "Sets"), choices),
      ]}
    />
  );
}
