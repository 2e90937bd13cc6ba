import { act, cleanup, render, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { fetchRestaurantInfo } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { getDeviceId } from "@/core/session/device";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { printKitchenTickets } from "@/kitchen/tickets/kitchenJobs";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { openInShell } from "@/printing/testing/shell";
import { deviceSettingsStore, hasPendingDeviceSettingsSave } from "@/settings/device/deviceSettingsStore";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { changeKnownPrinters } from "@/settings/printers/knownPrintersStore";
import { guardedNavigate, unsavedChangesStore } from "@/ui/unsaved";
import { mayLeave } from "@/ui/unsaved/unsavedChangesStore";
import { COMPTOIR } from "../../../../server/demo/signIn";
import { demoClient } from "../../../../server/testing/demoClient";
import { OrderNumberingPanel } from "./design/OrderNumberingPanel";
import { addFoundPrinters } from "./model/printerChanges";
import { PreparationZonesSection, PrinterSection } from "./PrinterSection";

let backEnd: BackEnd;
let shell: ReturnType<typeof openInShell>;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  await signIn("claire@comptoir.example", "comptoir-demo");
  authStore.getState().setRestaurantInfo(await fetchRestaurantInfo());
});
afterAll(() => backEnd.dispose());
beforeEach(() => {
  shell = openInShell();
  changeKnownPrinters(() => []);
  const { setPrinters, setKitchenPrinterRoutes } = deviceSettingsStore.getState();
  setPrinters(null, null);
  setKitchenPrinterRoutes([]);
});
afterEach(() => {
  cleanup();
  shell.close();
});

const user = userEvent.setup();
const press = async (name: string | RegExp) => user.click(await screen.findByRole("button", { name }));
const choose = async (name: RegExp) => user.click(await screen.findByRole("radio", { name }));
const open = (tab: string, Section = PrinterSection) =>
  render(
    <MemoryRouter initialEntries={[`/settings?section=impression&tab=${tab}`]}>
      <Section />
    </MemoryRouter>,
  );

const findPrinters = async () => {
  await press(/^Rechercher les imprimantes/);
  await screen.findAllByText("Imprimante virtuelle - bar");
};

const settings = () => deviceSettingsStore.getState();

it("takes a new owner from nothing to a receipt and a ticket at each station", async () => {
  open("", PreparationZonesSection);
  await press(/^Assistant de configuration/);
  await press("Suivant");
  await press("Bar");
  await press("Desserts");
  await user.type(screen.getByLabelText("Nom du poste"), "Grill{Enter}");
  await press("Suivant");
  // The first printer is looked for in the middle of it.
  await press("Ajouter ou rechercher une imprimante");
  await press(/^Rechercher les imprimantes/);
  await screen.findByRole("radio", { name: /- bar/ });
  await press(/Ticket client/);
  await choose(/comptoir/);
  await press("Suivant");
  await press("Suivant");

  for (const printer of [/- bar/, /- desserts/, /- cuisine/]) {
    expect(screen.getByRole("button", { name: "Suivant" })).toHaveProperty("disabled", true);
    await choose(printer);
    await press("Tout cocher");
    await press("Suivant");
  }

  // What no station takes is found before the first service.
  await user.selectOptions(await screen.findByRole("combobox", { name: /Accompagnements/ }), "Grill");
  expect(screen.queryByRole("combobox", { name: /Accompagnements/ })).toBeNull();
  expect(settings().kitchenPrinterRoutes).toEqual([]);
  expect(mayLeave()).toBe(false);
  await press("Terminer et enregistrer");
  expect(mayLeave()).toBe(true);
  expect([settings().printerCaisse, settings().kitchenPrinterRoutes.map(({ name }) => name)]).toEqual([
    "virtual://comptoir",
    ["Bar", "Desserts", "Grill"],
  ]);

  const items = ["burger-comptoir", "cola", "fondant"].map((menuItemId) => ({
    id: menuItemId,
    menuItemId,
    name: menuItemId.slice(0, 6),
    quantity: 1,
  }));

  await printKitchenTickets({
    id: "1",
    orderNumber: "1",
    createdAt: new Date().toISOString(),
    items,
  } as unknown as KitchenOrder);
  const dishes = ["cuisine", "bar", "desserts"].map((name) =>
    shell.tickets(`virtual://${name}`).map((ticket) => /1x +(\w+)/.exec(ticket)?.[1]),
  );

  expect(dishes).toEqual([["burger"], ["cola"], ["fondan"]]);
});

it("shows on screen what comes out on paper", async ({ onTestFinished }) => {
  // Both say the minute in which they were made.
  vi.useFakeTimers({ toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  settings().setPrinters("virtual://comptoir", null);
  const paperText = (text: string) => text.replace(/[\s-]|cut/g, "");

  for (const paperWidth of ["80", "58"] as const) {
    settings().setReceiptCustomization({ ...settings().receiptCustomization, paperWidth, textSize: "large" });
    open("ticket");
    const preview = await screen.findByRole("img", { name: "Aperçu ticket de caisse" });
    await press("Imprimer un ticket test");
    await waitFor(() => expect(shell.tickets("virtual://comptoir")).toHaveLength(1));
    const [ticket = ""] = shell.tickets("virtual://comptoir");
    expect(paperText(preview.textContent ?? "")).toBe(paperText(ticket));
    expect(Math.max(...ticket.split("\n").map((line) => line.length))).toBe(paperWidth === "58" ? 32 : 48);
    shell.clear("virtual://comptoir");
    cleanup();

    open("bill");
    const bill = await screen.findByRole("img", { name: "Aperçu de l’addition" });
    await waitFor(() => expect(bill.textContent).toContain("Commande"));
    await press("Imprimer une addition test");
    await waitFor(() => expect(shell.tickets("virtual://comptoir")).toHaveLength(1));
    expect(paperText(bill.textContent ?? "")).toBe(paperText(shell.tickets("virtual://comptoir")[0] ?? ""));
    shell.clear("virtual://comptoir");
    cleanup();
  }
});

it("tries a label printer with labels, in its own language", async () => {
  settings().setKitchenPrinterRoutes([
    {
      id: "z",
      name: "Bar",
      printerPath: "tspl:virtual://bar",
      categoryIds: [],
      productIds: [],
      copies: 1,
      enabled: true,
      allMenu: true,
      labelPerItem: true,
    },
  ]);
  open("label");
  await press("Imprimer une étiquette test");
  await waitFor(() => expect(shell.tickets("virtual://bar").join()).toMatch(/^N° [\s\S]*======== étiquette\nN° /));
});

it("leaves the edits of the ticket alone while another setting changes, and saves those only", async () => {
  settings().setReceiptCustomization({ ...settings().receiptCustomization, paperWidth: "80", showLogo: true });
  open("ticket");
  await press(/^Sous-titre/);
  await user.type(screen.getByRole("textbox", { name: "Sous-titre" }), "Midi");
  // Another device of the same name changes the layout meanwhile.
  act(() => settings().applyRemoteReceiptCustomization({ ...settings().receiptCustomization, showLogo: false }));
  expect(screen.getByRole("textbox", { name: "Sous-titre" })).toHaveProperty("value", "Midi");
  let hasLeft = false;
  act(() => guardedNavigate(() => (hasLeft = true)));
  await act(async () => unsavedChangesStore.getState().resolvePendingConfirmation("save"));
  expect([hasLeft, settings().receiptCustomization.headerSubtitle, settings().receiptCustomization.showLogo]).toEqual([
    true,
    "Midi",
    false,
  ]);
});

it("keeps printers that were typed in, and each role of a printer for itself", async () => {
  changeKnownPrinters(() => [{ path: "tcp://10.0.0.9:9100", name: "Ma vieille Epson", type: "network" }]);
  settings().setPrinters("virtual://bar", "virtual://bar");
  open("printers");
  await findPrinters();
  screen.getByText("Ma vieille Epson");
  await press(/^Tickets clients$/);
  expect([settings().printerCaisse, settings().printerKitchen]).toEqual([null, "virtual://bar"]);
});

const EPSON = { path: "tcp://10.0.0.9:9100", name: "Epson", type: "network" };
const OFFICE = { path: "printer:HP_Bureau", name: "HP_Bureau", type: "system" };

const rowsOf = async () => {
  const { parentElement: list } = await screen.findByText("Imprimantes trouvées");
  return list?.textContent ?? "";
};

const chooseForReceipts = async (position: number) => {
  const button = (await screen.findAllByRole("button", { name: /^Choisir pour les tickets/ }))[position];
  if (button) await user.click(button);
};

it("brings out everything on an owner's only printer, which keeps it when the till meets another one", async () => {
  changeKnownPrinters(() => [EPSON]);
  settings().setPrinters("virtual://comptoir", "virtual://cuisine");
  open("printers");
  await chooseForReceipts(0);
  expect(await rowsOf()).toMatch(/trouvées(Epson)Tickets clients de cette caisse · Zone principale/);
  act(() => addFoundPrinters([EPSON, OFFICE, { path: "virtual://bar", name: "Bar", type: "virtual" }]));
  expect(await rowsOf()).toMatch(/Epson.*· Zone principale.*HP_BureauPas utilisée(?!.*Bar|.*bons cuisine)/);
  expect([settings().printerCaisse, settings().printerKitchen]).toEqual([EPSON.path, EPSON.path]);
});

it("asks for the kitchen's printer where the owner chooses among several for the receipts", async () => {
  changeKnownPrinters(() => [OFFICE, EPSON]);
  settings().setPrinters("virtual://comptoir", "virtual://cuisine");
  open("printers");
  await chooseForReceipts(0);
  // The first one was the wrong one: nothing may stay there.
  await chooseForReceipts(0);
  expect([settings().printerCaisse, settings().printerKitchen]).toEqual([EPSON.path, null]);
  await press("Choisis une imprimante pour les bons cuisine.");
  await press(/^Epson/);
  expect([settings().printerCaisse, settings().printerKitchen]).toEqual([EPSON.path, EPSON.path]);
});

it("names the only printer wherever something comes out on it, and offers no way to print nothing that would not hold", async () => {
  changeKnownPrinters(() => [{ path: "virtual://bar", name: "Epson", type: "network" }]);
  settings().setPrinters(null, "virtual://bar");
  settings().setKitchenPrinterRoutes([
    {
      id: "z",
      name: "Bar",
      printerPath: "virtual://bar",
      categoryIds: ["vins"],
      productIds: [],
      copies: 1,
      enabled: true,
      allMenu: false,
    },
  ]);
  open("routing");
  const card = await screen.findByRole("button", { name: /^Ticket client/ });
  expect(card.textContent).toContain("Imprimé sur Epson");
  await user.click(card);
  expect(screen.getByRole("radio", { name: /Epson/ })).toHaveProperty("checked", true);
  expect(screen.queryByRole("radio", { name: /^Aucune/ })).toBeNull();
  act(() => {
    settings().setPrinters("virtual://bar", null);
    settings().setKitchenPrinterRoutes([
      { ...settings().kitchenPrinterRoutes[0], enabled: false } as KitchenPrinterRoute,
    ]);
  });
  await choose(/^Aucune/);
  expect(settings().printerCaisse).toBeNull();
  screen.getByText("Aucune imprimante : pas de ticket imprimé");
});

it("tries a printer on the paper that is set", async () => {
  settings().setPrinters("virtual://bar", "virtual://bar");

  for (const paperWidth of ["58", "80"] as const) {
    settings().setReceiptCustomization({ ...settings().receiptCustomization, paperWidth });
    open("routing");
    await press("Tester imprimante");
    await waitFor(() => expect(shell.tickets("virtual://bar")).toHaveLength(1));
    expect(Math.max(...(shell.tickets("virtual://bar")[0] ?? "").split("\n").map((line) => line.length))).toBe(
      paperWidth === "58" ? 32 : 48,
    );
    shell.clear("virtual://bar");
    cleanup();
  }
});

it("says why a drawer did not open", async () => {
  settings().setPrinters("virtual://comptoir", null);
  shell.setState("virtual://comptoir", "off");
  open("drawer");
  await press("Tester le tiroir");
  await waitFor(() => expect(notifStore.getState().notifs.at(-1)?.message).toBe("Imprimante non connectee (comptoir)"));
});

it("makes the kitchen's text large and small again", async () => {
  open("routing");
  const large = await screen.findByRole("switch", { name: "Texte large" });
  await user.click(large);
  expect(settings().kitchenReceiptCustomization.textSize).toBe("normal");
  await user.click(large);
  expect(settings().kitchenReceiptCustomization.textSize).toBe("large");
});

it("keeps a zone whose name is being typed anew", async () => {
  open("routing");
  await press(/^Plusieurs postes/);
  await press("Nouvelle zone");
  const name = await screen.findByRole("textbox", { name: "Nom de la zone" });
  await user.clear(name);
  expect(settings().kitchenPrinterRoutes).toHaveLength(1);
  await user.type(name, "Bar à vins");
  expect(settings().kitchenPrinterRoutes[0]?.name).toBe("Bar à vins");
  const whole = within(screen.getByRole("group", { name: "Ce qui part dans cette zone" })).getByRole("button", {
    name: "Toute la carte",
  });

  await user.click(whole);
  expect(settings().kitchenPrinterRoutes[0]?.allMenu).toBe(true);
  await press(/^Supprimer cette zone/);
  expect(settings().kitchenPrinterRoutes).toEqual([]);
});

it("names the order that comes next, whatever was sold since the till read its settings", async () => {
  const show = () =>
    render(<OrderNumberingPanel numbers={settings().orderNumberSettings} onChange={() => undefined} />);
  const pull = vi.spyOn(settings(), "pullRemoteForCurrentContext");
  show();
  await waitFor(() => expect(pull).toHaveResolved());
  // A plain server does not tell the number of the day.
  expect(await screen.findByRole("button", { name: "Prochain numéro —" })).toBeTruthy();
  pull.mockRestore();
  cleanup();

  backEnd.knowAdditions();
  const call = demoClient(backEnd, "claire", getDeviceId());
  const sell = async () =>
    (await call("POST", "/api/orders", { restaurantId: COMPTOIR.id, items: [{ productId: "expresso", quantity: 1 }] }))
      .body.order.displayOrderNumber as string;
  const last = Number(await sell());
  show();
  expect(await screen.findByRole("button", { name: `Prochain numéro ${last + 1}` })).toBeTruthy();
  expect(await sell()).toBe(String(last + 1));
  cleanup();

  settings().setOrderNumberSettings({ mode: "cyclic", min: 40, max: 60, next: 50 });
  await waitFor(() => expect(hasPendingDeviceSettingsSave()).toBe(false));
  expect(await sell()).toBe("50");
  const view = show();
  await waitFor(() => expect(settings().orderNumberSettings.next).toBe(51));
  view.rerender(<OrderNumberingPanel numbers={settings().orderNumberSettings} onChange={() => undefined} />);
  expect(screen.getByRole("button", { name: "Prochain numéro 51" })).toBeTruthy();
  settings().setOrderNumberSettings({ mode: "daily", min: 1, max: 999, next: 1 });
});
