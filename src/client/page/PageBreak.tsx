import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon } from "@client/ui/icons/Icon";
import { lookup } from "@model/data";
import { isRightToLeft } from "@model/document/direction";
import { seamNumbers } from "@model/document/lines/page-seams";
import { type PageEntry, pageBreakLines } from "@model/document/lines/paginate-paragraph";
import type { NumberRecord } from "@model/document/paragraph";
import { formatSceneNumber } from "@model/document/screenplay/scene-number";
import { scriptWords } from "@model/document/script-words";
import { HeaderFooterLine } from "./HeaderFooter";
import { CHAR_EM, lines } from "./paragraphs/paragraph-box";
import { useEditedScript } from "./use-script";

/** From the end of the text on a page to its footer, its edge and the next page's header, in lines. */
const TO_FOOTER = 2;
const TO_EDGE = 6;
const TO_HEADER = 9;

function useSeam(seam: Parameters<typeof seamNumbers>[0]) {
  const script = useEditedScript();
  const isLocked = Boolean(useQuery(":document/page-lock-level"));
  return { script, ...seamNumbers(seam, script.info?.page, isLocked) };
}

const Lock = ({ top }: { readonly top: number }) => (
  <div className="page-lock" style={{ top: lines(top) }}>
    <Icon icon=":phosphor/lock-simple" size={16} />
  </div>
);

function CondensedBreak({ entry }: { readonly entry: PageEntry }) {
  const scene = lookup(useQuery(":document/format").elements, ":scene");
  const { beginning } = useSeam(entry);
  const sceneNumber = entry["current-scene-number"];
  return (
    <div className="page-break is-condensed" style={{ height: lines(pageBreakLines(entry, true)) }}>
      <div className="page-edge" style={{ top: lines(0.9) }}>
        {sceneNumber && <span className="page-edge-scene">{formatSceneNumber(sceneNumber, scene)}</span>}
        {(beginning.base ?? 0) >= 0 && (
          <span className="page-edge-number">
            {formatSceneNumber({ ...beginning, "inc-base?": true }, scene)}
          </span>
        )}
      </div>
    </div>
  );
}

function FullBreak({ entry }: { readonly entry: PageEntry }) {
  const { dispatch } = useApp();
  const { format, fontSize } = useQuery(":page/surface");
  const words = scriptWords[useQuery(":document/script-language")];
  const { script, beginning, ending, hasHeader, hasFooter } = useSeam(entry);
  const scene = lookup(format.elements, ":scene");
  const cue = lookup(format.elements, ":character");
  const lost = entry["lost-lines"];
  const continued = script.info?.page?.["show-continued?"] ? entry["current-scene-number"] : undefined;
  const sceneText = continued && formatSceneNumber(continued, scene);
  const speaker = cue?.["no-break-markers?"] ? undefined : entry["character-name"];
  const direction = isRightToLeft(speaker) ? "rtl" : undefined;
  const atCue = { marginInlineStart: (cue?.indent ?? 0) * CHAR_EM * fontSize };
  return (
    // biome-ignore lint/a11y: a shortcut for the pointer; the settings lead to the same place
    <div
      className="page-break"
      style={{ height: lines(pageBreakLines(entry, false)) }}
      onDoubleClick={() => dispatch(event(":page/header-click"))}
    >
      {speaker && (
        <div className="page-break-line is-text" dir={direction} style={{ top: 0 }}>
          <span style={atCue}>({words.more})</span>
        </div>
      )}
      {continued && (
        <div className="page-break-line is-text tr" style={{ top: lines(lost + TO_FOOTER - 1) }}>
          ({words.continued})
        </div>
      )}
      {hasFooter && (
        <div className="page-break-line" style={{ top: lines(lost + TO_FOOTER) }}>
          <HeaderFooterLine
            kind="footer"
            script={script}
            page={{ index: entry["prev-page"], number: ending }}
          />
        </div>
      )}
      <div className="page-edge" style={{ top: lines(lost + TO_EDGE) }} />
      {beginning["locked?"] && <Lock top={lost + TO_HEADER} />}
      {hasHeader && (
        <div className="page-break-line" style={{ top: lines(lost + TO_HEADER) }}>
          <HeaderFooterLine kind="header" script={script} page={{ index: entry.page, number: beginning }} />
        </div>
      )}
      {continued && (
        <div className="page-break-line is-text" style={{ top: lines(lost + TO_HEADER + 1) }}>
          <span className="scene-number">{sceneText}</span>
          {words.continued}:
          {scene?.["right-margin?"] && <span className="scene-number is-right">{sceneText}</span>}
        </div>
      )}
      {speaker && (
        <div className="page-break-line is-text ttu" dir={direction} style={{ bottom: 0 }}>
          <span style={atCue}>
            {speaker.trim()} ({words.contd})
          </span>
        </div>
      )}
    </div>
  );
}

/** Where one page ends and the next begins; it spans the whole sheet from inside any paragraph. */
export function PageBreak({ entry }: { readonly entry: PageEntry }) {
  const { isCondensed } = useQuery(":page/surface");
  if (entry["beside?"])
    return <div className="page-gap" style={{ height: lines(pageBreakLines(entry, isCondensed)) }} />;
  return isCondensed ? <CondensedBreak entry={entry} /> : <FullBreak entry={entry} />;
}

/** The upper margin of the first page. */
export function FirstPageHead({ lockedPage }: { readonly lockedPage: NumberRecord | undefined }) {
  const { dispatch } = useApp();
  const { script, beginning, hasHeader } = useSeam({ page: 0, "page*": lockedPage });
  return (
    // biome-ignore lint/a11y: a shortcut for the pointer; the settings lead to the same place
    <div className="page-break is-first" onDoubleClick={() => dispatch(event(":page/header-click"))}>
      {beginning["locked?"] && <Lock top={TO_HEADER - TO_EDGE} />}
      {hasHeader && (
        <div className="page-break-line" style={{ top: lines(TO_HEADER - TO_EDGE) }}>
          <HeaderFooterLine kind="header" script={script} page={{ index: 0, number: beginning }} />
        </div>
      )}
    </div>
  );
}

/** The footer of the last page, which no break ends. */
export function LastPageFoot() {
  const page = useQuery(":analysis/pages") ?? 0;
  const entry = useQuery(":analysis/page-entries", useQuery(":page/last-page-start") ?? "").at(-1);
  const { script, ending, hasFooter } = useSeam({
    page: page + 1,
    "prev-page*": entry?.["page*"] ?? { base: page },
  });
  if (!hasFooter) return null;
  return (
    <div className="page-break is-last">
      <div className="page-break-line" style={{ top: lines(TO_FOOTER) }}>
        <HeaderFooterLine kind="footer" script={script} page={{ index: page, number: ending }} />
      </div>
    </div>
  );
}
