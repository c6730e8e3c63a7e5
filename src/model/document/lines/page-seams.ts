import type { NumberRecord } from "../paragraph";
import { inAllLanguages } from "../script-words";
import type { PageSettings } from "./headers-footers";
import type { PageEntry } from "./paginate-paragraph";

const [contd, continued] = [inAllLanguages("contd"), inAllLanguages("continued")];
const CONTINUED = new RegExp(
  `\\((?:${`${contd}|${continued}`.replace("'", "['’]?").replaceAll(".", "\\.?")})\\)`,
  "iu",
);

/** Whether a cue says, in any language, that somebody goes on speaking. */
export const saysContinued = (cue: string): boolean => CONTINUED.test(cue);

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
