import type { AppEvent } from "@client/core/loop/events";
import type { IconId } from "@client/ui/icons/Icon";
import type { HelpArticle } from "@model/help/articles";
import type { FlavourId } from "@model/product/build";
import type { FeatureFlag } from "@model/product/feature-flags";

export type ReleaseItem = {
  readonly title?: string;
  readonly description?: string;
  /** An article that explains it, an event that tries it at once, or a link with words of its own. */
  readonly more?: HelpArticle | AppEvent | { readonly label: string; readonly event: AppEvent };
  readonly "exclude-apps"?: readonly FlavourId[];
};

export type ReleaseNote = {
  readonly "released-on": Date;
  readonly title?: string;
  readonly icon?: IconId;
  /** Both products when it is missing. */
  readonly apps?: readonly FlavourId[];
  readonly items?: readonly ReleaseItem[];
  readonly label?: string;
  readonly "label-color"?: "blue" | "green" | "orange" | "purple";
  /** The installed application can do it from this version on. */
  readonly version?: string;
  /** One compact line. */
  readonly "small?"?: boolean;
  readonly "wip?"?: boolean;
  readonly "unpublished?"?: boolean;
  readonly "not-featured?"?: boolean;
  readonly "exclude-platforms"?: readonly string[];
  readonly "feature-flag"?: FeatureFlag;
};
