import { act, cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { isOwnerAccessUnlocked, unlockOwnerAccess } from "@/core/access/ownerAccess";
import { setCartProbe } from "@/core/http/client";
import { wait } from "@/core/lib/wait";
import { notifStore } from "@/core/notify/notifStore";
import { authStore } from "@/core/session/authStore";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { CartStore } from "@/register/cart/CartStore";
import { digestSecret } from "../../../server/kernel/secrets";
import { StaffLockScreen } from "./StaffLockScreen";

// Secrets are slow to check by design, here by the till and the back end in one process.
vi.setConfig({ testTimeout: 30_000 });

let server: BackEnd;
/** A line that has died: nothing is refused, and nothing answered. */
let silence: Promise<void> | undefined;
beforeAll(async () => {
  server = await openPageOnBackEnd({ extend: (app) => void app.addHook("onRequest", async () => silence) });
});
afterAll(() => server.dispose());

let restaurantId = "";
let made = 0;
const people = new Map<string, string>();

function add(name: string, role: "ADMIN" | "MANAGER" | "CASHIER", pin?: string) {
  const id = server.addMember(restaurantId, `${name}@${restaurantId}.example.com`, role);
  if (pin) server.context.sessions.accounts.patch(restaurantId, id, { pinDigest: digestSecret(pin) });
  people.set(name, id);
}

function signIn(person: string) {
  const { sessions } = server.context;
  const account = sessions.accounts.get(restaurantId, people.get(person) ?? "");
  const { id, email, name, role } = account;
  authStore.getState().setAuth(sessions.open(restaurantId, account), { id, email, name, role, restaurantId }, "");
}

const lock = () => {
  cleanup();
  staffLockStore.getState().lock();
  render(<StaffLockScreen />);
};

const isLocked = () => staffLockStore.getState().locked;
const person = () => authStore.getState().user?.name;
const press = async (name: string | RegExp) => void fireEvent.click(await screen.findByRole("button", { name }));
/** As fast as a hand can; the pad then waits a moment to see that it was no scanner. */
const type = (pin: string) =>
  act(async () => {
    for (const key of pin) fireEvent.keyDown(document.body, { key });
    await wait(80);
  });

beforeEach(() => {
  restaurantId = `bistro${++made}`;
  vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response());
});
afterEach(() => {
  cleanup();
  server.faults.dropAnswer = () => false;
  authStore.getState().logout();
  vi.restoreAllMocks();
});

it("changes the person at the till with a name and four digits, and says what was wrong", async () => {
  add("Ana", "ADMIN", "1111");
  add("Léo", "CASHIER", "2222");
  signIn("Ana");
  unlockOwnerAccess();
  lock();
  await press(/Léo/);
  await type("0000");
  expect(await screen.findByText("Code PIN incorrect")).toBeTruthy();
  expect(screen.getByLabelText("0 chiffres saisis")).toBeTruthy();
  // No word about the session: only the code was wrong.
  expect(notifStore.getState().notifs.filter((notif) => notif.message.includes("Session"))).toEqual([]);
  for (const digit of "222") await press(digit);
  await press("Effacer");
  await type("229");
  await waitFor(() => expect(isLocked()).toBe(false));
  expect(person()).toBe("Léo");
  // Ana had typed the owner's code, for herself.
  expect(isOwnerAccessUnlocked()).toBe(false);
});

it("signs the till out only for who means it, and says what is lost with that", async () => {
  add("Ana", "ADMIN", "1111");
  signIn("Ana");
  for (let unit = 0; unit < 2; unit++) CartStore.getState().addItem({ menuItemId: "cola", name: "Cola", price: 3 });
  lock();
  await press("Se connecter avec un e-mail");
  await screen.findByText(/^2 articles non payés seront perdus/);
  await press("Annuler");
  await waitFor(() => expect(screen.queryByRole("alertdialog")).toBeNull());
  expect([person(), CartStore.getState().items.length]).toEqual(["Ana", 1]);
  await press("Se connecter avec un e-mail");
  await press("Se déconnecter");
  await waitFor(() => expect([person(), CartStore.getState().items.length]).toEqual([undefined, 0]));
});

it("opens by itself where nobody has a PIN", async () => {
  add("Ana", "ADMIN");
  signIn("Ana");
  lock();
  await waitFor(() => expect(isLocked()).toBe(false));
  expect(notifStore.getState().notifs.at(-1)?.message).toMatch(/^Créez les codes PIN/);
});

it("does not open for a pulled network cable: only who has used a PIN here goes on, after five tries at most", async () => {
  add("Ana", "ADMIN", "1111");
  add("Léo", "CASHIER", "2222");
  signIn("Ana");
  // Nobody has used a PIN on this till yet: it stays usable.
  server.faults.dropAnswer = () => true;
  lock();
  await waitFor(() => expect(isLocked()).toBe(false));

  server.faults.dropAnswer = () => false;
  lock();
  await press(/Ana/);
  await type("1111");
  await waitFor(() => expect(isLocked()).toBe(false));
  // Not even before the digest of that first PIN is made.
  server.faults.dropAnswer = () => true;
  lock();
  await screen.findByText(/^Serveur injoignable/);
  await waitFor(() => expect(localStorage.getItem("caisse_staff_pin_checks")).toContain(people.get("Ana")));
  // As a value of its own: among the digits of a digest the same four may come up.
  expect(localStorage.getItem("caisse_staff_pin_checks")).not.toMatch(/(?<![\w-])1111(?![\w-])/);

  server.faults.dropAnswer = () => true;
  lock();
  await screen.findByText(/Ana peut continuer avec son code/);
  expect(screen.getByRole("button", { name: /Léo/ })).toHaveProperty("disabled", true);
  await press(/Ana/);
  await type("2222");
  await screen.findByText("Code PIN incorrect");
  await type("1111");
  await waitFor(() => expect(isLocked()).toBe(false));

  lock();
  await screen.findByText(/Ana peut continuer/);
  await press(/Ana/);

  for (let wrong = 0; wrong < 5; wrong++) {
    await type("0000");
    await waitFor(() => expect(screen.getByLabelText("0 chiffres saisis")).toBeTruthy());
  }

  await type("1111");
  await screen.findByText(/^Trop d'essais/);
  expect(isLocked()).toBe(true);

  // Another account on the same till has used no PIN here, and does not get in with it.
  signIn("Léo");
  lock();
  await screen.findByText(/Ana peut continuer/);
  expect(screen.getByRole("button", { name: /Léo/ })).toHaveProperty("disabled", true);
  expect(isLocked()).toBe(true);
});

it("does not keep anybody waiting for a line that dies while the till is locked", async () => {
  add("Ana", "ADMIN", "1111");
  signIn("Ana");
  lock();
  await press(/Ana/);
  await type("1111");
  await waitFor(() => expect(localStorage.getItem("caisse_staff_pin_checks")).toContain(people.get("Ana")));
  lock();
  await screen.findByRole("button", { name: /Ana/ });
  await wait(300);
  let answerAll = () => {};
  silence = new Promise((resolve) => (answerAll = resolve));

  try {
    await press(/Ana/);
    await type("1111");
    await waitFor(() => expect(isLocked()).toBe(false), { timeout: 20_000 });
  } finally {
    silence = undefined;
    answerAll();
  }
});

it("changes the person at the till without the server, each into a session of their own", async () => {
  add("Ana", "ADMIN", "1111");
  add("Léo", "CASHIER", "2222");
  signIn("Ana");

  const open = async (name: RegExp, pin: string) => {
    lock();
    await press(name);
    await type(pin);
    await waitFor(() => expect(isLocked()).toBe(false));
    return authStore.getState().token;
  };

  await open(/Ana/, "1111");
  const token = await open(/Léo/, "2222");
  await waitFor(() =>
    expect(
      Object.keys(JSON.parse(localStorage.getItem("caisse_staff_pin_checks") ?? "{}")[restaurantId] ?? {}),
    ).toHaveLength(2),
  );
  expect(localStorage.getItem("caisse_staff_pin_checks")).not.toContain(token);

  server.faults.dropAnswer = () => true;
  await open(/Ana/, "1111");
  expect(person()).toBe("Ana");
  expect([await open(/Léo/, "2222"), person()]).toEqual([token, "Léo"]);
});

/** Whose PIN opens this till without the server. */
const known = () =>
  Object.keys(JSON.parse(localStorage.getItem("caisse_staff_pin_checks") ?? "{}")[restaurantId] ?? {});

async function useTheirPins() {
  add("Ana", "ADMIN", "1111");
  add("Léo", "CASHIER", "2222");
  signIn("Ana");

  for (const [name, pin] of [
    [/Léo/, "2222"],
    [/Ana/, "1111"],
  ] as const) {
    lock();
    await press(name);
    await type(pin);
    await waitFor(() => expect(isLocked()).toBe(false));
  }

  await waitFor(() => expect(known()).toHaveLength(2));
}

const changePin = (name: string, pin: string) =>
  server.context.sessions.accounts.patch(restaurantId, people.get(name) ?? "", { pinDigest: digestSecret(pin) });

it("forgets who was kept to other tills, and a PIN that was changed, before the server is gone", async () => {
  server.knowAdditions();
  await useTheirPins();
  const { accounts } = server.context.sessions;
  const leo = accounts.list(restaurantId).find(({ name }) => name === "Léo");
  accounts.patch(restaurantId, leo?.id ?? "", { allowedDeviceIds: ["another-till"] });
  lock();
  await waitFor(() => expect(known()).toHaveLength(1));
  changePin("Ana", "1112");
  cleanup();
  lock();
  await waitFor(() => expect(known()).toHaveLength(0));
});

it("hears of a changed PIN while it stands locked", async () => {
  server.knowAdditions();
  await useTheirPins();
  let answers = 0;

  server.faults.dropAnswer = ({ url }) => {
    answers += Number(url.includes("/auth/staff"));
    return false;
  };

  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  lock();
  await vi.waitFor(() => expect(answers).toBe(1));
  changePin("Ana", "1112");
  vi.advanceTimersByTime(60_000);
  await vi.waitFor(() => expect(known()).toEqual([people.get("Léo")]));
  vi.useRealTimers();
});

it("does not open without the server for a PIN that the server has refused", async () => {
  await useTheirPins();
  changePin("Ana", "1112");
  lock();
  await press(/Ana/);
  // A slip of the finger says nothing about the PIN that is known here.
  await type("1110");
  await screen.findByText("Code PIN incorrect");
  await wait(500);
  expect(known()).toHaveLength(2);
  await type("1111");
  await waitFor(() => expect(known()).toEqual([people.get("Léo")]));

  server.faults.dropAnswer = () => true;
  await type("1111");
  await screen.findByText(/^Serveur injoignable. Réessayez/);
  expect(isLocked()).toBe(true);
});

it("lets whoever has used a PIN here finish a sale after the session has ended, though the server refused that PIN", async () => {
  await useTheirPins();
  setCartProbe(() => true);
  lock();
  await press(/Ana/);
  for (const name of ["Ana", "Léo"]) server.context.sessions.closeAll(restaurantId, people.get(name) ?? "");
  await type("1111");
  await waitFor(() => expect(screen.getByLabelText("0 chiffres saisis")).toBeTruthy());
  await wait(500);
  expect(known()).toHaveLength(2);
  // As after a reload.
  lock();
  await screen.findByText(/^Session terminée/);
  await press(/Ana/);
  await type("1111");
  await waitFor(() => expect(isLocked()).toBe(false));
  setCartProbe(() => false);
});

it("does not take an ended session for a dead server", async () => {
  add("Ana", "ADMIN", "1111");
  signIn("Ana");
  const stop = vi.spyOn(authStore.getState(), "logout").mockImplementation(() => undefined);
  lock();
  await press(/Ana/);
  await type("1111");
  await waitFor(() => expect(isLocked()).toBe(false));
  server.context.sessions.closeAll(restaurantId, people.get("Ana") ?? "");
  lock();
  await screen.findByText(/^Session terminée/);
  stop.mockRestore();
});

it("sets a forgotten PIN with a manager's code, and goes back to the code that was refused", async () => {
  add("Ana", "ADMIN", "1111");
  add("Max", "MANAGER", "3333");
  add("Léo", "CASHIER");
  signIn("Ana");
  lock();
  await press(/Léo/);
  expect(await screen.findByText("Créer mon code")).toBeTruthy();
  expect(screen.queryByRole("button", { name: /Léo/ })).toBeNull();
  await press(/Max/);
  await type("0000");
  await screen.findByText("Choisissez votre nouveau code (4 chiffres)");
  await type("7777");
  await screen.findByText("Tapez à nouveau le nouveau code");
  await type("7778");
  await screen.findByText("Les deux codes ne sont pas pareils");
  await type("7777");
  await screen.findByText("Code PIN de Max pour valider");
  await type("3333");
  await screen.findByText("Choisissez votre nouveau code (4 chiffres)");
  await type("7777");
  await screen.findByText("Tapez à nouveau le nouveau code");
  await type("7777");
  await waitFor(() => expect(isLocked()).toBe(false));
  expect(person()).toBe("Léo");
});

it("lets an owner back in with the account's password; a manager cannot approve for one", async () => {
  add("Ana", "ADMIN", "1111");
  add("Max", "MANAGER", "3333");
  signIn("Max");
  lock();
  await press(/Ana/);
  await press("Code oublié ?");
  await screen.findByText(/^Aucun manager avec un code PIN/);
  await press("Avec mon mot de passe");
  fireEvent.change(screen.getByLabelText("Mot de passe"), { target: { value: PASSWORD } });
  await press("Suivant");
  await screen.findByText("Choisissez votre nouveau code (4 chiffres)");
  await type("4321");
  await screen.findByText("Tapez à nouveau le nouveau code");
  await type("4321");
  await waitFor(() => expect(isLocked()).toBe(false));
  expect(person()).toBe("Ana");
});
