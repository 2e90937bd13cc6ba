import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from "vitest";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { applyBrandTheme, brandThemeCssVars, DEFAULT_BRAND_THEME, normalizeBrandTheme } from "./brandTheme";
import { brandThemeStore } from "./brandThemeStore";
import { themeStore } from "./themeStore";

const stylesheet = () => document.getElementById("brand-theme")?.textContent;

describe("the brand theme's colours and corners", () => {
  it.each([
    [
      { accent: " #17b26a ", primary: "red", radius: "huge" },
      { accent: "#17B26A", primary: null, radius: "default" },
    ],
    [
      { accent: "#123", primary: "#052e1c", radius: "sharp" },
      { accent: null, primary: "#052E1C", radius: "sharp" },
    ],
    [null, DEFAULT_BRAND_THEME],
  ])("reads %j", (value, expected) => expect(normalizeBrandTheme(value)).toEqual(expected));

  it("derives what stands on and beside the accent", () => {
    const green = brandThemeCssVars({ ...DEFAULT_BRAND_THEME, accent: "#17B26A" }).shared;
    expect(green).toMatchObject({
      "--color-action-foreground": "#04150D",
      "--color-action-strong": "#11804C",
      "--color-link": "#11804C",
      "--color-action-rgb": "23 178 106",
    });
    expect(brandThemeCssVars({ ...DEFAULT_BRAND_THEME, accent: "#2B73D1" }).shared["--color-action-foreground"]).toBe(
      "#FFFFFF",
    );
  });

  it("writes only what differs from the stylesheet", () => {
    applyBrandTheme({ ...DEFAULT_BRAND_THEME, primary: "#14213D" });
    expect(stylesheet()).toBe("html:root:not(.dark){--color-primary:#14213D;--color-primary-rgb:20 33 61}");
    applyBrandTheme({ ...DEFAULT_BRAND_THEME, radius: "sharp" });
    expect(stylesheet()).toBe("html:root,html:root.dark{--r-xs:2px;--r-sm:2px;--r-md:3px;--r-lg:4px;--r-xl:5px}");
    applyBrandTheme({ ...DEFAULT_BRAND_THEME, radius: "round" });
    expect(stylesheet()).toContain("--r-xs:10px;--r-sm:13px;--r-md:19px;--r-lg:22px;--r-xl:32px");
    applyBrandTheme(DEFAULT_BRAND_THEME);
    expect(stylesheet()).toBe("");
  });
});

describe("with the restaurant's server", () => {
  let server: BackEnd;

  const signIn = (role: "ADMIN" | "CASHIER") => {
    const id = server.addMember("bistro", `${role}@bistro.example.com`, role);
    const { sessions } = server.context;
    authStore
      .getState()
      .setAuth(
        sessions.open("bistro", sessions.accounts.get("bistro", id)),
        { id, email: "", name: role, role, restaurantId: "bistro" },
        "",
      );
  };

  beforeAll(async () => {
    server = await openPageOnBackEnd();
  });
  afterAll(() => server.dispose());
  afterEach(() => {
    authStore.getState().logout();
    vi.restoreAllMocks();
  });

  it("keeps a colour that the server took, and takes back one that it refused", async () => {
    vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response());
    signIn("ADMIN");
    const red = { ...DEFAULT_BRAND_THEME, accent: "#E04848" };
    expect(await brandThemeStore.getState().save(red)).toBe(true);
    expect(JSON.parse(localStorage.getItem("caisse-brand-theme") ?? "")).toEqual(red);

    signIn("CASHIER");
    const refused = brandThemeStore.getState().save({ ...red, accent: "#2B73D1" });
    expect(stylesheet()).toContain("--color-action:#2B73D1");
    expect(await refused).toBe(false);
    expect(stylesheet()).toContain("--color-action:#E04848");

    applyBrandTheme(DEFAULT_BRAND_THEME);
    brandThemeStore.setState({ theme: DEFAULT_BRAND_THEME });
    await brandThemeStore.getState().load();
    expect(brandThemeStore.getState().theme).toEqual(red);
  });
});

it("follows the system's dark mode only when asked to", () => {
  const isDark = () => document.documentElement.classList.contains("dark");
  const { setTheme } = themeStore.getState();
  const device = (globalThis as unknown as { happyDOM: { settings: { device: { prefersColorScheme: string } } } })
    .happyDOM.settings.device;

  device.prefersColorScheme = "dark";
  setTheme("light");
  expect(isDark()).toBe(false);
  setTheme("system");
  expect([isDark(), localStorage.getItem("caisse-theme")]).toEqual([true, "system"]);
  device.prefersColorScheme = "light";
  setTheme("system");
  expect(isDark()).toBe(false);
  setTheme("dark");
  expect(isDark()).toBe(true);
});
