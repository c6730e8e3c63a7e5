import { type AppEvent, event } from "@client/core/loop/events";
import type { TitlePageInfo } from "@client/core/records/script-records";
import { useMayChangeScript } from "@client/core/views/use-may";
import { useApp } from "@client/core/views/view";
import { isOnlyAway } from "@client/core/window/leaving";
import { IconButton } from "@client/ui/buttons/IconButton";
import { ShownInput } from "@client/ui/inputs/ShownInput";
import type { TextFields } from "@features/desk/scripts/unsent-changes";
import { dict, getIn, type Path } from "@model/data";
import { type KeyboardEvent, useState } from "react";
import { useEditedScript } from "../use-script";

/** The script with its title page, and the ways to change them. */
export function useTitlePage() {
  const { dispatch } = useApp();
  const script = useEditedScript();
  const page: TitlePageInfo = script.info?.["title-page"] ?? {};
  const { id } = script;
  const save = (saving: AppEvent) => {
    dispatch(saving);
    dispatch(event(":undo/changed-beside", { what: ":title-page" }));
  };
  return {
    script,
    page,
    mayWrite: useMayChangeScript(),
    /** A text is saved with what stood there when its writer began. */
    saveField: (name: keyof TextFields, value: string, from: string) =>
      id &&
      save(
        event(":scripts/update-fields", {
          "script-id": id,
          fields: { [name]: value },
          "typed-from": { [name]: from },
        }),
      ),
    saveInfo: (path: Path, value: unknown, from?: string) =>
      id &&
      save(
        event(":scripts/update-info", {
          "script-id": id,
          overrides: dict([[path, value]]),
          "typed-from": dict(from === undefined ? [] : [[path, from]]),
        }),
      ),
  };
}

type InputProps = {
  readonly id?: string | undefined;
  readonly value: string | null | undefined;
  readonly placeholder: string;
  readonly className?: string;
  readonly onSave: (value: string, from: string) => void;
};

/** By Tab or Enter. Shift+Tab still leads to the buttons between two lines. */
function goToNextLine(pressed: KeyboardEvent<HTMLInputElement>): void {
  const { key, shiftKey, currentTarget } = pressed;
  if (!["Tab", "Enter"].includes(key) || shiftKey) return;
  const lines = currentTarget.closest(".title-body")?.querySelectorAll<HTMLInputElement>(".title-row input");
  const all = Array.from(lines ?? []);
  const next = all[all.indexOf(currentTarget) + 1];
  if (!next) return;
  pressed.preventDefault();
  // Not every browser gives a line the keyboard for being selected.
  next.focus();
  next.select();
}

/** A line that is edited where it stands and saved when it is left. */
export function TitleInput({ id, value, placeholder, className, onSave }: InputProps) {
  const mayWrite = useMayChangeScript();
  // Until the script is there, nobody knows whether it lacks the line.
  const isThere = Boolean(useEditedScript().id);
  const [typed, setTyped] = useState<{ readonly text: string; readonly from: string }>();
  return (
    <ShownInput
      id={id}
      className={className}
      aria-label={placeholder}
      placeholder={isThere ? placeholder : undefined}
      readOnly={!mayWrite}
      value={typed?.text ?? value ?? ""}
      // A default that looks like an empty line is written over like one.
      onFocus={({ target }) => {
        if (target.value === placeholder) target.select();
      }}
      onChange={({ target }) => setTyped({ text: target.value, from: typed?.from ?? value ?? "" })}
      onKeyDown={(pressed) => {
        const { key, currentTarget } = pressed;
        if (key === "Enter" || key === "Escape") currentTarget.blur();
        goToNextLine(pressed);
      }}
      onBlur={({ target }) => {
        const saved = typed?.text.trim() ?? "";
        if (typed && saved !== typed.from) onSave(saved, typed.from);
        setTyped(typed && isOnlyAway(target) ? { text: typed.text, from: saved } : undefined);
      }}
    />
  );
}

const styles = {
  "bold?": { icon: ":format/b", key: "format/bold", label: "Bold" },
  "italic?": { icon: ":format/i", key: "format/italic", label: "Italic" },
  "underline?": { icon: ":format/u", key: "format/underline", label: "Underline" },
} as const;

type StyleProps = {
  readonly style: keyof typeof styles;
  readonly path: Path;
  /** Not in a panel that does so by itself, and would close as the field hands over its text. */
  readonly keepFocus?: boolean;
};

/** Switches a flag at a path of the title page. */
export function StyleToggle({ style, path, keepFocus = true }: StyleProps) {
  const { text } = useApp();
  const { page, saveInfo } = useTitlePage();
  const isOn = Boolean(getIn(page, path));
  const { icon, key, label } = styles[style];
  return (
    <IconButton
      small
      keepFocus={keepFocus}
      size={16}
      icon={icon}
      active={isOn}
      aria-label={text(key, label)}
      onClick={() => saveInfo([":title-page", ...path], !isOn)}
    />
  );
}
