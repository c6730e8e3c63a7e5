import { event } from "@client/core/loop/events";
import { pageInputs } from "@client/core/start/page-inputs";
import { clockText, monthDayText } from "@client/core/views/time-text";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { dayOfMoment } from "@client/ui/pickers/days";
import { nameOf } from "@model/data";
import type { BannerColumn, BannerItem, FeaturedColumn, ListColumn } from "@model/desk/announcements";
import { helpPath } from "@model/help/articles";
import type { ReactNode } from "react";

type OpenerProps = {
  readonly href: string | undefined;
  readonly className: string;
  readonly children: ReactNode;
};

/** Without an address there is nothing to press. */
function Opener({ href, className, children }: OpenerProps) {
  const { dispatch } = useApp();
  if (!href) return <div className={className}>{children}</div>;
  return (
    <button
      type="button"
      className={className}
      onClick={() => dispatch(event(":open-link", { href, target: "_blank" }))}
    >
      {children}
    </button>
  );
}

// Safe: an icon that the sprite doesn't have draws nothing.
const BannerIcon = ({ icon, size }: { readonly icon: string | undefined; readonly size: number }) =>
  icon && <Icon icon={icon as IconId} size={size} noColor />;

const FeaturedCard = ({ column }: { readonly column: FeaturedColumn }) => (
  <Opener href={column.href} className={`banner-featured is-${nameOf(column["feature-kind"] ?? ":info")}`}>
    <b>
      <BannerIcon icon={column.icon} size={20} />
      {column.title}
    </b>
    {column.label && <span className="banner-pill">{column.label}</span>}
    <small>{column.subtitle}</small>
  </Opener>
);

const ButtonRow = ({ item }: { readonly item: BannerItem }) => (
  <Opener href={item.href} className="banner-button">
    <BannerIcon icon={item.icon} size={16} />
    {item.label}
  </Opener>
);

const LinkRow = ({ item: { href, kind = ":info", label, time } }: { readonly item: BannerItem }) => (
  <>
    {time && (
      <time dateTime={time.toISOString()}>
        {monthDayText(dayOfMoment(time))}
        <small>{clockText(time)}</small>
      </time>
    )}
    <Opener href={href} className={`banner-link is-${time ? "primary" : nameOf(kind)}`}>
      {label}
    </Opener>
  </>
);

function List({ column }: { readonly column: ListColumn }) {
  const Row = column.kind === ":buttons" ? ButtonRow : LinkRow;
  return (
    <div>
      {column.title && (
        <h3>
          <BannerIcon icon={column.icon} size={18} />
          {column.title}
        </h3>
      )}
      <ul className={`banner-${nameOf(column.kind)}`}>
        {column.items.map((item, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: labels and addresses may repeat, and the list never changes
          <li key={index}>
            <Row item={item} />
          </li>
        ))}
      </ul>
    </div>
  );
}

const Column = ({ column }: { readonly column: BannerColumn }) =>
  column.kind === ":featured" ? <FeaturedCard column={column} /> : <List column={column} />;

export function DeskBanners() {
  const { dispatch, text } = useApp();
  const banners = useQuery(":desk/data")?.banners;
  const item = [":banner", banners?.id ?? ""];
  const isOpen = !useQuery(":ui/seen?", item);
  const isPlumetta = useQuery(":plumetta?");
  const hasProduction = useQuery(":feature-enabled?", ":breakdown-mode");
  if (!banners) return null;
  const guide: FeaturedColumn = {
    kind: ":featured",
    "feature-kind": ":primary",
    icon: ":phosphor/film-slate",
    title: text("desk/production-guide", "Production Guide"),
    subtitle: text("desk/production-guide-info", "Learn breakdowns, scheduling, and more"),
    href: pageInputs(window).url(helpPath("production")),
  };
  const columns = hasProduction && !isPlumetta ? [guide, ...banners.columns.slice(1)] : banners.columns;
  const toggle = event(isOpen ? ":ui/mark-seen" : ":ui/unmark-seen", { item });
  return (
    <section className="desk-banners">
      <header>
        <button type="button" aria-expanded={isOpen} onClick={() => dispatch(toggle)}>
          <Icon icon={isOpen ? ":caret/down-bold" : ":caret/right-bold"} size={16} noColor />
          {banners.title}
        </button>
        <LinkButton fontSize="f7" onClick={toggle}>
          {isOpen ? text("hide", "Hide") : text("show", "Show")}
        </LinkButton>
      </header>
      {isOpen && (
        <div className="banner-columns">
          {columns.map((column, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a column has nothing but its place
            <Column key={index} column={column} />
          ))}
        </div>
      )}
    </section>
  );
}
