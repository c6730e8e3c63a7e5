import type { Dict, Id, ValueSet } from "../data";
import type { PageSettings, TemplateText } from "../document/headers-footers";
import type { DraftId } from "../document/paragraph";

export type ScriptId = Id<"script">;
export type ProjectId = Id<"project">;

export type CustomTag = {
  readonly id: string;
  readonly label?: string;
  readonly color?: string;
  readonly "deleted-at"?: Date | number | null;
};

export type TitlePageInfo = {
  readonly [Flag in `${"title" | "subtitle"}/${"bold?" | "underline?"}`]?: boolean | null;
} & { readonly [Box in "source" | "contact-left" | "contact"]?: TemplateText | null } & {
  readonly "image-id"?: string | null;
  /** The script under which the image was uploaded; a copy of a script keeps it. */
  readonly "image-script-id"?: ScriptId | null;
};

export type ScriptInfo = {
  readonly page?: PageSettings | null;
  readonly "title-page"?: TitlePageInfo | null;
  /** The line above the author on the title page. */
  readonly "written-by"?: string | null;
  readonly episode?: number | string | null;
  readonly notes?: { readonly categories?: Dict<string, unknown> };
  readonly production?: { readonly revisions?: Dict<string, unknown> };
  readonly [key: string]: unknown;
};

/** A script as the service describes it, or the shorter entry of the desk while the whole record isn't loaded. */
export type Script = {
  readonly id?: ScriptId;
  readonly title?: string | null;
  readonly subtitle?: string | null;
  /** The author. */
  readonly "written-by"?: string | null;
  readonly "master-id"?: DraftId;
  readonly "draft-ids"?: readonly DraftId[] | ValueSet<DraftId>;
  readonly "project-id"?: ProjectId | null;
  readonly "created-by"?: Id<"account">;
  readonly "archived?"?: boolean | null;
  readonly "last-edited-at"?: Date | number | null;
  readonly "tag-ids"?: readonly string[];
  readonly showrunner?: boolean;
  readonly info?: ScriptInfo;
  readonly "scripts/stale?"?: boolean;
};
