import type { NumberRecord } from "../paragraph";
import type { PageSettings } from "./headers-footers";
import type { PageEntry } from "./paginate-paragraph";

/** Printed in the script, so they follow its language and not the interface's. */
export const scriptTexts = { continued: "CONTINUED", more: "MORE", contd: "CONT'D" } as const;

export const saysContinued = (cue: string): boolean => /\(cont['’]?d\)/i.test(cue);

type Seam = Pick<PageEntry, "page"> & Partial<Pick<PageEntry, "page*" | "prev-page*">>;

type SeamNumbers = {
  readonly beginning: NumberRecord;
  readonly ending: NumberRecord | undefined;
  readonly hasHeader: boolean;
  readonly hasFooter: boolean;
};

/** The numbers of the two pages that meet, and whether the one has a footer and the other a header. */
export function seamNumbers(
  seam: Seam,
  settings: PageSettings | null | undefined,
  isLocked: boolean,
): SeamNumbers {
  const intro = settings?.offset ?? 0;
  const counted = seam.page - intro;
  const afterFirst = seam.page - (settings?.["first-header-page"] ?? 1);
  const own = seam["page*"] ?? { base: counted };
  const isLockedStart = isLocked && seam.page === 0;
  return {
    beginning: intro > 0 ? { base: counted } : isLockedStart ? { ...own, "locked?": true } : own,
    ending: intro > 0 ? { base: counted - 1 } : seam["prev-page*"],
    hasHeader: counted >= 0 && (afterFirst >= 0 || isLockedStart),
    hasFooter: counted > 0 && afterFirst > 0,
  };
}
