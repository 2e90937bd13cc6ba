import { act, cleanup, render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { deviceSettingsStore } from "../settings/device/deviceSettingsStore";
import { PrinterSetupReminder } from "./PrinterSetupReminder";

const user = userEvent.setup();
const press = (name: string) => user.click(screen.getByRole("button", { name }));
const detect = vi.fn(async () => [{ path: "tcp://192.168.1.20", name: "Comptoir", type: "network" }]);
const shell = (present: boolean) =>
  Object.assign(window, { varnoShell: present ? { printer: { detect } } : undefined });
const session = (id: string | null, token = `jeton-${id}`) =>
  act(() =>
    authStore.setState({
      token: id && token,
      user: id ? { id, email: "", name: id, role: "ADMIN", restaurantId: "r" } : null,
    }),
  );
const isOpen = () => screen.queryByRole("dialog") !== null;

beforeEach(() => {
  shell(true);
  deviceSettingsStore.getState().setPrinters(null, null);
});
afterEach(() => {
  cleanup();
  session(null);
  shell(false);
});

it("greets only a till that can print and has no printer", () => {
  shell(false);
  render(<PrinterSetupReminder />);
  session("ana");
  expect(isOpen()).toBe(false);
  session(null);
  shell(true);
  deviceSettingsStore.getState().setPrinters(null, "usb");
  session("ana");
  expect(isOpen()).toBe(false);
});

it("finds printers and gives them their roles", async () => {
  render(<PrinterSetupReminder />);
  session("ana");
  detect.mockResolvedValueOnce([]);
  await press("Detection automatique");
  await screen.findByText(/^Aucune imprimante detectee/);
  expect(notifStore.getState().notifs.at(-1)?.message).toBe("Aucune imprimante trouvee lors de la detection.");
  await press("Detection automatique");
  expect(detect).toHaveBeenLastCalledWith({ networkScan: "quick" });
  const [caisse, kitchen] = (await screen.findAllByRole("button", { name: /Comptoir/ })) as [HTMLElement, HTMLElement];

  const roles = () => {
    const { printerCaisse, printerKitchen } = deviceSettingsStore.getState();
    return [printerCaisse, printerKitchen];
  };

  await user.click(caisse);
  await user.click(kitchen);
  expect(roles()).toEqual(["tcp://192.168.1.20", "tcp://192.168.1.20"]);
  within(caisse).getByRole("img", { name: "Imprimante choisie" });
  await user.click(caisse);
  expect([...roles(), isOpen()]).toEqual([null, "tcp://192.168.1.20", true]);
});

it("comes back at the next sign-in, not when a token is renewed, and never once refused for good", async () => {
  render(<PrinterSetupReminder />);
  session("ana");
  await press("Passer");
  session("ana", "jeton-renouvelé");
  expect(isOpen()).toBe(false);
  session(null);
  session("ana");
  await user.click(screen.getByRole("checkbox", { name: "Ne plus me le rappeler" }));
  await press("Passer");
  session(null);
  session("ana");
  expect(isOpen()).toBe(false);
});
