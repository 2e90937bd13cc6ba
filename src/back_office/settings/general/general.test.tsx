import { createServer, type Server } from "node:http";
import { cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { disableOwnerAccess, getOwnerAccessState } from "@/core/access/ownerAccess";
import { verifyOwnerPin } from "@/core/access/ownerPin";
import { authStore } from "@/core/session/authStore";
import { getDeviceName } from "@/core/session/device";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { guardedNavigate, unsavedChangesStore } from "@/ui/unsaved";
import { computeGridPreview, countChipRows, estimateChipWidth, findPreviewTablet } from "./catalog/gridPreview";
import { DeviceIdentityGroup } from "./DeviceIdentityGroup";
import { OrderAutoCloseGroup } from "./OrderAutoCloseGroup";
import { SecuritySettings } from "./SecuritySettings";

let backEnd: BackEnd;
/** Another server: it answers, and writes down what it is told. */
let other: Server;
let heard: string[];
beforeAll(async () => {
  backEnd = await openPageOnBackEnd({ demo: "none" });
  backEnd.addMember("bistro", "ana@bistro.test");
  other = createServer((request, response) => {
    heard.push(JSON.stringify(request.headers));
    response.setHeader("access-control-allow-origin", "*");
    response.setHeader("content-type", "application/json").end(request.url === "/health" ? '{"status":"ok"}' : "{}");
  });
  await new Promise<void>((resolve) => other.listen(0, "127.0.0.1", resolve));
});
afterAll(async () => {
  other.close();
  await backEnd.dispose();
});
beforeEach(async () => {
  heard = [];
  authStore.getState().setApiUrl("");
  await signIn();
});
afterEach(cleanup);

const user = userEvent.setup();
const press = (name: string | RegExp) => user.click(screen.getByRole("button", { name }));
const addressOf = (server: Server) => `http://127.0.0.1:${(server.address() as { port: number }).port}`;

async function typeServer(address: string) {
  await press(/^Adresse du serveur/);
  const field = screen.getByRole("textbox", { name: "Adresse du serveur" });
  await user.clear(field);
  await user.type(field, address);
  await press("Enregistrer");
}

it("moves to a server that answers, with a new sign-in, and shows it nothing of the old one", async () => {
  const token = authStore.getState().token ?? "?";
  render(<DeviceIdentityGroup />);
  await typeServer("javascript:alert(1)");
  await screen.findByText("L'URL doit commencer par http:// ou https://");
  await user.clear(screen.getByRole("textbox", { name: "Adresse du serveur" }));
  await user.type(screen.getByRole("textbox", { name: "Adresse du serveur" }), "http://127.0.0.1:9");
  await press("Enregistrer");
  await screen.findByText("Aucun serveur VARNO ne répond à cette adresse.");
  expect(authStore.getState()).toMatchObject({ token, apiUrl: "" });

  await user.clear(screen.getByRole("textbox", { name: "Adresse du serveur" }));
  await user.type(screen.getByRole("textbox", { name: "Adresse du serveur" }), `${addressOf(other)}//`);
  await press("Enregistrer");
  await waitFor(() =>
    expect(authStore.getState()).toMatchObject({ token: null, user: null, apiUrl: addressOf(other) }),
  );
  expect(heard.join()).not.toContain(token);
});

it("takes another till id once it is whole, and keeps the last name that was one", async () => {
  const ids: Array<string | null> = [];
  const stop = deviceSettingsStore.subscribe(({ posId }) => {
    if (posId !== ids.at(-1)) ids.push(posId);
  });

  render(<DeviceIdentityGroup />);
  await user.type(screen.getByRole("textbox", { name: "Identifiant caisse" }), "BAR-2{Enter}");
  const name = screen.getByRole("textbox", { name: "Nom" });
  await user.clear(name);
  await user.type(name, "Bar");
  await user.clear(name);
  stop();
  expect([ids.filter(Boolean), getDeviceName()]).toEqual([["BAR-2"], "Bar"]);
  deviceSettingsStore.getState().setPosId(null);
});

it("changes or takes off the owner's code only for whoever knows it", async () => {
  render(<SecuritySettings />);
  const code = (label: string, digits: string) => user.type(screen.getByLabelText(label), digits);
  const save = () => press("Enregistrer acces patron");
  await user.click(screen.getByRole("switch", { name: "Acces patron" }));
  await save();
  await screen.findByText("Le code patron doit contenir exactement 4 chiffres.");
  await code("Code patron", "1234");
  await code("Confirmation", "1234");
  await save();
  await screen.findByText("Protection patron activee.");

  await code("Nouveau code patron", "9999");
  await code("Confirmation", "9999");
  await save();
  await screen.findByText("Code patron incorrect");
  expect(await verifyOwnerPin("1234")).toBe(true);
  await user.click(screen.getByRole("switch", { name: "Acces patron" }));
  await code("Code patron actuel", "1234");
  await save();
  await screen.findByText("Protection patron desactivee.");
  expect(getOwnerAccessState()).toEqual({ enabled: false, hasPin: true });
  disableOwnerAccess();
});

it("asks for what was typed beside a button of its own, and stays while one of the two is refused", async () => {
  render(
    <MemoryRouter>
      <OrderAutoCloseGroup />
      <SecuritySettings />
    </MemoryRouter>,
  );
  await user.click(await screen.findByRole("button", { name: /^Cloture automatique des commandes/ }));
  expect(unsavedChangesStore.getState().guard).toBeNull();

  await user.clear(screen.getByLabelText("Delai avant cloture"));
  await user.type(screen.getByLabelText("Delai avant cloture"), "48");
  await user.click(screen.getByRole("switch", { name: "Acces patron" }));
  const leave = vi.fn();

  const answerSave = async () => {
    const leaving = guardedNavigate(leave);
    unsavedChangesStore.getState().resolvePendingConfirmation("save");
    await leaving;
  };

  await answerSave();
  await screen.findByText("Le code patron doit contenir exactement 4 chiffres.");
  expect(leave).not.toHaveBeenCalled();
  for (const label of [/code patron$/i, "Confirmation"]) await user.type(screen.getByLabelText(label), "1234");
  await answerSave();
  await waitFor(() => expect(leave).toHaveBeenCalled());

  expect(getOwnerAccessState().enabled).toBe(true);
  await screen.findByText("Cloture automatique apres 48h enregistree.");
  await waitFor(() => expect(unsavedChangesStore.getState().guard).toBeNull());
  disableOwnerAccess();
});

it("sets after how long forgotten orders are closed, once it knows how long that is now", async () => {
  let isDown = true;
  backEnd.faults.dropAnswer = ({ url }) => isDown && url.includes("order-auto-close");
  render(<OrderAutoCloseGroup />, { wrapper: MemoryRouter });
  await screen.findByText("Reglage de cloture automatique indisponible.");
  isDown = false;
  await press("Réessayer");
  await user.click(await screen.findByRole("button", { name: /^Cloture automatique des commandes/ }));
  const field = screen.getByRole("textbox");
  await user.clear(field);
  await user.type(field, "1a690");
  expect(field).toHaveProperty("value", "169");
  await press("Enregistrer");
  await screen.findByText("Le delai doit etre un nombre entier entre 0 et 168 heures.");
  await user.clear(field);
  await press("Enregistrer");
  await screen.findByText("Cloture automatique desactivee.");
});

it("foretells the register's product grid", () => {
  expect([estimateChipWidth("DESSERTS"), estimateChipWidth("DUBAÏ LOVER 🇦🇪"), countChipRows([], 100)]).toEqual([
    89, 143, 1,
  ]);
  const preview = (tablet: string, productCount: number) =>
    computeGridPreview({ device: findPreviewTablet(tablet), productCount, categoryCount: 9 });

  expect(preview("air", 12)).toMatchObject({
    cart: 300,
    zone: { width: 848, height: 502 },
    categoryRows: 2,
    chipsPerLine: 7,
    layout: { columns: 5, rows: 3, tileWidth: 163, tileHeight: 162, compact: false, titleSize: 14, scrolls: false },
    capacityPhoto: { count: 21, columns: 7, rows: 3 },
    capacityText: { count: 42, columns: 7, rows: 6 },
  });
  expect(preview("portrait", 45)).toMatchObject({
    zone: { width: 478, height: 762 },
    categoryRows: 2,
    layout: { columns: 4, rows: 12, compact: true, scrolls: true },
  });
  expect(preview("pro", 12)).toMatchObject({ categoryRows: 1, zone: { width: 992, height: 746 } });
});
