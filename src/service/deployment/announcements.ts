// What the operator tells on every desk.
import { type Keyword, keywordOf, nameOf } from "@model/data";
import {
  type BannerColumn,
  type BannerItem,
  type Banners,
  levels,
  type SidebarCard,
} from "@model/desk/announcements";
import { id, list, object, optional, type Reader, text, wrong } from "./readers";

const oneOf =
  <Choice extends Keyword>(choices: readonly Choice[]): Reader<Choice> =>
  (value, at) =>
    choices.find((choice) => nameOf(choice) === value) ??
    wrong(at, `one of ${choices.map(nameOf).join(", ")}`);

const address: Reader<string> = (value, at) =>
  /^(https?:\/\/|mailto:)/.test(text(value, at)) && URL.canParse(text(value, at))
    ? text(value, at)
    : wrong(at, "a web or mail address");

const icon: Reader<string> = (value, at) =>
  /^[\w-]+\/[\w-]+$/.test(text(value, at))
    ? keywordOf(text(value, at))
    : wrong(at, 'an icon such as "phosphor/gift"');

const moment: Reader<Date> = (value, at) => {
  const date = new Date(text(value, at));
  return Number.isNaN(date.getTime()) ? wrong(at, 'a time such as "2027-01-12T18:00Z"') : date;
};

const item: Reader<BannerItem> = object((entry) => ({
  label: entry("label", text),
  href: entry("href", optional(address)),
  icon: entry("icon", optional(icon)),
  kind: entry("level", optional(oneOf(levels))),
  time: entry("time", optional(moment)),
}));

const column: Reader<BannerColumn> = object((entry) => {
  const kind = entry("kind", oneOf([":featured", ":buttons", ":links"]));
  const shared = { icon: entry("icon", optional(icon)) };
  if (kind !== ":featured")
    return { ...shared, kind, title: entry("title", optional(text)), items: entry("items", list(item)) };
  return {
    ...shared,
    kind,
    title: entry("title", text),
    subtitle: entry("subtitle", optional(text)),
    label: entry("label", optional(text)),
    "feature-kind": entry("level", optional(oneOf(levels))),
    href: entry("href", optional(address)),
  };
});

export const banners: Reader<Banners> = object((entry) => ({
  id: entry("id", id),
  title: entry("title", text),
  columns: entry("columns", list(column)),
}));

export const sidebarCard: Reader<SidebarCard> = object((entry) => ({
  id: entry("id", optional(id)),
  title: entry("title", text),
  description: entry("description", optional(text)),
  "cta-label": entry("button", optional(text)),
  href: entry("href", optional(address)),
}));
