// The button that shows a hunk's decision, and the two menus behind it.
import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { Icon, type IconId } from "@client/ui/icons/Icon";
import { Menu } from "@client/ui/overlays/Menu";
import { MenuButton } from "@client/ui/overlays/MenuButton";
import { type Flag, useOpen } from "@client/ui/overlays/open-flag";
import { classes } from "@client/ui/styles/colors";
import type { MergeAction } from "@model/merge/decisions";
import { type KeyboardEvent, useEffect, useRef } from "react";
import { decisionsFor, type ReviewedHunk } from "../flow/review";
import { useHunkName } from "./HunkWords";
import { useSplit } from "./use-split";

type Text = ReturnType<typeof useApp>["text"];

/** A word with its icon. The tone is a class that gives the colours. */
export type Verdict = {
  readonly label: string;
  readonly tone: "is-kept" | "is-dropped" | "is-option" | "is-open" | "is-conflict";
};

const icons: Readonly<Record<Verdict["tone"], IconId>> = {
  "is-kept": ":ui/check",
  "is-dropped": ":ui/close",
  "is-option": ":elements/alternate",
  "is-open": ":phosphor/question-mark",
  "is-conflict": ":phosphor/exclamation-mark",
};

export const VerdictIcon = ({ tone, size = 16 }: Pick<Verdict, "tone"> & { readonly size?: number }) => (
  <span className={classes("verdict-icon", tone)}>
    <Icon icon={icons[tone]} size={size} noColor />
  </span>
);

export function verdictOf(
  text: Text,
  { action, "conflict?": isConflict }: Pick<ReviewedHunk, "action" | "conflict?">,
): Verdict {
  switch (action) {
    case ":keep":
      return {
        tone: "is-kept",
        label: isConflict
          ? text("merge/accept-alt-discard-main", "Accept Alt, Discard Main")
          : text("merge/accept", "Accept"),
      };
    case ":drop":
      return {
        tone: "is-dropped",
        label: isConflict
          ? text("merge/discard-alt-keep-main", "Discard Alt, Keep Main")
          : text("merge/discard", "Discard"),
      };
    case ":alt":
      return {
        tone: "is-option",
        label: isConflict
          ? text("merge/opt-alt-keep-main", "Option Alt, Keep Main")
          : text("merge/keep-opt", "Keep as Option"),
      };
    case ":alt-master":
      return { tone: "is-kept", label: text("merge/accept-alt-opt-main", "Accept Alt, Option Main") };
    default:
      return isConflict
        ? { tone: "is-conflict", label: text("merge/conflict", "Conflict") }
        : { tone: "is-open", label: text("merge/needs-review", "Needs review") };
  }
}

/** What each action does with the two sides of a conflict, in the order of the menu. */
export function conflictSides(
  text: Text,
): ReadonlyMap<MergeAction, readonly [main: Verdict, branch: Verdict]> {
  const useAlt: Verdict = { tone: "is-kept", label: text("merge/use-alt", "Use Alt") };
  const useMain: Verdict = { tone: "is-kept", label: text("merge/use-main", "Use Main") };
  return new Map([
    [":keep", [{ tone: "is-dropped", label: text("merge/discard-main", "Discard Main") }, useAlt]],
    [
      ":alt-master",
      [{ tone: "is-option", label: text("merge/keep-main-opt", "Keep Main as Option") }, useAlt],
    ],
    [":alt", [useMain, { tone: "is-option", label: text("merge/keep-alt-opt", "Keep Alt as Option") }]],
    [":drop", [useMain, { tone: "is-dropped", label: text("merge/discard-alt", "Discard Alt") }]],
  ]);
}

type MenuProps = { readonly hunk: ReviewedHunk; readonly flag: Flag };

function useDeciding({ hunk, flag }: MenuProps) {
  const { dispatch } = useApp();
  const comparison = useQuery(":merge/review")?.comparison;
  const decisions = (action: MergeAction | null) =>
    comparison && decisionsFor(comparison, hunk["paragraph-ids"], action);
  return {
    hasOptions: !hunk["single?"] && !hunk["paragraph-ids"].some((id) => comparison?.contested.has(id)),
    choose(action: MergeAction | null) {
      dispatch(event(":ui/toggle-off", { flag }));
      if (comparison) dispatch(event(":merge/decide", { decisions: decisions(action)! }));
    },
    preview: (action: MergeAction | null) =>
      dispatch(event(":merge/preview-decisions", { decisions: (action && decisions(action)) ?? null })),
  };
}

function ChangeMenu(props: MenuProps) {
  const { text } = useApp();
  const { choose } = useDeciding(props);
  const items = [
    {
      label: text("merge/accept", "Accept"),
      icon: icons["is-kept"],
      "icon-color": ":green-60",
      "on-click": () => choose(":keep"),
    },
    {
      label: text("merge/discard", "Discard"),
      icon: icons["is-dropped"],
      "icon-color": ":gray-60",
      "on-click": () => choose(":drop"),
    },
    {
      label: text("merge/needs-review-entry", "Needs Review"),
      icon: icons["is-open"],
      "icon-color": ":yellow-60",
      "on-click": () => choose(null),
    },
  ] as const;
  return <Menu items={items} shadowEvent={event(":ui/toggle-off", { flag: props.flag })} />;
}

function moveFocus(key: KeyboardEvent): void {
  if (key.key !== "ArrowDown" && key.key !== "ArrowUp") return;
  key.preventDefault();
  key.stopPropagation();
  const rows = [...key.currentTarget.querySelectorAll("button")];
  const at = rows.findIndex((row) => row.matches(":focus"));
  rows.at(key.key === "ArrowDown" ? (at + 1) % rows.length : Math.max(at, 0) - 1)?.focus();
}

function ConflictMenu(props: MenuProps) {
  const { dispatch, text } = useApp();
  const { choose, preview, hasOptions } = useDeciding(props);
  const menu = useRef<HTMLDivElement>(null);
  const choices = [...conflictSides(text)].filter(
    ([action]) => hasOptions || action === ":keep" || action === ":drop",
  );
  useEffect(() => {
    // The popover has its place by then.
    const frame = requestAnimationFrame(() => menu.current?.focus({ preventScroll: true }));
    return () => {
      cancelAnimationFrame(frame);
      dispatch(event(":merge/preview-decisions", { decisions: null }));
    };
  }, [dispatch]);
  return (
    <div
      ref={menu}
      role="menu"
      tabIndex={-1}
      aria-label={text("merge/conflict", "Conflict")}
      className="conflict-menu"
      onKeyDown={moveFocus}
    >
      {choices.map(([action, [main, branch]]) => (
        <button
          key={action}
          type="button"
          role="menuitem"
          aria-label={`${main.label}, ${branch.label}`}
          onClick={() => choose(action)}
          onFocus={() => preview(action)}
          onPointerEnter={() => preview(action)}
          onPointerLeave={() => preview(null)}
        >
          <span>
            {main.label}
            <VerdictIcon tone={main.tone} />
          </span>
          <span>
            <VerdictIcon tone={branch.tone} />
            {branch.label}
          </span>
        </button>
      ))}
    </div>
  );
}

export const decisionFlag = (place: "list" | "sheet", hunk: ReviewedHunk): Flag => [
  ":merge/decision-menu",
  place,
  hunk["first-paragraph-id"],
];

/** So many letters tell by ear which change it is. */
const MOST_SPOKEN = 80;

export function DecisionButton({
  hunk,
  place,
}: {
  readonly hunk: ReviewedHunk;
  readonly place: "list" | "sheet";
}) {
  const { dispatch, text } = useApp();
  const { label, tone } = verdictOf(text, hunk);
  const flag = decisionFlag(place, hunk);
  const isSplit = useSplit();
  const side = place === "list" ? "left" : isSplit || hunk["conflict?"] ? "center" : "right";
  const Choices = hunk["conflict?"] ? ConflictMenu : ChangeMenu;
  const button = (
    <button
      type="button"
      className={classes("decision-button", tone, !hunk["seen?"] && "is-unread")}
      disabled={!useQuery(":write-access?")}
      aria-label={[label, useHunkName(hunk).slice(0, MOST_SPOKEN)].filter(Boolean).join(": ")}
      aria-haspopup="menu"
      aria-expanded={useOpen(flag)}
      onClick={() => dispatch(event(":ui/toggle", { flag }))}
    >
      <VerdictIcon tone={tone} size={14} />
    </button>
  );
  return (
    <MenuButton
      button={button}
      popoverFlag={flag}
      anchorCorner={`bottom ${side}`}
      menuCorner={`top ${side}`}
      autoFlip
      rawElement={<Choices hunk={hunk} flag={flag} />}
    />
  );
}
