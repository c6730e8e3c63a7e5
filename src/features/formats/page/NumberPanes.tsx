import { type AppEvent, event } from "@client/core/loop/events";
import { query, question } from "@client/core/views/queries";
import { useApp, useQuery } from "@client/core/views/view";
import { SecondaryButton } from "@client/ui/buttons/buttons";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { CommittedInput } from "@client/ui/inputs/CommittedInput";
import { SegmentedChoice } from "@client/ui/pickers/Select";
import { placeSettingsTab } from "@features/settings/registry";
import { type Keyword, lookup } from "@model/data";
import { type Document, orderParagraphs, type Paragraph } from "@model/document/paragraph";
import { wholeNumberIn } from "@model/formats/format-values";
import { hideOrShow, NamedSwitchRow } from "../rows";
import { useFormat } from "../use-format";

type Counts = { readonly assigned: number; readonly unassigned: number };

declare module "@client/core/views/queries" {
  interface Queries {
    ":formats/number-counts": (field: "scene-number" | "dialogue-number") => Counts;
  }
}

const takesNumber = {
  "scene-number": (paragraph: Paragraph) => paragraph.kind === ":scene" || paragraph["scene-number?"],
  "dialogue-number": ({ kind }: Paragraph) => kind === ":character" || kind === ":dual",
};

query(":formats/number-counts", (field) => ({
  inputs: [question(":document")],
  derive: (document: Document | undefined) => {
    const candidates = orderParagraphs({ document }).filter((each) => !each.del && takesNumber[field](each));
    const assigned = candidates.filter((each) => each[field] !== undefined && each[field] !== null).length;
    return { assigned, unassigned: candidates.length - assigned };
  },
  "check-equals?": true,
}));

const useIsMainDraft = (): boolean => Boolean(useQuery(":edited-draft")?.master);

type CardProps = {
  readonly label: string;
  readonly count: number;
  readonly action: string;
  readonly onClick: AppEvent;
};

function NumberCard({ label, count, action, onClick }: CardProps) {
  const mayWrite = useQuery(":write-access?");
  const isMain = useIsMainDraft();
  return (
    <section aria-label={label} className="number-card">
      <h3>{label}</h3>
      <strong>{count}</strong>
      <SecondaryButton fullWidth disabled={!mayWrite || !isMain || count === 0} onClick={onClick}>
        {action}
      </SecondaryButton>
    </section>
  );
}

type CardsProps = Counts & {
  readonly labels: readonly [assigned: string, unassigned: string];
  readonly clear: AppEvent;
  readonly assign: AppEvent;
};

function NumberCards({ labels, assigned, unassigned, clear, assign }: CardsProps) {
  const { text } = useApp();
  return (
    <>
      <div className="number-cards">
        <NumberCard label={labels[0]} count={assigned} action={text("clear", "Clear")} onClick={clear} />
        <NumberCard label={labels[1]} count={unassigned} action={text("assign", "Assign")} onClick={assign} />
      </div>
      {!useIsMainDraft() && (
        <p className="f7 muted lh-copy">
          {text(
            "format/numbers-in-main-draft",
            "Scene and dialog numbers are managed in the main draft. Branch copies show the current numbers, but they can't be changed here.",
          )}
        </p>
      )}
    </>
  );
}

const numberStyles = [
  { value: ":post-sub", label: "6 > 6A > 7" },
  { value: ":pre-sub", label: "6 > A7 > 7" },
];
const MOST_DIGITS = 5;

function SceneNumberSettings() {
  const { text } = useApp();
  const { format, disabled, change } = useFormat();
  const hasNumbers = useQuery(":formats/number-counts", "scene-number").assigned > 0;
  const scene = lookup(format.elements, ":scene") ?? {};
  const write = (path: readonly Keyword[], value: unknown) =>
    change([[":elements", ":scene", ...path], value]);
  const style = scene["numbers-format"] ?? ":post-sub";
  const labels = {
    style: text("format/display-style", "Display style"),
    prefix: text("prefix", "Prefix"),
    padding: text("format/zero-padding", "Zero-padding"),
  };
  const pad = (typed: string) => {
    const digits = typed === "" ? 0 : wholeNumberIn(typed);
    if (digits === undefined) return;
    write([":numbers", ":min-digits"], digits > 1 ? Math.min(digits, MOST_DIGITS) : null);
  };
  return (
    <>
      <NamedSwitchRow
        label={text("format/show-in-right-margin", "Also show in right margin")}
        names={hideOrShow(text)}
        on={Boolean(scene["right-margin?"])}
        disabled={disabled}
        onClick={() => write([":right-margin?"], !scene["right-margin?"])}
      />
      <SettingRow label={labels.style}>
        <fieldset className="number-style" disabled={disabled}>
          <SegmentedChoice
            aria-label={labels.style}
            entries={numberStyles}
            active={style}
            onClick={(value) => value === style || write([":numbers-format"], value)}
          />
        </fieldset>
      </SettingRow>
      <SettingRow label={labels.prefix} description={text("format/prefix-info", "Prepended to every number")}>
        <CommittedInput
          aria-label={labels.prefix}
          className="short-field"
          disabled={disabled}
          value={scene.numbers?.prefix ?? ""}
          onCommit={(typed) => write([":numbers", ":prefix"], typed.trim() || null)}
        />
      </SettingRow>
      <SettingRow
        label={labels.padding}
        description={text("format/minimum-scene-number-digits", "Minimum total digits per scene number")}
      >
        <CommittedInput
          aria-label={labels.padding}
          className="short-field"
          type="number"
          min={1}
          max={MOST_DIGITS}
          step={1}
          disabled={disabled}
          value={String(scene.numbers?.["min-digits"] ?? "")}
          onCommit={pad}
        />
      </SettingRow>
      {hasNumbers && (
        <p className="f7 muted lh-copy">
          {text(
            "format/numbers-keep-form",
            "Prefix and zero-padding apply to numbers assigned from now on. Clear and assign the scene numbers again to change the others.",
          )}
        </p>
      )}
    </>
  );
}

export function SceneNumbersPane() {
  const { text } = useApp();
  return (
    <>
      <NumberCards
        {...useQuery(":formats/number-counts", "scene-number")}
        labels={[
          text("format/assigned-scenes", "Assigned Scenes"),
          text("format/unassigned-scenes", "Unassigned Scenes"),
        ]}
        clear={event(":scenes/clear-numbers")}
        assign={event(":scenes/assign-numbers")}
      />
      {useIsMainDraft() && <SceneNumberSettings />}
    </>
  );
}

export function DialogueNumbersPane() {
  const { text } = useApp();
  return (
    <NumberCards
      {...useQuery(":formats/number-counts", "dialogue-number")}
      labels={[
        text("format/assigned-dialog", "Assigned Dialog"),
        text("format/unassigned-dialog", "Unassigned Dialog"),
      ]}
      clear={event(":scenes/clear-dialog-numbers")}
      assign={event(":scenes/add-dialog-numbers")}
    />
  );
}

placeSettingsTab(":production/scene-numbers", SceneNumbersPane);
placeSettingsTab(":production/dialog-numbers", DialogueNumbersPane);
