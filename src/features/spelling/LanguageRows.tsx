import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { SwitchRow } from "@client/shell/bars/QuickPreferences";
import { SettingRow, SettingSwitch } from "@client/ui/displays/SettingRow";
import { Select } from "@client/ui/pickers/Select";
import { DEFAULT_LOCALE } from "@model/spelling/dictionaries";
import { useEffect } from "react";
import { ADD_DICTIONARY, languageName } from "./languages";

function useRows() {
  const { dispatch, text } = useApp();
  return {
    spellcheck: {
      label: text("settings/spellcheck", "Spellcheck"),
      on: !useQuery(":spellcheck/disabled?"),
      onClick: () => dispatch(event(":spellcheck/toggle")),
    },
    language: text("settings/language", "Language"),
  };
}

function LanguageSelect({ label }: { readonly label: string }) {
  const { dispatch, text } = useApp();
  const chosen = useQuery(":spellcheck/dict");
  // The choice may have been made on a device that has more than this one.
  const locales = new Set([DEFAULT_LOCALE, ...(useQuery(":spellcheck/dicts") ?? []), chosen]);
  useEffect(() => dispatch(event(":spellcheck/list-dicts")), [dispatch]);
  return (
    <Select
      aria-label={label}
      align=":right"
      activeValue={chosen}
      entries={[
        ...Array.from(locales, (value) => ({ value, label: languageName(value) })),
        { value: ADD_DICTIONARY, label: text("spellcheck/add-language", "Add new language...") },
      ]}
      onSelect={({ value }) => dispatch(event(":spellcheck/select-language", { dict: String(value) }))}
    />
  );
}

export function QuickRows() {
  const { spellcheck, language } = useRows();
  return (
    <>
      <SwitchRow {...spellcheck} />
      <div className="preference">
        {language}
        <LanguageSelect label={language} />
      </div>
    </>
  );
}

export function SettingsRows() {
  const { spellcheck, language } = useRows();
  return (
    <>
      <SettingSwitch {...spellcheck} />
      <SettingRow label={language}>
        <LanguageSelect label={language} />
      </SettingRow>
    </>
  );
}
