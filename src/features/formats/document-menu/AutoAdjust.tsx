/*
 * Shows the dialog that proposes layout changes for reaching the page target. It opens on a flag
 * in the state, and the analyzer's result comes in through `:analysis/cheats`; until then loading
 * dots stand in for the outcome and the apply button is disabled. Nothing is written from here:
 * the buttons and the modal send events whose handlers change the state. Page counts from the
 * queries are one lower than the numbers shown, hence the added ones.
 */
import type { LayoutTweak } from "@client/analyzer/messages";
import { event } from "@client/core/loop/events";
import { pathQueries } from "@client/core/views/query-table/path-queries";
import { useApp, useQuery } from "@client/core/views/view";
import { useEditedScript } from "@client/page/use-script";
import { placeOverEditor } from "@client/shell/places";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { ColorPill } from "@client/ui/displays/Pill";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import { Modal } from "@client/ui/overlays/Modal";
import { entries, getIn, type Keyword } from "@model/data";
import { pageTarget } from "@model/formats/format-values";

declare module "@client/core/views/queries" {
  interface Queries {
    ":doc-menu/cheat-open?": () => boolean | undefined;
    /** Nothing while the analyzer works on it. */
    ":analysis/cheats": () => LayoutTweak | null | undefined;
  }
}

pathQueries({
  ":doc-menu/cheat-open?": [":edit", ":doc-menu", ":cheat-open?"],
  ":analysis/cheats": [":edit", ":analysis", ":cheats"],
});

/**
 * Shared by the Cancel button and the modal's own way of closing. The `close?` flag makes it
 * harmless to send twice, where a plain toggle would open the dialog again.
 */
const close = event(":doc-menu/toggle-cheat", { "close?": true });

/** By the second part of a setting's path. */
const settings: ReadonlyMap<Keyword | undefined, readonly [name: string, unit: string]> = new Map([
  [":lines", ["lines per page", "lines"]],
  [":scene", ["scene spacing", "lines"]],
  [":dialogue", ["dialogue width", "characters"]],
  [":action", ["action width", "characters"]],
]);

/**
 * Takes the distance from the target, not a page count: 0 is green, 3 pages too many is a red 3, 2
 * too few is a blue -2.
 */
const Gap = ({ pages }: { readonly pages: number }) => (
  <ColorPill color={pages === 0 ? "green" : pages > 0 ? "red" : "blue"}>{pages}</ColorPill>
);

function ChangeRow({ path, value }: { readonly path: readonly Keyword[]; readonly value: number }) {
  const { text } = useApp();
  // A setting that the format lacks counts as 0, so a proposal for it reads as an increase from 0.
  const current = Number(getIn(useQuery(":document/format"), path) ?? 0);
  const [name = "", unit = ""] = settings.get(path[1]) ?? [];
  // A value that already holds gets no row. This return must stay below the hooks, which have to
  // run on each render.
  if (current === value) return null;
  const verb = current < value ? text("increase", "Increase") : text("decrease", "Decrease");
  // With 54 lines now and 56 proposed, the row reads "Increase lines per page" and "54 -> 56
  // lines".
  return (
    <SettingRow label={`${verb} ${text(`layout/${name}`, name)}`}>
      <span className="muted">{`${current} -> ${value} ${text(unit, unit)}`}</span>
    </SettingRow>
  );
}

function AutoAdjust() {
  const { text } = useApp();
  const tweak = useQuery(":analysis/cheats");
  const shown = useQuery(":analysis/pages") ?? 0;
  // The result's own `before` wins over the live count, so that the figures before and after come
  // from one calculation. A `before` of 119 shows as 120, and against a target of 110 the gap is a
  // red 10.
  const pages = (tweak?.before ?? shown) + 1;
  const target = pageTarget(useEditedScript().info?.["page-target"]);
  // Without write access the suggestions can still be read, but not applied.
  const mayWrite = useQuery(":write-access?");
  return (
    <div className="dialog-card">
      <h2 id="auto-adjust-title" className="dialog-title is-bold">
        {text("layout/auto-adjust", "Auto-adjust layout")}
      </h2>
      <div>
        <SettingRow label={text("layout/pages-target", "Pages / Target")}>
          <span>{`${pages} / ${target}`}</span>
          <Gap pages={pages - target} />
        </SettingRow>
        {[...entries(tweak?.changes)].map(([path, value]) => (
          <ChangeRow key={path.join()} path={path} value={value} />
        ))}
        {tweak ? (
          <SettingRow label={text("layout/pages-after", "Pages after")}>
            <span data-pages-after>{tweak.pages + 1}</span>
            <Gap pages={tweak.pages + 1 - target} />
          </SettingRow>
        ) : (
          <SettingRow label={text("layout/calculating", "Calculating layout suggestions")}>
            <LoadingDots small color="primary" />
          </SettingRow>
        )}
      </div>
      <DialogButtons>
        <PrimaryButton disabled={!tweak || !mayWrite} onClick={event(":doc-menu/apply-cheat")}>
          {text("layout/adjust", "Adjust layout")}
        </PrimaryButton>
        <SecondaryButton onClick={close}>{text("cancel", "Cancel")}</SecondaryButton>
      </DialogButtons>
    </div>
  );
}

function AutoAdjustModal() {
  const isDraft = useQuery(":topic/draft?");
  // The query stands before `&&` on purpose: the other way round, the hook would be skipped
  // whenever `isDraft` is false, and React needs the same hooks on each render.
  return (
    <Modal
      open={useQuery(":doc-menu/cheat-open?") && isDraft}
      shadowEvent={close}
      aria-labelledby="auto-adjust-title"
    >
      <AutoAdjust />
    </Modal>
  );
}

placeOverEditor(AutoAdjustModal);
