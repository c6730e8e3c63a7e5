import { errorNotice } from "@client/core/errors/error-notice";
import { type AppEvent, event, handle } from "@client/core/loop/events";
import { setAt } from "@client/core/state/set-at";
import type { State } from "@client/core/state/state";
import { locale as interfaceLocale } from "@client/core/views/time-text";
import { languageTag } from "@model/spelling/dictionaries";
import { chosenDictionary, wrongDictionaryPath } from "./state";

declare module "@client/core/loop/events" {
  interface Events {
    ":spellcheck/toggle": { readonly "enable?"?: boolean };
    /** A locale, or `ADD_DICTIONARY`. */
    ":spellcheck/select-language": { readonly dict: string };
    ":spellcheck/list-dicts": null;
    ":spellcheck/add-dict": { readonly locale: string };
    /** The open draft isn't checked in this language any more. */
    ":spellcheck/disable-wrong-language": null;
  }
}

export const ADD_DICTIONARY = "add-dict";
export const ADDING_FLAG = ":spellcheck/adding-dict?";

export function languageName(locale: string): string {
  try {
    const names = new Intl.DisplayNames([interfaceLocale()], {
      type: "language",
      languageDisplay: "standard",
    });
    const name = names.of(languageTag(locale)) ?? locale;
    return name.charAt(0).toUpperCase() + name.slice(1);
  } catch {
    return locale; // a setting that is no language tag
  }
}

const setSpelling = (key: ":dict" | ":disabled?" | ":wrong-language?", v: unknown) =>
  event(":settings/set", { p: [":spelling", key], v });

const spellingSettings = (state: State) => state["current-account"]?.settings?.spelling;

/** The right language ends what only the wrong one had switched off. */
const chooseDictionary = (state: State, locale: string): readonly AppEvent[] => [
  setSpelling(":dict", locale),
  ...(spellingSettings(state)?.["wrong-language?"]
    ? [setSpelling(":disabled?", false), setSpelling(":wrong-language?", false)]
    : []),
];

// The check follows the settings by itself.
handle(":spellcheck/toggle", ({ state }, asked) => ({
  dispatch: [
    setSpelling(":disabled?", !asked?.["enable?"] && !spellingSettings(state)?.["disabled?"]),
    setSpelling(":wrong-language?", false),
  ],
}));

handle(":spellcheck/select-language", ({ state }, { dict }) => ({
  dispatch:
    dict === ADD_DICTIONARY
      ? [
          event(":settings/show-popover", { "close?": true }),
          event(":main-modal/open", { component: ":add-dictionary", "shadow?": true }),
        ]
      : chooseDictionary(state, dict),
}));

handle(":spellcheck/disable-wrong-language", ({ state, text }) => {
  if (spellingSettings(state)?.["disabled?"]) return;
  const notice = event(":notifications/show", {
    kind: ":warn",
    "contact-support?": true,
    message: text(
      "spellcheck/wrong-language",
      "We disabled spell checking for this text, because the wrong language is set. Please contact support if this is a mistake.",
    ),
    button: {
      label: text("spellcheck/change-language", "Change language"),
      event: event(":settings/show-popover", {}),
    },
  });
  const leaveOut = event(":settings/set", { p: wrongDictionaryPath(state), v: chosenDictionary(state) });
  return { dispatch: [leaveOut, setSpelling(":wrong-language?", true), notice] };
});

handle(":spellcheck/list-dicts", () => ({ spellchecker: [[":spellcheck/dicts", {}]] }));

handle(":spellcheck/dicts", (_, { dicts }) => ({
  "apply-ops": [setAt([":spelling", ":dicts"], dicts)],
}));

handle(":spellcheck/add-dict", (_, { locale }) => ({
  "dispatch-after": [event(":ui/toggle-on", { flag: ADDING_FLAG })],
  spellchecker: [[":spellcheck/add-dict", { locale }]],
}));

const added = event(":ui/toggle-off", { flag: ADDING_FLAG });

handle(":spellcheck/add-dict-success", ({ state, text }, { dicts, locale }) => {
  const message = text("spellcheck/dictionary-added", "Dictionary added!");
  return {
    dispatch: [
      added,
      event(":spellcheck/dicts", { dicts }),
      ...chooseDictionary(state, locale),
      ...(state.spelling?.["failed?"] && state.edit?.spellcheck ? [event(":spellcheck/init")] : []),
      event(":notifications/show", { "flash?": true, message, "disappear-after": 3000 }),
    ],
  };
});

handle(":spellcheck/add-dict-error", (_, { message }) => ({
  dispatch: [added, errorNotice(message)],
}));
