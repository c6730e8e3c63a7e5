// What whoever runs the service tells on every desk. It has addresses, never events.

declare module "@model/product/service-facts" {
  interface ServiceFacts {
    /** An address is set at which the desktop app can be had. */
    readonly "download?"?: boolean;
  }
}

export const levels = [":error", ":warn", ":primary", ":info"] as const;

export type Level = (typeof levels)[number];

export type BannerItem = {
  readonly label: string;
  readonly href?: string;
  readonly icon?: string;
  readonly kind?: Level;
  readonly time?: Date;
};

export type FeaturedColumn = {
  readonly kind: ":featured";
  readonly title: string;
  readonly subtitle?: string;
  /** Stands in a pill. */
  readonly label?: string;
  readonly "feature-kind"?: Level;
  readonly icon?: string;
  readonly href?: string;
};

export type ListColumn = {
  readonly kind: ":buttons" | ":links";
  readonly title?: string;
  readonly icon?: string;
  readonly items: readonly BannerItem[];
};

export type BannerColumn = FeaturedColumn | ListColumn;

export type Banners = {
  /** A group with a new id shows again for those who had hidden the last. */
  readonly id: string;
  readonly title: string;
  readonly columns: readonly BannerColumn[];
};

export type SidebarCard = {
  readonly title: string;
  readonly description?: string;
  readonly "cta-label"?: string;
  readonly href?: string;
  /** With it the card can be dismissed for good. */
  readonly id?: string;
};
