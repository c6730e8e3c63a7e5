/*
 * Edits the scene headings' times of day as text with one entry per line. The list stored in the
 * format is shown if there is one, else the usual list for the script's language. Typing stays
 * local in `useTyped` until the field loses focus, and only then is the format changed.
 */
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { ShownTextArea } from "@client/ui/inputs/ShownInput";
import { useTyped } from "@client/ui/inputs/use-typed";
import { lookup } from "@model/data";
import { scriptWords } from "@model/document/script-words";
import { timesOfDayIn } from "@model/formats/format-values";
import { useFormat } from "../use-format";

export function TimesOfDayRow() {
  const { text } = useApp();
  const { format, disabled, change } = useFormat();
  const stored = lookup(format.elements, ":scene")?.["times-of-day"];
  // Null is what the reset link sends to give up the stored list.
  const save = (times: readonly string[] | null) => change([[":elements", ":scene", ":times-of-day"], times]);
  // The words come as one string split at the bars: "a|b" becomes two lines in the field.
  const usual = scriptWords[useQuery(":document/script-language")].times.split("|");
  const shown = (stored ?? usual).join("\n");
  const { typed, setTyped, handOver } = useTyped(shown);
  const label = text("format/times-of-day", "Times of day");
  return (
    <SettingRow label={label} description={text("format.times-of-day/one-per-line", "Add one per line")}>
      {stored && (
        <LinkButton fontSize="f7" disabled={disabled} onClick={() => save(null)}>
          {text("format/reset-defaults", "Reset defaults")}
        </LinkButton>
      )}
      <ShownTextArea
        aria-label={label}
        className="field times-of-day"
        rows={5}
        spellCheck={false}
        disabled={disabled}
        value={typed ?? shown}
        onChange={({ target }) => setTyped(target.value)}
        // Saves before the dialog closes.
        onKeyDown={({ key, currentTarget }) => key === "Escape" && currentTarget.blur()}
        onBlur={(left) => {
          // Undefined means there is nothing to save, so the format stays untouched.
          const times = handOver(left);
          if (times !== undefined) save(timesOfDayIn(times, usual));
        }}
      />
    </SettingRow>
  );
}
