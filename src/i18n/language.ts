import { storage } from "@/core/lib/storage";

export interface Language {
  code: string;
  label: string;
  flag: string;
}

const FRENCH: Language = { code: "fr", label: "Français", flag: "🇫🇷" };

export const LANGUAGES: readonly Language[] = [
  FRENCH,
  { code: "en", label: "English", flag: "🇬🇧" },
  { code: "ar", label: "العربية", flag: "🇸🇦" },
  { code: "es", label: "Español", flag: "🇪🇸" },
];

export const getLanguage = (tag?: string | null): Language => {
  const code = (tag ?? "fr").split("-")[0];
  return LANGUAGES.find((language) => language.code === code) ?? FRENCH;
};

const LANGUAGE_KEY = "caisse-language";
const FALLBACK = "fr";

type Dictionary = Readonly<Record<string, string>>;

let language = storage.get(LANGUAGE_KEY) ?? FALLBACK;
let lastAsked = language;
let english: Dictionary | null = null;
const listeners = new Set<(code: string) => void>();

/** Texts are English or French whatever the language: that is what a screen reader has to pronounce. */
const describePage = (code: string) => {
  if (typeof document === "undefined") return;
  document.documentElement.dir = code === "ar" ? "rtl" : "ltr";
  document.documentElement.lang = code === "en" ? "en" : "fr";
};

describePage(language);

/** The French-to-English texts are a chunk of their own: a till that speaks French does not wait for them. */
async function loadDictionary(code: string): Promise<void> {
  if (code !== "en" || english) return;
  english = (await import("./en")).englishTexts;
}

/** The interface language: which one is in force, how it changes, and who hears of it. */
export const i18n = {
  get language(): string {
    return language;
  },
  /** To be awaited before something is written in a language, such as the first screen: it would be French. */
  ready: (code = language): Promise<void> => loadDictionary(code),
  /** Fails when the texts cannot be fetched: the language in force then stays. */
  async changeLanguage(code: string): Promise<void> {
    lastAsked = code;
    await loadDictionary(code);
    // A quicker choice made while the texts were on their way wins.
    if (lastAsked !== code) return;

    language = code;
    storage.set(LANGUAGE_KEY, code);
    describePage(code);
    for (const listener of listeners) listener(code);
  },
  onLanguageChanged(listener: (code: string) => void): () => void {
    listeners.add(listener);
    return () => listeners.delete(listener);
  },
};

/** What `write` says at once is in this language, whatever the screens speak: a guest's paper has its own. */
export function inLanguage<T>(code: "fr" | "en", write: () => T): T {
  const shown = language;
  language = code;

  try {
    return write();
  } finally {
    language = shown;
  }
}

/** The English text for a French one, when English is in force and the dictionary holds it. */
export const lookUp = (french: string): string | undefined =>
  language === "en" && english && Object.hasOwn(english, french) ? english[french] : undefined;
