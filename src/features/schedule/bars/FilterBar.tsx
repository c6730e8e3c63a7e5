import { event } from "@client/core/loop/events";
import { type App, useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { MenuButton, SegmentButton } from "@client/ui/overlays/MenuButton";
import type { MenuItem } from "@client/ui/overlays/menu-item";
import { type Keyword, lookup, setOf } from "@model/data";
import { tagName } from "@model/production/tags";
import { setCategoryTag } from "@model/schedule/lookups";
import type { ViewFilter } from "@model/schedule/types";
import { columnSpecsOf, type ViewKind } from "@model/schedule/views/views";
import { availabilityChoices, columnHeader } from "../views/table-texts";
import { useMayWrite } from "../views/use-item";
import type { Category } from "../views/view-queries";

type Text = App["text"];
type OfKind = { readonly kind: ViewKind };

const MANY = 10;

function resourceChoices(text: Text, category: Category): MenuItem {
  const { id, resources } = category;
  const adding = (ids: readonly string[]) =>
    event(":schedule.views/add-filter", {
      "filter-kind": ":resource",
      "tag-id": id,
      "resource-ids": setOf(ids),
    });
  const items: readonly MenuItem[] =
    resources.length === 0
      ? [{ label: text("schedule/no-resources", "No resources"), "disabled?": true }]
      : [
          ...resources.map((each) => ({ key: each.id, label: each.name, "on-click": adding([each.id]) })),
          { label: text("any", "Any"), "on-click": adding(resources.map((each) => each.id)) },
        ];
  const popover = { items, "menu-opts": { fuzzySearch: resources.length > MANY } };
  return { key: id, label: tagName(text, category), popover };
}

export function FilterMenu({ kind }: OfKind) {
  const { text } = useApp();
  const categories = useQuery(":schedule/categories");
  const view = useQuery(":schedule/view", kind);
  const count = view.filter.order?.length ?? 0;
  const sets = setCategoryTag(categories);
  const columnChoice = (column: Keyword) => {
    const label = columnHeader(text, lookup(columnSpecsOf(kind), column)?.header ?? "");
    if (column === ":set") return sets && { ...resourceChoices(text, sets), label };
    return { label, "on-click": event(":schedule.views/add-filter", { "filter-kind": ":column", column }) };
  };
  const columns = new Set<Keyword>(
    kind === ":calendar" ? [] : [...view["col-order"], ":setup-time", ":screen-time"],
  );
  return (
    <MenuButton
      icon=":beats/filter"
      tooltip={text("schedule/filters", "Filters")}
      caption={count > 0 ? text("schedule/filter-count", "Filters (%1)", [count]) : undefined}
      color={count > 0 ? ":primary" : ":muted"}
      items={[
        ...Array.from(columns, columnChoice),
        {
          label: text("schedule/resources", "Resources"),
          popover: { items: categories.map((each) => resourceChoices(text, each)) },
        },
      ]}
    />
  );
}

/** A filter as it is read: "Cast", "contains", "Nora". */
type Sentence = {
  readonly subject: string | undefined;
  readonly verb: string;
  readonly verbs: readonly (readonly [op: Keyword, label: string])[];
  readonly value: string;
  readonly values: readonly MenuItem[];
};

const memberChoice = (id: string, label: string | undefined, isIn: boolean, member: object): MenuItem => ({
  label,
  "active?": isIn,
  ...(isIn && { icon: ":ui/check" }),
  "on-click": event(":schedule.views/update-filter", { id, ...member }),
});

function resourceSentence(
  text: Text,
  id: string,
  filter: ViewFilter,
  categories: readonly Category[],
): Sentence {
  const category = categories.find((each) => each.id === filter["tag-id"]);
  const isIn = (resourceId: string) => filter["resource-ids"]?.has(resourceId) ?? false;
  const chosen = categories.flatMap(({ resources }) => resources).filter((each) => isIn(each.id));
  return {
    subject: category && tagName(text, category),
    verb:
      filter.op !== ":contains"
        ? text("schedule.filter/contains-not", "does not contain")
        : chosen.length > 1
          ? text("schedule.filter/contains-any", "contains any of")
          : text("schedule.filter/contains", "contains"),
    verbs: [
      [":contains", text("schedule.filter/contains", "contains")],
      [":contains-not", text("schedule.filter/contains-not", "does not contain")],
    ],
    value:
      chosen.length === 1
        ? chosen[0]!.name
        : text("schedule.filter/resources", "%1 resources", [chosen.length]),
    values: [
      ...(category?.resources ?? []).map((each) => ({
        key: each.id,
        ...memberChoice(id, each.name, isIn(each.id), { "resource-id": each.id }),
      })),
      { label: text("any", "Any"), "on-click": event(":schedule.views/set-filter-all-resources", { id }) },
    ],
  };
}

function columnSentence(text: Text, id: string, { column, op, value }: ViewFilter, kind: ViewKind): Sentence {
  const verbs: Sentence["verbs"] =
    op === ":=" || op === ":not="
      ? [
          [":=", text("schedule.filter/is", "is")],
          [":not=", text("schedule.filter/is-not", "is not")],
        ]
      : [
          [":has", text("schedule.filter/has", "has")],
          [":has-not", text("schedule.filter/has-no", "has no")],
        ];
  const statuses = column === ":availability-status" ? availabilityChoices(text) : [];
  return {
    subject: column
      ? columnHeader(
          text,
          lookup(columnSpecsOf(kind === ":calendar" ? ":board" : kind), column)?.header ?? "",
        )
      : undefined,
    verb: verbs.find(([each]) => each === op)?.[1] ?? text("schedule.filter/has", "has"),
    verbs,
    value: statuses.find(({ status }) => status === value)?.label ?? text("schedule.filter/value", "value"),
    values: statuses.map(({ status, label }) => memberChoice(id, label, status === value, { value: status })),
  };
}

function tagSentence(text: Text, id: string, filter: ViewFilter, categories: readonly Category[]): Sentence {
  const chosen = categories.filter((each) => filter["tag-ids"]?.has(each.id));
  return {
    subject: text("schedule/category", "Category"),
    verb:
      filter.op === ":is-not" ? text("schedule.filter/is-not", "is not") : text("schedule.filter/is", "is"),
    verbs: [
      [":is", text("schedule.filter/is", "is")],
      [":is-not", text("schedule.filter/is-not", "is not")],
    ],
    value:
      chosen.length === 1
        ? tagName(text, chosen[0])
        : text("schedule.filter/any-of", "any of %1", [chosen.length]),
    values: categories.map((each) =>
      memberChoice(id, tagName(text, each), chosen.includes(each), { "tag-id": each.id }),
    ),
  };
}

function sentenceOf(
  text: Text,
  id: string,
  filter: ViewFilter | undefined,
  kind: ViewKind,
  categories: readonly Category[],
) {
  if (filter?.["filter-kind"] === ":resource") return resourceSentence(text, id, filter, categories);
  if (filter?.["filter-kind"] === ":column") return columnSentence(text, id, filter, kind);
  return filter?.["filter-kind"] === ":tag" ? tagSentence(text, id, filter, categories) : undefined;
}

function FilterChip({
  id,
  filter,
  kind,
}: OfKind & { readonly id: string; readonly filter: ViewFilter | undefined }) {
  const { text } = useApp();
  const sentence = sentenceOf(text, id, filter, kind, useQuery(":schedule/categories"));
  const remove = {
    label: text("schedule/remove-filter", "Remove filter..."),
    "on-click": event(":schedule.views/remove-filter", { id }),
  };
  const look = { borderColor: ":ui-off", hoverColor: ":light-ui-off" };
  const menu = { button: <span />, anchorCorner: "bottom left", menuCorner: "top left" } as const;
  const verbs = sentence?.verbs.map(([op, label]) => ({
    label,
    "on-click": event(":schedule.views/update-filter", { id, op }),
  }));
  return (
    <div className="schedule-filter">
      {sentence?.subject && <span className="ph2 medium">{sentence.subject}</span>}
      {sentence && (
        <SegmentButton
          {...look}
          index={1}
          className="muted"
          label={sentence.verb}
          popover={{ ...menu, items: verbs }}
        />
      )}
      <SegmentButton
        {...look}
        index={sentence ? 2 : 0}
        label={sentence?.value ?? text("schedule/unknown-filter", "Unknown filter")}
        popover={{ ...menu, keepOpenOnClick: true, items: [...(sentence?.values ?? []), remove] }}
      />
    </div>
  );
}

function SaveButtons({ isSaved }: { readonly isSaved: boolean }) {
  const { text } = useApp();
  const saveAs = {
    label: text("schedule/save-as-new", "Save as new..."),
    "on-click": event(":schedule.views/save-as"),
  };
  if (!isSaved)
    return (
      <SecondaryButton small onClick={saveAs["on-click"]}>
        {saveAs.label}
      </SecondaryButton>
    );
  return (
    <>
      <SecondaryButton small onClick={event(":schedule.views/save-changes")}>
        {text("save", "Save")}
      </SecondaryButton>
      <MenuButton
        icon=":caret/down"
        size={12}
        aria-label={text("schedule/more-saving", "More ways to save")}
        items={[saveAs]}
      />
    </>
  );
}

export function FilterBar({ kind }: OfKind) {
  const { text } = useApp();
  const { filter, id: savedId } = useQuery(":schedule/view", kind);
  const isChanged = Boolean(useQuery(":schedule/active-view").edits);
  const isNaming = Boolean(useQuery(":schedule/naming"));
  const mayWrite = useMayWrite();
  const ids = filter.order ?? [];
  if (ids.length === 0 && !isChanged && !isNaming) return null;
  const matchesAll = filter.connector === ":and";
  return (
    <div className="schedule-subbar">
      {ids.map((id) => (
        <FilterChip key={id} id={id} kind={kind} filter={lookup(filter.filters, id)} />
      ))}
      {ids.length > 1 && (
        <SecondaryButton
          small
          transparent
          onClick={event(":schedule.views/set-filter-connector", { connector: matchesAll ? ":or" : ":and" })}
        >
          {matchesAll
            ? text("schedule/match-all", "Match all filters")
            : text("schedule/match-any", "Match any filter")}
        </SecondaryButton>
      )}
      <div className="flex-c gap1 ml-auto">
        {isNaming && (
          <>
            <SecondaryButton small onClick={event(":schedule.views/cancel-edit-name")}>
              {text("cancel", "Cancel")}
            </SecondaryButton>
            <PrimaryButton small onClick={event(":schedule.views/save-name")}>
              {text("save", "Save")}
            </PrimaryButton>
          </>
        )}
        {!isNaming && isChanged && (
          <>
            <SecondaryButton small transparent onClick={event(":schedule.views/discard-changes")}>
              {text("clear", "Clear")}
            </SecondaryButton>
            {mayWrite && <SaveButtons isSaved={savedId !== undefined} />}
          </>
        )}
      </div>
    </div>
  );
}
