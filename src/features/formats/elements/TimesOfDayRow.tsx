import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { SettingRow } from "@client/ui/displays/SettingRow";
import { ShownTextArea } from "@client/ui/inputs/ShownInput";
import { lookup } from "@model/data";
import { scriptWords } from "@model/document/script-words";
import { timesOfDayIn } from "@model/formats/format-values";
import { useState } from "react";
import { useFormat } from "../use-format";

export function TimesOfDayRow() {
  const { text } = useApp();
  const { format, disabled, change } = useFormat();
  const [typed, setTyped] = useState<string>();
  const stored = lookup(format.elements, ":scene")?.["times-of-day"];
  const save = (times: readonly string[] | null) => change([[":elements", ":scene", ":times-of-day"], times]);
  const usual = scriptWords[useQuery(":document/script-language")].times.split("|");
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
        value={typed ?? (stored ?? usual).join("\n")}
        onChange={({ target }) => setTyped(target.value)}
        // Saves before the dialog closes.
        onKeyDown={({ key, currentTarget }) => key === "Escape" && currentTarget.blur()}
        onBlur={() => {
          if (typed !== undefined) save(timesOfDayIn(typed, usual));
          setTyped(undefined);
        }}
      />
    </SettingRow>
  );
}
