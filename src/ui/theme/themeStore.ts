import { createStore } from "zustand/vanilla";
import { reportError } from "@/core/errors/reportError";

export type Theme = "light" | "dark" | "system";

const THEME_KEY = "caisse-theme";

interface ThemeState {
  theme: Theme;
  setTheme: (theme: Theme) => void;
}

const isTheme = (value: unknown): value is Theme => value === "light" || value === "dark" || value === "system";

function getInitialTheme(): Theme {
  try {
    // oxlint-disable-next-line no-restricted-globals -- a storage that cannot be read is reported here, not passed over
    const stored = localStorage.getItem(THEME_KEY);
    return isTheme(stored) ? stored : "light";
  } catch (error) {
    reportError("themeStore:getInitialTheme", error);
    return "light";
  }
}

const systemDark = () => window.matchMedia("(prefers-color-scheme: dark)");

function applyTheme(theme: Theme) {
  document.documentElement.classList.toggle("dark", theme === "dark" || (theme === "system" && systemDark().matches));
}

/** Light or dark: the choice of this device. */
export const themeStore = createStore<ThemeState>()((set) => ({
  theme: getInitialTheme(),
  setTheme: (theme) => {
    // oxlint-disable-next-line no-restricted-globals -- the caller hears of a choice that could not be kept
    localStorage.setItem(THEME_KEY, theme);
    applyTheme(theme);
    set({ theme });
  },
}));

applyTheme(themeStore.getState().theme);
systemDark().addEventListener("change", () => {
  const { theme } = themeStore.getState();
  if (theme === "system") applyTheme(theme);
});
