// The words by which a script says what it is, in each language. What reads a script knows those of all languages; what
// writes into it takes those of its own (`script-language.ts`). A further language is a further row.

type TimeClass = ":night" | ":morning" | ":evening" | ":sunrise" | ":sunset";

/** Lists have a "|" between their words. */
type Row = {
  /** Its most frequent small words. */
  readonly common: string;
  /** Patterns, in small letters. */
  readonly inside: string;
  readonly outside: string;
  /** How a heading begins, as far as it isn't as in English. What is offered in English follows in every language. */
  readonly markers: string;
  /** Day, night, and whatever else is offered. No word that may also be a place. */
  readonly times: string;
  /** Patterns, in small letters without accents. */
  readonly classes: Readonly<Record<TimeClass, string>>;
  readonly transitions: string;
  /** Where a speech goes on overleaf, who goes on speaking, and a scene that goes on. */
  readonly more: string;
  readonly contd: string;
  readonly continued: string;
  /** What stands behind a name. */
  readonly extensions: string;
  readonly quotes: readonly [opening: string, closing: string];
  /** Their full stop ends no sentence. */
  readonly abbreviations: string;
  /** What stays small within a name, as in "House of Cards". An article does only behind one of the others. */
  readonly joints: string;
  readonly articles: string;
  /** The same with an apostrophe behind it, as in "Chambre d'Hôtel". Elsewhere "d'" is part of a name. */
  readonly elisions: readonly [inPersons: string, inPlaces: string];
};

export const scriptWords = {
  en: {
    common: "the|and|is|of|to|you|he|she|it|with|her|his|that|on|at|for|what|not",
    inside: "int",
    outside: "ext",
    markers: "INT. |EXT. |INT./EXT. |I/E. ",
    times:
      "DAY|NIGHT|AFTERNOON|MORNING|EVENING|LATER|MOMENTS LATER|CONTINUOUS|SAME TIME|THE NEXT DAY|SUNRISE|SUNDOWN|SAME|SOON AFTER|LATE NIGHT|LATE AFTERNOON|DAWN|DUSK|SUNSET|NOON|NEXT DAY|NEXT MORNING|THE NEXT MORNING|MAGIC HOUR",
    classes: {
      ":night": "night",
      ":morning": "morning",
      ":evening": "evening",
      ":sunrise": "sunrise|dawn",
      ":sunset": "sunset|sundown|golden hour|magic hour|dusk",
    },
    transitions:
      "CUT TO:|FADE IN:|FADE OUT.|FADE TO:|DISSOLVE TO:|BACK TO:|MATCH CUT TO:|JUMP CUT TO:|HARD CUT TO:|FADE TO BLACK.",
    more: "MORE",
    contd: "CONT'D",
    continued: "CONTINUED",
    extensions: "(V.O.)|(O.S.)|(O.C.)|(CONT'D)",
    quotes: ["“", "”"],
    abbreviations: "mr|mrs|ms|dr|st|prof|vs|sgt|capt|lt|rev|jr|etc",
    joints: "of|and|in|at|on|to|for|the",
    articles: "the",
    elisions: ["", ""],
  },
  fr: {
    common: "le|la|les|et|est|un|une|des|dans|pas|du|il|elle|vous|je|tu|ne|sur|que|qui|en|au",
    inside: "int",
    outside: "ext",
    markers: "",
    times:
      "JOUR|NUIT|MATIN|APRÈS-MIDI|SOIR|PLUS TARD|CONTINU|AUBE|CRÉPUSCULE|LEVER DU SOLEIL|COUCHER DU SOLEIL|MÊME MOMENT|LE LENDEMAIN|MIDI|MINUIT",
    classes: {
      ":night": "nuit|minuit",
      ":morning": "matin|matinee",
      ":evening": "soir|soiree",
      ":sunrise": "aube|lever d[ue] soleil",
      ":sunset": "crepuscule|coucher d[ue] soleil",
    },
    transitions:
      "COUPE SUR :|COUPE FRANCHE :|FONDU ENCHAÎNÉ :|FONDU AU NOIR.|FONDU AU BLANC.|OUVERTURE EN FONDU :|FERMETURE EN FONDU.|RETOUR À :",
    more: "À SUIVRE",
    contd: "SUITE",
    continued: "SUITE",
    extensions: "(V.O.)|(OFF)|(SUITE)",
    quotes: ["« ", " »"],
    abbreviations: "mgr",
    joints: "de|du|des|à|au|aux|et|en",
    articles: "la|le|les",
    elisions: ["d", "d"],
  },
  de: {
    common: "der|die|das|und|ist|nicht|ein|eine|er|sie|ich|du|es|zu|mit|den|im|sich|auf|was",
    inside: "innen",
    outside: "au(?:ss|ß)en",
    markers: "INNEN. |AUSSEN. |INNEN/AUSSEN. ",
    times:
      "TAG|NACHT|MORGEN|VORMITTAG|MITTAG|NACHMITTAG|ABEND|SPÄTER|KURZ DARAUF|GLEICHZEITIG|MORGENDÄMMERUNG|ABENDDÄMMERUNG|DÄMMERUNG|SONNENAUFGANG|SONNENUNTERGANG|MITTERNACHT|AM NÄCHSTEN TAG|AM NÄCHSTEN MORGEN",
    classes: {
      ":night": "nachts?|mitternacht",
      ":morning": "morgens?",
      ":evening": "abends?",
      ":sunrise": "morgendammerung|morgengrauen|sonnenaufgang",
      ":sunset": "(?:abend)?dammerung|sonnenuntergang",
    },
    transitions:
      "SCHNITT AUF:|SCHNITT ZU:|AUFBLENDE:|ABBLENDE.|ÜBERBLENDUNG AUF:|ÜBERBLENDUNG ZU:|BLENDE AUF:|ZURÜCK ZU:|SCHWARZBLENDE.",
    more: "WEITER",
    contd: "FORTS.",
    continued: "FORTSETZUNG",
    extensions: "(V.O.)|(OFF)|(FORTS.)",
    quotes: ["„", "“"],
    abbreviations: "hr|fr|nr|bzw|ca|usw|evtl|str",
    joints: "am|an|auf|im|in|zum|zur|und|von|vom|des|der",
    articles: "der|dem|den",
    elisions: ["", ""],
  },
  es: {
    common: "el|la|los|las|y|en|es|un|una|no|que|se|del|por|con|su|lo|pero|está",
    inside: "int",
    outside: "ext",
    markers: "",
    times:
      "DÍA|NOCHE|MAÑANA|TARDE|MEDIODÍA|MÁS TARDE|CONTINUO|AMANECER|ATARDECER|ANOCHECER|MADRUGADA|MEDIANOCHE|MOMENTOS DESPUÉS|AL DÍA SIGUIENTE",
    classes: {
      ":night": "noche|medianoche|madrugada",
      ":morning": "manana",
      ":evening": "anochecer",
      ":sunrise": "amanecer|alba",
      ":sunset": "atardecer|crepusculo|ocaso",
    },
    transitions:
      "CORTE A:|FUNDIDO A:|FUNDIDO A NEGRO.|FUNDE A:|FUNDE A NEGRO.|FUNDIDO DE APERTURA:|DISOLVENCIA A:|ENCADENADO A:|VUELTA A:",
    more: "MÁS",
    contd: "CONT.",
    continued: "CONTINÚA",
    extensions: "(V.O.)|(OFF)|(CONT.)",
    quotes: ["“", "”"],
    abbreviations: "sr|sra|srta|dra|ud|uds",
    joints: "de|del|y|en",
    articles: "la|las|los|el",
    elisions: ["", ""],
  },
  it: {
    common: "il|la|le|e|è|un|una|di|che|non|in|si|del|per|con|lo|gli|sono|ho|i",
    inside: "int",
    outside: "est",
    markers: "INT. |EST. |INT./EST. ",
    times:
      "GIORNO|NOTTE|MATTINA|MATTINO|POMERIGGIO|SERA|PIÙ TARDI|POCO DOPO|CONTINUO|ALBA|TRAMONTO|CREPUSCOLO|MEZZOGIORNO|MEZZANOTTE|IL GIORNO DOPO",
    classes: {
      ":night": "notte|mezzanotte",
      ":morning": "mattin[ao]",
      ":evening": "sera",
      ":sunrise": "alba",
      ":sunset": "tramonto|crepuscolo",
    },
    transitions:
      "STACCO SU:|STACCO A:|TAGLIO A:|DISSOLVENZA SU:|DISSOLVENZA A NERO.|DISSOLVENZA IN APERTURA:|DISSOLVENZA INCROCIATA:|RITORNO A:",
    more: "SEGUE",
    contd: "CONT.",
    continued: "CONTINUA",
    extensions: "(V.O.)|(F.C.)|(CONT.)",
    quotes: ["“", "”"],
    abbreviations: "sig|dott|avv|ing|ecc",
    joints: "di|del|dello|della|dei|degli|delle|alla",
    articles: "",
    // "Tony D'Angelo" is so called.
    elisions: ["dell|all", "d|dell|all"],
  },
  // Its small words have letters of their own, by which `case-language.ts` knows it.
  tr: {
    common: "",
    inside: "(?:i\u0307?|ı)[çc]",
    outside: "d[ıi][şs]",
    markers: "İÇ. |DIŞ. |İÇ./DIŞ. ",
    times:
      "GÜN|GECE|SABAH|ÖĞLE|ÖĞLEDEN SONRA|AKŞAM|DAHA SONRA|DEVAM|ŞAFAK|GÜN DOĞUMU|GÜN BATIMI|ALACAKARANLIK|GECE YARISI|AYNI ANDA|ERTESİ GÜN|ERTESİ SABAH",
    classes: {
      ":night": "gece",
      ":morning": "sabah",
      ":evening": "aksam",
      ":sunrise": "safak|gun dogumu",
      ":sunset": "gun batimi|alacakaranlik",
    },
    transitions: "KESME:|AÇILMA:|KARARMA.|ZİNCİRLEME:|GERİ DÖNÜŞ:",
    more: "DEVAMI VAR",
    contd: "DEVAM",
    continued: "DEVAM",
    extensions: "(V.O.)|(DIŞ SES)|(DEVAM)",
    quotes: ["“", "”"],
    abbreviations: "av|vb",
    joints: "ve|ile",
    articles: "",
    elisions: ["", ""],
  },
} as const satisfies Readonly<Record<string, Row>>;

export type ScriptLanguage = keyof typeof scriptWords;

type ListName = { [Key in keyof Row]: Row[Key] extends string ? Key : never }[keyof Row];

const { en, ...others } = scriptWords;

const joined = (rows: readonly Row[], name: ListName): string =>
  [...new Set(rows.flatMap((row) => row[name] || []))].join("|");

/** What the rows have of one kind, for a list or a pattern. */
export const inAllLanguages = (name: ListName): string => joined([en, ...Object.values(others)], name);

/** What words are compared by: capitals are often typed without accents. */
export const wordKey = (words: string): string =>
  words
    .normalize("NFD")
    .replace(/\p{M}/gu, "")
    .toLowerCase()
    .replaceAll("ı", "i")
    .replace(/\s+/g, " ")
    .trim();

export const wordKeys = (list: string): ReadonlySet<string> => new Set(list.split("|").map(wordKey));

const withoutSign = (text: string): string => text.replace(/(?<!\s)\s*[:.]$/, "");

const transitions = wordKeys(joined(Object.values(others), "transitions").replace(/\s*[:.](?=\||$)/g, ""));

/** Whether a line is a transition of another language than English, whose have rules of their own. */
export const isForeignTransition = (line: string): boolean => transitions.has(wordKey(withoutSign(line)));
