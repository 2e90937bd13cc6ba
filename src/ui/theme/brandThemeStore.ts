import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";
import { getClient } from "@/core/http/client";
import { withStart } from "@/core/lib/edits";
import { asRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { applyBrandTheme, type BrandTheme, DEFAULT_BRAND_THEME, normalizeBrandTheme } from "./brandTheme";

const CACHE_KEY = "caisse-brand-theme";
const URL = "/api/admin/brand-theme";

interface BrandThemeState {
  theme: BrandTheme;
  load: () => Promise<void>;
  /** What the server says that holds now. */
  receive: (theme: unknown) => void;
  /** Shown at once; false when the server refused it and the earlier look came back. */
  save: (changes: Partial<BrandTheme>) => Promise<boolean>;
}

function readCache(): BrandTheme {
  const text = storage.get(CACHE_KEY);
  if (text === null) return DEFAULT_BRAND_THEME;

  try {
    return normalizeBrandTheme(JSON.parse(text));
  } catch (error) {
    reportError("brandThemeStore:readCache", error);
    return DEFAULT_BRAND_THEME;
  }
}

function writeCache(theme: BrandTheme) {
  if (!storage.setJson(CACHE_KEY, theme))
    reportError("brandThemeStore:writeCache", new Error("The device's storage refused the brand theme"));
}

const themeOf = (answer: { data: unknown }): BrandTheme =>
  normalizeBrandTheme(asRecord(asRecord(answer.data).data).theme);

/** The restaurant's colours and corners, as last known on this device. */
export const brandThemeStore = createStore<BrandThemeState>()((set, get) => {
  const show = (theme: BrandTheme) => {
    applyBrandTheme(theme);
    set({ theme });
  };

  // An answer that was overtaken by a later choice must not put the earlier colours back.
  let latest = 0;

  const keep = (theme: BrandTheme) => {
    writeCache(theme);
    show(theme);
  };

  return {
    theme: readCache(),
    load: async () => {
      const request = ++latest;

      try {
        const theme = themeOf(await getClient().get(URL));
        if (request === latest) keep(theme);
      } catch (error) {
        reportError("brandThemeStore:load", error);
      }
    },
    receive: (theme) => {
      latest += 1;
      keep(normalizeBrandTheme(theme));
    },
    save: async (changes) => {
      const request = ++latest;
      const before = get().theme;
      const chosen = { ...before, ...changes };
      show(chosen);

      try {
        const stored = themeOf(await getClient().put(URL, withStart(chosen, before)));
        if (request === latest) keep(stored);
        return true;
      } catch (error) {
        reportError("brandThemeStore:save", error);
        if (request === latest) show(before);
        return false;
      }
    },
  };
});
