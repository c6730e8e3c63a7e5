import { type AppEvent, event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { ShownInput } from "@client/ui/inputs/ShownInput";
import { useTyped, useUnstored } from "@client/ui/inputs/use-typed";
import { Tooltip } from "@client/ui/overlays/Tooltip";
import { classes } from "@client/ui/styles/colors";
import { useAnswers } from "@client/ui/use-answers";
import { clockText } from "@model/document/dates";
import type { Field, ParagraphId } from "@model/document/rich-text";
import { tagName } from "@model/production/tags";
import { type RowValues, resourceName } from "@model/schedule/row-values";
import type { EditType } from "@model/schedule/tables";
import type { Resource } from "@model/schedule/types";
import type { KeyboardEvent } from "react";
import { leaveCell, OPENED_BY_LETTER } from "../tables/leave-cell";
import { useMayWrite } from "../views/use-item";

type Value = string | number | null | undefined;

/** A span that is missing is none; a time of day that nobody has given isn't midnight. */
export const cellText = (value: Value, type?: EditType): string =>
  type === ":duration" || (type === ":time" && value != null)
    ? clockText(Number(value ?? 0))
    : String(value ?? "").trim();

type ValueInputProps = {
  readonly value: Value;
  readonly type?: EditType;
  readonly label: string;
  readonly onCommit: (typed: string) => void;
  readonly onEscape?: () => void;
  readonly placeholder?: string;
  readonly disabled?: boolean;
  readonly className?: string;
};

/**
 * Shows what is stored until somebody types, and hands that over when it is left. So it does when it goes away,
 * as with a co-writer's move of its row. Give it the row's id as its key.
 */
export function ValueInput({
  value,
  type,
  label,
  onCommit,
  onEscape,
  disabled,
  className,
  placeholder,
}: ValueInputProps) {
  const mayWrite = useMayWrite();
  const stored = cellText(value, type);
  const { typed, setTyped, handOver } = useTyped(stored);
  const { unstored, store } = useUnstored();
  const leave = (key: KeyboardEvent<HTMLInputElement>) => {
    if (key.key !== "Enter" && key.key !== "Escape") return;
    key.preventDefault();
    key.stopPropagation();
    const field = key.currentTarget;
    const isMistake = field.hasAttribute(OPENED_BY_LETTER) && /^\D?$/.test(field.value);
    if (key.key === "Escape" && isMistake) unstored.current = undefined;
    leaveCell(field);
    if (key.key === "Escape") onEscape?.();
  };
  return (
    <ShownInput
      className={className ?? "bare-input schedule-input"}
      type={type === ":time" ? "time" : "text"}
      step={type === ":time" ? 900 : undefined}
      inputMode={type === ":number" ? "decimal" : undefined}
      autoComplete="off"
      aria-label={label}
      placeholder={placeholder}
      readOnly={disabled || !mayWrite}
      data-stored={typed === undefined}
      value={typed ?? stored}
      onFocus={({ target }) => target.select()}
      onChange={({ target: { value: text } }) => {
        unstored.current = () => onCommit(text);
        setTyped(text);
      }}
      onBlur={(left) => {
        store();
        handOver(left);
        left.target.removeAttribute(OPENED_BY_LETTER);
      }}
      onKeyDown={leave}
    />
  );
}

type EditableCellProps = Omit<ValueInputProps, "onCommit" | "onEscape"> & {
  readonly id: ParagraphId;
  readonly col: Field;
  /** Stores it where the id isn't one of a row. */
  readonly commit?: (value: string) => AppEvent;
};

/** One value of a strip, sheet, day, banner or resource. */
export function EditableCell({ id, col, commit, ...input }: EditableCellProps) {
  const { dispatch } = useApp();
  return (
    <ValueInput
      key={id}
      {...input}
      onCommit={(value) =>
        dispatch(commit?.(value) ?? event(":schedule/edit-field", { "strip-id": id, col, value }))
      }
      onEscape={() => dispatch(event(":schedule/select-row", { "row-id": null }))}
    />
  );
}

type NumberCellProps = Pick<EditableCellProps, "id" | "label" | "disabled"> & { readonly values: RowValues };

/** A piece's letter follows from its place, so only what stands before it is stored. */
export function NumberCell({ values, ...cell }: NumberCellProps) {
  const { "strip-number": number, "bare-number": bare } = values;
  const letter = number.slice(bare.length);
  const commit = (typed: string) => {
    const value = letter && typed.endsWith(letter) ? typed.slice(0, -letter.length) : typed;
    return event(":schedule/edit-field", { "strip-id": cell.id, col: ":strip-number", value });
  };
  return <EditableCell {...cell} col=":strip-number" type=":text" value={number} commit={commit} />;
}

/** "2 3/8", with the whole pages in bold. */
export function PageCount({ label }: { readonly label: string | undefined }) {
  if (!label) return null;
  const [whole, fraction] = label.split(" ");
  return (
    <>
      <b className="whole-pages">{whole}</b>
      {fraction && ` ${fraction}`}
    </>
  );
}

function useResources(ids: readonly ParagraphId[] | undefined): readonly Resource[] {
  return useAnswers(":schedule/item", ids ?? []).filter((item) => item?.kind === ":schedule/resource");
}

type OfResources = { readonly ids: readonly ParagraphId[] | undefined };

const byNumber = (a: Resource, b: Resource) => (a["int-id"] ?? 0) - (b["int-id"] ?? 0);

function CastNames({ ids }: OfResources) {
  const cast = useResources(ids).filter((each) => each["tag-kind"] === ":tag/cast");
  return cast
    .sort(byNumber)
    .map((each) => <div key={each.id}>{`${each["int-id"]} - ${resourceName(each)}`}</div>);
}

export const CastCell = ({ ids, numbers }: OfResources & { readonly numbers: string | undefined }) =>
  numbers ? (
    <Tooltip label={<CastNames ids={ids} />} wrap>
      <span title="">{numbers}</span>
    </Tooltip>
  ) : null;

export type Warning = {
  readonly message: string;
  readonly isError?: boolean;
  /** The resources to list under the message. */
  readonly ids?: readonly ParagraphId[];
};

export function WarningText({ message, ids }: Warning) {
  const { text } = useApp();
  const tags = useQuery(":production/ordered-tags");
  const resources = useResources(ids).toSorted(byNumber);
  const tagOf = (resource: Resource) => tags.find(({ id }) => id === resource["tag-id"]);
  const lines = [...tags, undefined].flatMap((tag) => {
    const numbers = resources.filter((each) => tagOf(each) === tag).map((each) => each["int-id"]);
    return numbers.length > 0
      ? `${tag ? tagName(text, tag) : text("schedule/resources", "Resources")} ${numbers.join(", ")}`
      : [];
  });
  return (
    <div>
      {message}
      <ul className="schedule-warning-list">
        {lines.map((line) => (
          <li key={line}>{line}</li>
        ))}
      </ul>
    </div>
  );
}

export const WarningDot = ({ warning }: { readonly warning: Warning | undefined }) =>
  warning ? (
    <Tooltip label={<WarningText {...warning} />} placement=":bottom" wrap noDelay>
      <span
        role="img"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the focus shows its text
        tabIndex={0}
        aria-label={warning.message}
        // Not that of its cell.
        title=""
        className={classes("schedule-dot is-warning", warning.isError ? "bg-red-60" : "bg-yellow-60")}
      />
    </Tooltip>
  ) : null;
