/*
 * Checks the settings page through its addresses and clicks, and the section search by calling it
 * directly. The page tests render SettingsPage inside a router and read the open section from the
 * label of its region. Session, rights, unsaved guard and language live in stores shared by all
 * the tests, so they are set before a test or put back after it.
 */
import { act, cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useEffect } from "react";
import { HashRouter, MemoryRouter, useNavigate } from "react-router";
import { afterEach, beforeEach, expect, it } from "vitest";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { authStore } from "@/core/session/authStore";
import { i18n } from "@/i18n/language";
import { unsavedChangesStore } from "@/ui/unsaved";
import { settingsSections } from "./sections";
import { searchSettingsSections } from "./sectionSearch";
import { SettingsPage } from "./SettingsPage";

/**
 * Filled in by Navigator once it is mounted, so a test may call it only after open(). The
 * HashRouter test mounts no Navigator and changes the address itself.
 */
let go: (address: string) => void;

function Navigator() {
  const navigate = useNavigate();
  // Without a dependency list it runs after every render of Navigator, so go keeps the latest
  // navigate function.
  useEffect(() => {
    // act applies the resulting updates before go returns, so a test can check the screen on the
    // next line. The void keeps the callback from returning a promise, which would make act
    // asynchronous.
    go = (address) => act(() => void navigate(address));
  });
  return null;
}

const open = (address: string) =>
  render(
    <MemoryRouter initialEntries={[address]}>
      <Navigator />
      <SettingsPage />
    </MemoryRouter>,
  );
/**
 * getByRole throws unless there is exactly one region, so this also fails when no section or more
 * than one is drawn.
 */
const shown = () => screen.getByRole("region").getAttribute("aria-label");

beforeEach(() => {
  authStore.setState({
    user: { id: "1", email: "a@b.fr", name: "Ana", role: "MANAGER", restaurantId: "r" },
    restaurantInfo: { name: "Zinc", address: "", phone: "", siret: null, tvaNumber: null },
  });
  // Starts with no rights granted; a test that needs a restricted section adds its own, as the
  // printing test does.
  permissionsStore.setState({ mine: [] });
});
afterEach(() => {
  cleanup();
  // The guard sits in a global store and would otherwise hold back navigation in the next test.
  unsavedChangesStore.getState().setGuard(null);
});

it("opens the section of the address, and keeps it for an address that names none", () => {
  open("/settings?section=langue");
  expect(shown()).toBe("Langue");
  // Not a known id, so the address asks for nothing and the section opened before stays.
  go("/settings?section=nulle-part");
  expect(shown()).toBe("Langue");
  go("/settings?section=aide");
  expect(shown()).toBe("Aide & à propos");
});

it("follows an address that was typed", async () => {
  window.location.hash = "#/settings?section=langue";
  render(
    <HashRouter>
      <SettingsPage />
    </HashRouter>,
  );
  expect(shown()).toBe("Langue");
  window.location.hash = "#/settings?section=aide";
  // A null state carries no router key, as with an address typed by hand. Two such addresses share
  // the same key, so useActiveSection can tell them apart only by their search text.
  act(() => void window.dispatchEvent(new PopStateEvent("popstate", { state: null })));
  await waitFor(() => expect(shown()).toBe("Aide & à propos"));
});

it("leads from a page inside a section back to its beginning, and to the page that another link names", async () => {
  permissionsStore.setState({ mine: ["manage_printers"] });
  open("/settings?section=impression&tab=drawer");
  const shows = (heading: string) => screen.findByRole("heading", { name: heading });
  await shows("Tiroir-caisse");
  // Taps the section that is already open. That has to count as a new visit, or the page would
  // stay on the drawer tab.
  await userEvent.click(screen.getByRole("button", { name: "Tickets & impression", current: "page" }));
  await shows("Numérotation des commandes");
  go("/settings?section=impression&tab=printers");
  await shows("Imprimantes du ticket client");
});

it("asks about edits before another section opens", async () => {
  open("/settings?section=langue");
  // A save that reports failure: choosing to save below must then leave the person on "Langue"
  // with the edits.
  unsavedChangesStore.getState().setGuard({ message: "?", onSave: async () => false, onDiscard: () => {} });
  await userEvent.click(screen.getByRole("button", { name: "Aide & à propos" }));
  await act(async () => unsavedChangesStore.getState().resolvePendingConfirmation("save"));
  expect(shown()).toBe("Langue");
});

it("finds a setting by words that stand on no label, and hides the rest", () => {
  // Keeps the ids nested by group, so the expectations also prove that groups without a match are
  // gone.
  const found = (query: string) =>
    searchSettingsSections(settingsSections(), query).map(({ items }) => items.map(({ id }) => id));

  expect(found(" SIRET ")).toEqual([["etablissement"]]);
  expect(found("uber")).toEqual([["integrations", "livraison"]]);
  expect(found("recu")).toEqual([["impression"]]);
  for (const word of ["formation", "pourboire", "mode sombre", "écran client"])
    expect(found(word)).toEqual([["caisse"]]);
  expect(["devise", "allergènes"].map(found)).toEqual([[["etablissement"]], [["menu"]]]);
  // An empty list, not a list of empty groups; the sidebar relies on this to show its message.
  expect(found("zzz")).toEqual([]);
  // "langue" can be reached by searching only, while "groupes" belongs to no group at all.
  expect(found("").flat()).not.toContain("langue");
  expect(found("").flat()).not.toContain("groupes");
});

it("finds a setting by English words where English is spoken", async () => {
  await i18n.changeLanguage("en");
  const found = (query: string) =>
    searchSettingsSections(settingsSections(), query).flatMap(({ items }) => items.map(({ id }) => id));

  // Compares only the first hit of each word, in navigation order; further sections may match as
  // well.
  expect(
    ["margin", "printer", "tax", "opening hours", "dark mode", "currency", "customer display"].map(
      (word) => found(word)[0],
    ),
  ).toEqual(["ventes", "appareils", "menu", "etablissement", "caisse", "etablissement", "caisse"]);
  // The language is shared by the whole file, and the other tests look for French labels.
  await i18n.changeLanguage("fr");
});
