import { cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { businessStore } from "@/core/business/businessStore";
import { notifStore } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { computeDayStartMinutes, type DayHours, normalizeOpeningHours } from "@/core/time/openingHours";
import { alcoholRateOf } from "@/pricing/vatCountries";
import { floorPlan } from "@/tables/floor/floorPlan";
import { tableStore } from "@/tables/store/tableStore";
import { todayKey } from "@/ui/date";
import { guardedNavigate, unsavedChangesStore } from "@/ui/unsaved";
import { menuSettings } from "../../../server/menu/settings";
import { businessSettings } from "../../../server/settings/business";
import { specialClosures } from "../../../server/settings/specialClosures";
import { EstablishmentSection } from "./establishment/EstablishmentSection";
import { accountingPresetRange } from "./integrations/accountingPeriods";
import { MenuSettingsSection } from "./menu/MenuSettingsSection";
import { toggleVatRate } from "./menu/vatRates";
import { ReportSettings } from "./reports/ReportSettings";
import { SalesSettings } from "./sales/SalesSettings";
import { siteBesideServer } from "./tables/orderingSite";
import { TablesSection } from "./tables/TablesSection";
import { TPESection } from "./terminal/TPESection";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({ demo: "none" });
  backEnd.addMember("bistro", "ana@bistro.test");
});
afterAll(() => backEnd.dispose());
beforeEach(async () => {
  authStore.getState().setApiUrl("");
  await signIn();
  await businessStore.getState().loadConfig();
  notifStore.setState({ notifs: [] });
});
afterEach(() => {
  backEnd.faults.dropAnswer = () => false;
  cleanup();
});

const user = userEvent.setup();
const press = (name: string | RegExp) => user.click(screen.getByRole("button", { name }));
const toasts = () => notifStore.getState().notifs.map(({ message }) => message);
const stored = () => businessSettings(backEnd.context.store, "bistro");

it.each([
  ["02:00", "03:30", "11:00", 270],
  ["23:00", "00:00", "11:00", 0],
  ["02:00", "02:00", "01:00", 60],
])("begins the business day after the last guests: %s and %s, opening at %s", (friday, saturday, open, start) => {
  const evening = (close: string): DayHours => ({ open: "18:00", close, closed: false });
  const noon = { open, close: "23:00", closed: false };
  const week = {
    monday: noon,
    tuesday: noon,
    wednesday: noon,
    thursday: noon,
    friday: evening(friday),
    saturday: evening(saturday),
    sunday: { ...evening("09:00"), closed: true },
  };

  expect(computeDayStartMinutes(normalizeOpeningHours(week))).toBe(start);
});

it("never saves hours that it could not read, and leaves only when identity and hours are both saved", async () => {
  let isDown = true;
  backEnd.faults.dropAnswer = ({ url }) => isDown && url.includes("settings/hours");
  render(<EstablishmentSection />);
  await waitFor(() => expect(screen.getAllByText(/^Impossible de charger/)).toHaveLength(2));
  expect(screen.queryByRole("switch")).toBeNull();
  isDown = false;
  for (const retry of screen.getAllByRole("button", { name: "Réessayer" })) await user.click(retry);

  await user.click(await screen.findByRole("switch", { name: "Lundi : fermé" }));
  const name = await screen.findByRole("textbox", { name: "Nom commercial" });
  await user.type(name, " ");
  const leave = vi.fn();

  const answerSave = async () => {
    const leaving = guardedNavigate(leave);
    unsavedChangesStore.getState().resolvePendingConfirmation("save");
    await leaving;
  };

  await answerSave();
  await waitFor(() =>
    expect(toasts()).toEqual(
      expect.arrayContaining(["Le nom commercial est obligatoire.", "Horaires d'ouverture enregistrés"]),
    ),
  );
  expect(leave).not.toHaveBeenCalled();
  expect(stored().openingHours?.monday?.closed).toBe(true);
  await user.type(name, "Zinc ");
  await answerSave();
  await waitFor(() => expect(leave).toHaveBeenCalled());
  expect(authStore.getState().restaurantInfo?.name).toBe("Zinc");
});

it("adds a closing day that was chosen, and not added, before the page is left", async () => {
  render(<EstablishmentSection />);
  await user.click(await screen.findByLabelText("Date de fermeture"));
  await press("Aujourd'hui");
  await user.type(screen.getByLabelText("Motif de fermeture"), "Travaux");
  const leave = vi.fn();
  const leaving = guardedNavigate(leave);
  unsavedChangesStore.getState().resolvePendingConfirmation("save");
  await leaving;
  await waitFor(() => expect(leave).toHaveBeenCalled());
  expect(specialClosures(backEnd.context.store, "bistro")).toEqual([{ date: todayKey(), reason: "Travaux" }]);
  await waitFor(() => expect(unsavedChangesStore.getState().guard).toBeNull());
});

it("keeps a table that was typed, and a new name, when the page is left before they were confirmed", async () => {
  floorPlan.addTable({ name: "Bar", seats: 2 });
  render(<TablesSection />);
  await user.type(screen.getByLabelText("Nom de la nouvelle table"), "Véranda");
  await press("Renommer Bar");
  await user.type(screen.getByLabelText("Nom de la table"), " 1");
  const leave = vi.fn();
  guardedNavigate(leave);
  unsavedChangesStore.getState().resolvePendingConfirmation("save");
  await waitFor(() => expect(leave).toHaveBeenCalled());
  expect(
    tableStore
      .getState()
      .tables.slice(-2)
      .map(({ name, seats }) => [name, seats]),
  ).toEqual([
    ["Bar 1", 2],
    ["Véranda", 4],
  ]);
  await waitFor(() => expect(unsavedChangesStore.getState().guard).toBeNull());
});

it("adds the first table of a restaurant that has no room yet", async () => {
  tableStore.setState({ rooms: [], tables: [], currentRoomId: null });
  render(<TablesSection />);
  await user.type(screen.getByLabelText("Nom de la nouvelle table"), "T1{Enter}");
  const { rooms, tables } = tableStore.getState();
  expect(rooms.map(({ name }) => name)).toEqual(["Salle 1"]);
  expect(tables.map(({ name, roomId }) => [name, roomId])).toEqual([["T1", rooms[0]?.id]]);
});

it("keeps a key where it was typed, and then only says that it is there", async () => {
  render(<TPESection />);
  await user.click(await screen.findByRole("button", { name: /^Passerelle REST/ }));
  await user.type(screen.getByLabelText("Adresse de la passerelle"), "https://pay.test");
  await user.type(screen.getByLabelText("Cle de la passerelle"), "secret");
  await press(/^Zettle/);
  await press(/^Passerelle REST/);
  expect(screen.getByLabelText("Cle de la passerelle")).toHaveProperty("value", "");
  await user.type(screen.getByLabelText("Adresse de la passerelle"), "https://pay.test");
  await user.type(screen.getByLabelText("Cle de la passerelle"), "secret");
  await press("Enregistrer la configuration");
  await waitFor(() => expect(toasts()).toContain("Configuration du terminal enregistree"));
  const key = screen.getByLabelText("Cle de la passerelle");
  expect([key.getAttribute("placeholder"), (key as HTMLInputElement).value]).toEqual([
    "Deja renseignee - laisse vide pour garder",
    "",
  ]);
  await user.type(screen.getByLabelText("Adresse de la passerelle"), ".autre");
  expect(key.getAttribute("placeholder")).toBe("Optionnelle selon ton integrateur");
});

it("ends on the last of several taps, and does not call a validity that it cannot read endless", async () => {
  backEnd.faults.dropAnswer = ({ url, method }) => method === "GET" && url.includes("credit-notes");
  render(<SalesSettings />, { wrapper: MemoryRouter });
  await screen.findByText("Impossible de charger les réglages");
  expect(screen.queryByText("Sans limite")).toBeNull();
  const formulas = screen.getByRole("switch", { name: "Formules" });
  const queue = screen.getByRole("switch", { name: "File client" });
  for (const control of [formulas, queue, formulas, queue, formulas]) await user.click(control);
  await waitFor(() => expect(stored().features).toMatchObject({ combos: false, queue: false }));
  await waitFor(() => expect(businessStore.getState().features).toMatchObject({ combos: false, queue: false }));
});

it("keeps a report whose address is missing, and saves the alerts beside it", async () => {
  backEnd.knowAdditions();
  render(<ReportSettings />);
  await screen.findByText("Envoi d'e-mails non configuré");
  await user.click(screen.getByRole("switch", { name: "Envoyer au comptable" }));
  await user.type(screen.getByRole("textbox", { name: "Adresse des alertes" }), "a@b.fr");
  await press("Enregistrer");
  await waitFor(() => expect(toasts()).toEqual(["Comptable : indique une adresse e-mail pour l'activer."]));
  expect(screen.getByRole("switch", { name: "Envoyer au comptable" }).getAttribute("aria-checked")).toBe("true");
  expect(backEnd.context.store.setting("bistro", "ai-alerts", {})).toMatchObject({ aiAlertsEmail: "a@b.fr" });
});

it("lets a small business in France say that it owes no VAT, not even for its wine", async () => {
  render(<MenuSettingsSection />);
  await user.click(await screen.findByRole("button", { name: /^Taux utilisés/ }));
  for (const rate of [/^0 %/, /^20 %/, /^10 %/, /^5,5 %/])
    await user.click(screen.getByRole("checkbox", { name: rate }));
  await press("Enregistrer");
  await waitFor(() => expect(toasts()).toEqual(["Réglages du menu enregistrés"]));
  const settings = menuSettings(backEnd.context.store, "bistro");
  expect(settings).toMatchObject({ country: "FR", vatRates: [0], defaultVatRate: 0 });
  expect([alcoholRateOf(settings), alcoholRateOf({ vatRates: [] })]).toEqual([0, 20]);
});

it("finds periods, rates and the ordering site", () => {
  expect(accountingPresetRange("lastMonth", new Date(2026, 0, 15))).toEqual({ from: "2025-12-01", to: "2025-12-31" });
  expect(accountingPresetRange("lastMonth", new Date(2028, 2, 31))).toEqual({ from: "2028-02-01", to: "2028-02-29" });
  expect(toggleVatRate({ vatRates: [2.1, 5.5, 10, 20], defaultVatRate: 10 }, 10)).toEqual({
    vatRates: [2.1, 5.5, 20],
    defaultVatRate: 5.5,
  });
  expect(toggleVatRate({ vatRates: [20, 5.5, 10], defaultVatRate: 10 }, 10).defaultVatRate).toBe(20);
  expect(toggleVatRate({ vatRates: [20], defaultVatRate: 20 }, 20).vatRates).toEqual([20]);
  expect(["http://192.168.1.4:3000/api", "https://caisse.test/api"].map(siteBesideServer)).toEqual([
    "http://192.168.1.4:4002",
    "https://caisse.test",
  ]);
});
