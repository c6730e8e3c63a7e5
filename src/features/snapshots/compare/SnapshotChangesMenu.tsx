/*
 * Renders two groups of radio choices, one for which changes a snapshot's view marks and one for
 * how they are coloured, above the buttons that apply or cancel them or switch to reverting. The
 * components keep no state of their own: the marked rows follow the menu settings that the
 * comparison query returns. A click on a row only dispatches an event with the option and its
 * value, and applying is a separate event. Which rows and buttons appear depends on the snapshot's
 * revision colour, the colours in the compared range and the reader's role.
 */
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton, SecondaryButton } from "@client/ui/buttons/buttons";
import { RadioMark } from "@client/ui/displays/small-views";
import { DialogButtons } from "@client/ui/overlays/DialogButtons";
import type { Keyword } from "@model/data";
import { roleAllows } from "@model/sharing/rights";
import type { Snapshot } from "@model/snapshots/snapshots";
import { CHANGES_MENU } from "./navigation";
import type { ChangesMenu } from "./state";

/**
 * Null is a real value here, not a missing one: the by-type row carries it.
 */
type Choice = readonly [value: Keyword | null, title: string, description: string];

function Choices(props: {
  /**
   * The option is sent with a leading colon that the fields of ChangesMenu lack, so
   * `highlight-changes` goes out as `:highlight-changes`.
   */
  readonly option: `:${keyof ChangesMenu}`;
  readonly chosen: Keyword | null;
  /**
   * False entries are filtered out before rendering, so a caller can write `condition &&
   * choice(...)` for a row that is only sometimes offered.
   */
  readonly choices: readonly (Choice | false)[];
}) {
  const { dispatch } = useApp();
  const { option, chosen, choices } = props;
  return (
    <div role="radiogroup">
      {choices
        .filter((choice) => choice !== false)
        .map(([value, title, description]) => (
          // biome-ignore lint/a11y/useSemanticElements: the whole row is the choice
          <button
            key={title}
            type="button"
            role="radio"
            aria-checked={value === chosen}
            className="changes-choice"
            onClick={() => dispatch(event(":snapshots/set-changes-menu-option", { option, value }))}
          >
            <RadioMark on={value === chosen} />
            <span>
              <span className="db medium">{title}</span>
              <span className="db f8 muted">{description}</span>
            </span>
          </button>
        ))}
    </div>
  );
}

const close = event(":ui/toggle-off", { flag: CHANGES_MENU });
export const cancelChanges = [event(":snapshots/load-changes-menu"), close];

/** What a snapshot's view marks, and in which colours. Nothing changes until it is applied. */
export function SnapshotChangesMenu({ snapshot }: { readonly snapshot: Snapshot | undefined }) {
  const { text } = useApp();
  // The query may return nothing, in which case there is no menu yet and no revision colours are
  // assumed.
  const { "changes-menu": menu, "range-has-revision-colors?": hasColors = false } =
    useQuery(":snapshots/comparison") ?? {};
  const mayRevert = roleAllows(useQuery(":drafts/my-role"), ":revert-mode/reset");
  // An unset highlight becomes null so that it strictly equals the value of the by-type row, which
  // is then marked.
  const highlight = menu?.["highlight-changes"] ?? null;
  // One key yields two texts: `by-writer` looks up `changes-menu/by-writer` for the title and
  // `changes-menu/by-writer-info` for the description.
  const choice = (value: Keyword | null, key: string, title: string, description: string): Choice => [
    value,
    text(`changes-menu/${key}`, title),
    text(`changes-menu/${key}-info`, description),
  ];
  // A stored `:by-revision` is shown as null when the range has no revision colours, because its
  // row is then absent and no radio would be marked. Only the display falls back; the stored
  // setting isn't touched.
  return (
    <div className="changes-menu">
      <Choices
        option=":snapshots/changes-menu-key"
        chosen={menu?.["snapshots/changes-menu-key"] ?? ":none"}
        choices={[
          choice(":none", "none", "None", "Don't show or mark any changes in the document"),
          choice(
            ":this-version",
            "this-version",
            "Made in this snapshot",
            "Highlight changes made since the previous snapshot",
          ),
          Boolean(snapshot?.["revision-color"]) &&
            choice(
              ":this-revision",
              "this-revision",
              "Made in this revision",
              "Highlight changes made from last revision up until this one",
            ),
          choice(
            ":since-version",
            "since-version",
            "Made since this snapshot",
            "Highlight changes made since this snapshot up to the latest one",
          ),
        ]}
      />
      <hr />
      <Choices
        option=":highlight-changes"
        chosen={highlight === ":by-revision" && !hasColors ? null : highlight}
        choices={[
          choice(null, "by-type", "By Type", "Highlight changes by additions (green) and deletions (red)"),
          choice(":by-writer", "by-writer", "By Writer", "Highlight additions by their writer color"),
          hasColors &&
            choice(
              ":by-revision",
              "by-revision",
              "By Revision Color",
              "Highlight additions by their revision color",
            ),
        ]}
      />
      <DialogButtons>
        <PrimaryButton small onClick={event(":snapshots/apply-changes-menu")}>
          {text("apply", "Apply")}
        </PrimaryButton>
        {mayRevert && (
          <SecondaryButton small onClick={[close, event(":snapshots/enable-revert-mode")]}>
            {text("changes-menu/revert-mode", "Enable Revert Mode")}
          </SecondaryButton>
        )}
        <SecondaryButton small onClick={cancelChanges}>
          {text("cancel", "Cancel")}
        </SecondaryButton>
      </DialogButtons>
    </div>
  );
}
