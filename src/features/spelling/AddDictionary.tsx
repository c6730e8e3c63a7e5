import { event } from "@client/core/loop/events";
import { useApp, useQuery } from "@client/core/views/view";
import { PrimaryButton } from "@client/ui/buttons/buttons";
import { DialogHeader } from "@client/ui/overlays/DialogHeader";
import { useOpen } from "@client/ui/overlays/open-flag";
import { DEFAULT_LOCALE, dictionaryPackages } from "@model/spelling/dictionaries";
import { useState } from "react";
import { ADDING_FLAG, languageName } from "./languages";

const offered = () =>
  [...dictionaryPackages.keys()]
    .filter((locale) => locale !== DEFAULT_LOCALE)
    .map((locale) => ({ locale, name: languageName(locale) }))
    .sort((a, b) => a.name.localeCompare(b.name));

export function AddDictionary() {
  const { text } = useApp();
  const [chosen, setChosen] = useState("");
  const isInstalled = useQuery(":spellcheck/dicts")?.includes(chosen);
  const isAdding = useOpen(ADDING_FLAG);
  return (
    <div className="dialog-card">
      <DialogHeader
        title={text("spellcheck/add-languages", "Add new languages")}
        close={event(":main-modal/close")}
      />
      <div className="flex-c gap2">
        <select
          className="dictionary-choice"
          aria-label={text("settings/language", "Language")}
          value={chosen}
          onChange={({ target }) => setChosen(target.value)}
        >
          <option value="">{text("spellcheck/choose-language", "Choose language...")}</option>
          {offered().map(({ locale, name }) => (
            <option key={locale} value={locale}>
              {name}
            </option>
          ))}
        </select>
        <PrimaryButton
          disabled={chosen === ""}
          loading={isAdding}
          onClick={event(":spellcheck/add-dict", { locale: chosen })}
        >
          {isInstalled ? text("redownload", "Redownload") : text("add", "Add")}
        </PrimaryButton>
      </div>
      <p className="f8 muted" style={{ visibility: isAdding ? "visible" : "hidden" }}>
        {text(
          "spellcheck/warn-slow-download",
          "Please hold on, this might take a while depending on your connection...",
        )}
      </p>
    </div>
  );
}
