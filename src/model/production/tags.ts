import { lookup, values } from "@model/data";
import type { Text } from "@model/texts/texts";
import type { ProductionTag, ProjectProduction, TagKind } from "./types";

const byCreation = (a: ProductionTag, b: ProductionTag): number =>
  Number(a["created-at"] ?? 0) - Number(b["created-at"] ?? 0) || (a.id < b.id ? -1 : 1);

/** A project's tags as they are shown: those of its order, then the others by their age. */
export function sortProductionTags(
  production: ProjectProduction | null | undefined,
): readonly ProductionTag[] {
  const order = new Set(production?.["tag-order"] ?? []);
  const ordered = [...order].flatMap((id) => lookup(production?.tags, id) ?? []);
  const others = [...values(production?.tags)].filter(({ id }) => !order.has(id));
  return [...ordered, ...others.sort(byCreation)];
}

type Kinded = Pick<ProductionTag, "kind" | "label">;

/** Older projects have stunts and effects without a kind, under the labels that these began with. */
export const kindOfTag = ({ kind, label }: Kinded): TagKind | undefined =>
  kind ?? (label === "Stunt" ? ":tag/stunt" : label === "FX" ? ":tag/fx" : undefined);

export const tagOfKind = <Tag extends Kinded>(tags: readonly Tag[], kind: TagKind): Tag | undefined =>
  tags.find((tag) => kindOfTag(tag) === kind);

export const isEnabledTag = (tag: ProductionTag): boolean => !tag["disabled?"];

/** Offered when text is tagged. */
export const isVisibleTag = (tag: ProductionTag): boolean => !tag["disabled?"] && !tag["hidden?"];

/** What a project starts with. The labels are stored in English whatever the writer's language. */
export const defaultTags: readonly Omit<ProductionTag, "id">[] = [
  { label: "Set", kind: ":tag/set", color: ":teal", shortcut: { key: "s" } },
  { label: "Cast", kind: ":tag/cast", color: ":red", shortcut: { key: "c" } },
  { label: "Extra", kind: ":tag/extra", color: ":green", shortcut: { key: "e" } },
  { label: "Crew", kind: ":tag/crew", color: ":indigo", shortcut: { key: "r" } },
  { label: "Stunt", kind: ":tag/stunt", color: ":orange", shortcut: { key: "t" } },
  { label: "FX", kind: ":tag/fx", color: ":blue", shortcut: { key: "f" } },
  { label: "Props", color: ":violet", shortcut: { key: "p" } },
  { label: "Wardrobe", color: ":yellow", shortcut: { key: "w" } },
  { label: "Makeup", color: ":pink", shortcut: { key: "m" } },
  { label: "Vehicles", color: ":cyan", shortcut: { key: "v" } },
  { label: "Sound", color: ":lime", shortcut: { key: "o" } },
];

const defaultLabels = new Set(defaultTags.map(({ label }) => label));

/** As it is shown: the default ones in the writer's language. */
export const tagName = (text: Text, { label = "" }: Pick<ProductionTag, "label"> = {}): string =>
  defaultLabels.has(label) ? text(`production.tag/${label}`, label) : label;

/** The label for a name that somebody typed: a default one is known by its label alone. */
export const tagLabelOf = (text: Text, name: string): string =>
  defaultTags.find((tag) => tagName(text, tag) === name.trim())?.label ?? name.trim();
