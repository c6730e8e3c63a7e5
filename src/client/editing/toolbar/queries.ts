import type { Account } from "@client/core/state/account";
import { query, question } from "@client/core/views/queries";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import type { EditedDraft } from "@features/drafts/queries";
import type { Keyword } from "@model/data";
import { lookup } from "@model/data";
import type { Analysis } from "@model/document/analysis/analysis";
import type { ElementChoice } from "@model/document/element-kinds";
import type { Document } from "@model/document/paragraph";
import type { Marks, ParagraphId } from "@model/document/rich-text";
import { offeredChoices } from "../paragraphs/kind-choices";

declare module "@client/core/views/queries" {
  interface Queries {
    // Typing moves the offset of the text-format state, so the tools ask for single keys of it.
    ":tfm/open?": () => boolean | undefined;
    /** The same answer while the caret goes from paragraph to paragraph. */
    ":tfm/has-text?": () => boolean;
    ":tfm/formats": () => Marks | undefined;
    ":drafts/soft-reload?": () => boolean | undefined;
    ":paragraph/kind": (id: ParagraphId | undefined) => Keyword | undefined;
    /** The kinds on offer, with the digits and letters that choose them. */
    ":element-choices": (isInNote: boolean) => readonly ElementChoice[];
    /** What stands in the script's headings and cues. */
    ":analysis/parts": () => Analysis["parts"] | undefined;
    ":settings/popup-format-palette?": () => boolean | undefined;
  }
}

pathQueries({
  ":tfm/open?": [":edit", ":tfm", ":open?"],
  ":tfm/formats": [":edit", ":tfm", ":formats"],
  ":drafts/soft-reload?": [":edit", ":soft-reload?"],
  ":analysis/parts": [":edit", ":analysis", ":parts"],
  ":paragraph/kind": (id) => [":document", ":paragraphs", id ?? "", ":kind"],
  ":settings/popup-format-palette?": [":current-account", ":settings", ":edit", ":popup-format-palette?"],
});

query(":tfm/has-text?", () => ({ inputs: [question(":tfm/paragraph-id")], derive: Boolean }));

query(":element-choices", (isInNote) => ({
  inputs: [
    question(":app"),
    question(":document/stored-format"),
    question(":document/custom-elements"),
    question(":current-account"),
    question(":edited-draft"),
  ],
  derive: (
    app: string,
    format: Document["format"],
    custom: Document["custom-elements"],
    account?: Account | null,
    draft?: EditedDraft,
  ) =>
    offeredChoices({
      document: { format, "custom-elements": custom },
      app,
      isInNote,
      bindings: lookup(account?.settings?.["key-bindings"], draft?.["script-id"] ?? ""),
    }),
  "check-equals?": true,
}));
