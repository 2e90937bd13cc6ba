import { readdirSync, readFileSync } from "node:fs";
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { MemoryRouter, Route, Routes } from "react-router";
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import type { Device } from "@/core/device/devices";
import { notifStore } from "@/core/notify/notifStore";
import { DEFAULT_ROLE_PERMISSIONS, type PermissionKey } from "@/core/permissions/catalogue";
import { permissionsStore } from "@/core/permissions/permissionsStore";
import { authStore } from "@/core/session/authStore";
import type { User } from "@/core/session/user";
import { fetchStaff } from "@/core/staff/staffService";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { traceActionLabel, traceCategory, traceEntryDetail, traceEntryTitle } from "@/orders/trace/traceTexts";
import { unsavedChangesStore } from "@/ui/unsaved/unsavedChangesStore";
import {
  allowedDeviceIdsFromSelection,
  formatWorkHours,
  selectedTillsFromAllowed,
  visibleTills,
} from "./access/access";
import { generatePin } from "./employees/pins";
import { EmployeePage } from "./member/EmployeePage";
import { countRoles, personInitials } from "./people";
import { overrideMapOf, overridesOf, switchRight } from "./rights/overrides";
import { TeamPage } from "./TeamPage";
import { fetchMemberActivity } from "./teamService";

let backEnd: BackEnd;
beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember("bistro", "ana@bistro.test");
  backEnd.addMember("bistro", "max@bistro.test", "MANAGER");
});
beforeEach(async () => {
  await signIn();
  notifStore.setState({ notifs: [] });
});
afterEach(() => {
  cleanup();
  backEnd.faults.dropAnswer = () => false;
});
afterAll(() => backEnd.dispose());

const accounts = () => backEnd.context.sessions.accounts;
const said = () => notifStore.getState().notifs.map(({ message }) => message);
const open = (address: string) =>
  render(
    <MemoryRouter initialEntries={[address]}>
      <Routes>
        <Route path="/team" element={<TeamPage />} />
        <Route path="/team/members/:memberId" element={<EmployeePage />} />
      </Routes>
    </MemoryRouter>,
  );

it("keeps the edits and the screen when the rights could not be saved", async () => {
  open("/team?tab=roles");
  const box = await screen.findByRole("checkbox", { name: "Caissier : Encaisser" });
  fireEvent.click(box);
  backEnd.faults.dropAnswer = ({ url }) => url.includes("role-permissions");
  const left = vi.fn();
  const leaving = unsavedChangesStore.getState().guardedNavigate(left);
  unsavedChangesStore.getState().resolvePendingConfirmation("save");
  await leaving.catch(() => undefined);
  expect(left).not.toHaveBeenCalled();
  expect(said()).toContain("Droits non enregistrés");
  expect(box).toHaveProperty("checked", false);
});

it("holds a cashier elsewhere to rights taken away here at their next payment", async () => {
  const id = backEnd.addMember("bistro", "léo@bistro.test", "CASHIER");
  const token = backEnd.context.sessions.open("bistro", accounts().get("bistro", id));

  const call = async (path: string, body: object) => {
    const answer = await fetch(`${backEnd.url}${path}`, {
      method: "POST",
      headers: { authorization: `Bearer ${token}`, "content-type": "application/json" },
      body: JSON.stringify(body),
    });

    return { status: answer.status, body: (await answer.json()) as { order: { id: string } } };
  };

  const pay = async () => {
    const { order } = (
      await call("/api/orders", {
        restaurantId: "bistro",
        items: [],
        customItems: [{ name: "Soupe", price: 5, quantity: 1 }],
      })
    ).body;

    return (await call("/api/payments/counter", { orderId: order.id })).status;
  };

  backEnd.context.store.saveSetting("bistro", "role-permissions", DEFAULT_ROLE_PERMISSIONS);
  expect(await pay()).toBe(200);
  open("/team?tab=roles");
  fireEvent.click(await screen.findByRole("checkbox", { name: "Caissier : Encaisser" }));
  fireEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await vi.waitFor(() => expect(said()).toContain("Droits enregistrés"));
  expect(await pay()).toBe(403);
});

it("gives nobody back a right that a colleague took away meanwhile", async () => {
  const { store } = backEnd.context;
  const without = (key: string) => ({
    ...DEFAULT_ROLE_PERMISSIONS,
    MANAGER: DEFAULT_ROLE_PERMISSIONS.MANAGER.filter((known) => known !== key),
  });

  store.saveSetting("bistro", "role-permissions", DEFAULT_ROLE_PERMISSIONS);
  const id = backEnd.addMember("bistro", "noe@bistro.test", "CASHIER");
  const revoke = (...revoked: PermissionKey[]) =>
    accounts().patch("bistro", id, { overrides: { granted: [], revoked } });

  open("/team?tab=roles");
  fireEvent.click(await screen.findByRole("checkbox", { name: "Caissier : Encaisser" }));
  store.saveSetting("bistro", "role-permissions", without("refund"));
  fireEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await vi.waitFor(() => expect(said()).toContain("Droits enregistrés"));
  const roles = store.setting("bistro", "role-permissions", DEFAULT_ROLE_PERMISSIONS);
  expect([roles.MANAGER.includes("refund"), roles.CASHIER.includes("process_payment")]).toEqual([false, false]);
  cleanup();

  open(`/team/members/${id}?tab=rights`);
  fireEvent.click(await screen.findByRole("switch", { name: "Ouvrir le tiroir-caisse" }));
  revoke("void_item");
  fireEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await vi.waitFor(() => expect(said()).toContain("Droits de noe enregistrés"));
  expect(accounts().get("bistro", id).overrides?.revoked).toContain("void_item");
});

it("tells a member that does not exist from a server that does not answer", async () => {
  backEnd.faults.dropAnswer = ({ url }) => url.includes("/employees") || url.includes("/members");
  open("/team/members/nobody");
  await vi.waitFor(() => expect(screen.queryByRole("tablist")).toBeNull());
  const retry = screen.getByRole("button", { name: /R[ée]essayer/ });
  expect(screen.queryByText("Membre introuvable.")).toBeNull();
  backEnd.faults.dropAnswer = () => false;
  fireEvent.click(retry);
  expect(await screen.findByText("Membre introuvable.", {})).toBeTruthy();
});

it.each(["plain", "ours"])(
  "reads what a member sold as numbers, however the server writes them: %s",
  async (server) => {
    if (server === "ours") backEnd.knowAdditions();
    const { stats } = await fetchMemberActivity(authStore.getState().user?.id ?? "", "2020-01-01", "2020-01-02");
    // The page says in the colour of a warning what is not zero.
    expect(stats).toMatchObject({ revenue: 0, discountAmount: 0, refundedAmount: 0, tips: 0 });
  },
);

it("opens on what somebody with the rights' right alone may read, without a word of error", async () => {
  const id = backEnd.addMember("bistro", "ines@bistro.test", "CASHIER");
  accounts().patch("bistro", id, {
    overrides: { granted: ["manage_roles"], revoked: [...DEFAULT_ROLE_PERMISSIONS.CASHIER] },
  });
  await signIn("ines@bistro.test");
  await permissionsStore.getState().load();
  open("/team");
  expect(await screen.findByText("max")).toBeTruthy();
  expect(screen.queryByText("Ajouter un caissier")).toBeNull();
  // The manager is above them.
  expect([screen.queryByRole("button", { name: /max/ }), screen.queryByRole("button", { name: /ines/ })]).toMatchObject(
    [null, {}],
  );
  cleanup();
  open(`/team/members/${id}`);
  expect(await screen.findByRole("heading", { name: "Droits de ines" })).toBeTruthy();
  expect(said()).toEqual([]);
  permissionsStore.setState({ mine: null });
});

it("lets the only owner name another one", async () => {
  backEnd.knowAdditions();
  const id = backEnd.addMember("bistro", "eve@bistro.test", "MANAGER");
  open(`/team/members/${id}?tab=rights`);
  fireEvent.click(await screen.findByRole("button", { name: "Patron" }));
  fireEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await vi.waitFor(() => expect(accounts().get("bistro", id).role).toBe("ADMIN"));
});

it("offers an owner who leaves to the other owners alone", async () => {
  const id = backEnd.addMember("bistro", "paul@bistro.test", "ADMIN");
  const tabs = () => screen.getAllByRole("tab").map(({ textContent }) => textContent);
  open(`/team/members/${id}?tab=settings`);
  fireEvent.click(await screen.findByText("Désactiver le compte"));
  await vi.waitFor(() => expect(said()).toEqual(["Employé désactivé"]));
  expect(accounts().get("bistro", id).active).toBe(false);
  // An owner has every right, at every till.
  expect(tabs()).toEqual(["Aperçu", "Pourboires", "Réglages", "Traçabilité"]);
  cleanup();
  await signIn("max@bistro.test");
  await permissionsStore.getState().load();
  open(`/team/members/${id}?tab=settings`);
  await screen.findByText("Inactif");
  expect(tabs()).not.toContain("Réglages");
  permissionsStore.setState({ mine: null });
});

it("sends no PIN of three digits, and lets nobody leave as if it were saved", async () => {
  const id = backEnd.addMember("bistro", "zoe@bistro.test", "CASHIER");
  open(`/team/members/${id}?tab=settings`);
  fireEvent.change(await screen.findByLabelText("Nouveau code PIN"), { target: { value: "12a3" } });
  expect(screen.getByText("Le code PIN fait 4 chiffres.")).toBeTruthy();
  const left = vi.fn();
  const leaving = unsavedChangesStore.getState().guardedNavigate(left);
  unsavedChangesStore.getState().resolvePendingConfirmation("save");
  await leaving;
  expect(left).not.toHaveBeenCalled();
  fireEvent.change(screen.getByLabelText("Nouveau code PIN"), { target: { value: "1234" } });
  fireEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await vi.waitFor(() => expect(said()).toContain("Employé mis à jour"));
  expect(accounts().get("bistro", id).pinDigest).toBeTruthy();
});

it("gives an owner who is alone the first code of the team", async () => {
  const { id } = authStore.getState().user as User;
  open("/team");
  fireEvent.click(await screen.findByRole("button", { name: /ana@bistro\.test/ }));
  fireEvent.click(await screen.findByRole("tab", { name: "Réglages" }));
  fireEvent.change(screen.getByLabelText("Nouveau code PIN"), { target: { value: "4071" } });

  const save = async (password: string) => {
    fireEvent.change(screen.getByLabelText("Mot de passe de votre compte"), { target: { value: password } });
    fireEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
    await vi.waitFor(() => expect(said()).toHaveLength(1));
    const words = said();
    notifStore.setState({ notifs: [] });
    return words;
  };

  expect(await save("wrong")).toEqual(["Mot de passe incorrect"]);
  expect(accounts().get("bistro", id).pinDigest).toBeUndefined();
  expect(await save(PASSWORD)).toEqual(["Nouveau code enregistré"]);
  expect((await fetchStaff()).find((member) => member.id === id)?.pinSet).toBe(true);
});

describe("a person's own rights", () => {
  it("come back as they were when they are switched off and on again", () => {
    const saved = overrideMapOf({ granted: ["refund"], revoked: ["open_drawer"] });
    const role = ["refund", "open_drawer"] as const;
    const off = switchRight(saved, saved, role, "refund");
    expect(overridesOf(off)).toEqual({ granted: [], revoked: ["refund", "open_drawer"] });
    expect(overridesOf(switchRight(off, saved, role, "refund")).granted).toEqual(["refund"]);
    expect(overridesOf(switchRight(saved, saved, role, "open_drawer")).revoked).toEqual([]);
  });
});

it("lists the tills that a member may use", () => {
  const now = Date.parse("2026-03-31T12:00:00Z");
  const till = (identifier: string, lastHeartbeat: string | null, active = true) =>
    ({ identifier, lastHeartbeat, active }) as Device;
  const tills = [
    till("bar", "2026-03-01T12:00:00Z"),
    till("old", "2026-02-28T12:00:00Z"),
    till("new", null),
    till("off", "2026-03-31T12:00:00Z", false),
  ];

  expect(visibleTills(tills, [], now).map(({ identifier }) => identifier)).toEqual(["bar"]);
  expect(visibleTills(tills, ["old", "off"], now).map(({ identifier }) => identifier)).toEqual(["bar", "old", "off"]);
  expect([selectedTillsFromAllowed([], ["a", "b"]), selectedTillsFromAllowed(["b", "gone"], ["a", "b"])]).toEqual([
    ["a", "b"],
    ["b"],
  ]);
  expect([[], ["b", "a"], ["b"]].map((selection) => allowedDeviceIdsFromSelection(selection, ["a", "b"]))).toEqual([
    null,
    [],
    ["b"],
  ]);
  expect([formatWorkHours(null), formatWorkHours({ start: "09:00", end: "17:30" })]).toEqual(["Présent", "09h–17h30"]);
});

it("names people and makes their codes", () => {
  const person = (name: string | null) => personInitials({ name, email: "zoe@x.fr" });
  expect([person("Jean Paul Sartre"), person(" léa "), person(null)]).toEqual(["JP", "LÉ", "ZO"]);
  const draws = [0.5555, 0.00001, 0.0042];
  expect(generatePin(() => draws.shift() ?? 0.5)).toBe("0042");
  expect(countRoles(["ADMIN", "MANAGER", "SUPER_ADMIN"])).toEqual({ owner: 1, manager: 1, cashier: 1 });
});

describe("the activity log", () => {
  it("has words for everything that the back end writes down", () => {
    const code = readdirSync("server", { recursive: true, encoding: "utf8" })
      .filter((path) => path.endsWith(".ts") && !path.endsWith(".test.ts"))
      .map((path) => readFileSync(`server/${path}`, "utf8"))
      .join("\n");
    const written = [...code.matchAll(/(?:trace\(|note\([^"\n]*|action: )"([A-Z_]{4,})"/g)].map(
      ([, action = ""]) => action,
    );

    expect(written.length).toBeGreaterThan(15);
    expect(
      [...new Set(written)].filter((action) => traceActionLabel(action).toUpperCase().replaceAll(" ", "_") === action),
    ).toEqual([]);
  });

  it("says what was done, to what, how much and why", () => {
    const entry = (action: string, more: object = {}) => ({ id: "1", at: "", action, ...more });
    const cancelled = entry("ITEM_CANCELLED", {
      label: "Soupe",
      detail: { quantity: 2, amount: 9.5, reason: "Froide", source: "WAITER_APP" },
    });

    expect([traceEntryTitle(cancelled), traceEntryDetail(cancelled)]).toEqual([
      "Article annulé · Soupe",
      "×2 · 9.50 · Froide · app serveurs",
    ]);
    expect(traceEntryDetail(entry("DISCOUNT", { detail: { amount: 0, discountAmount: 5 } }))).toBeUndefined();
    expect(
      [
        entry("STAFF_ACTION", { label: "Fond de CAISSE" }),
        entry("STAFF_ACTION"),
        entry("NEW_THING"),
        entry("CASH_DRAWER_OPEN"),
      ].map(traceCategory),
    ).toEqual(["cash", "change", "account", "account"]);
    expect([traceEntryTitle(entry("STAFF_ACTION")), traceEntryTitle(entry("NEW_THING"))]).toEqual([
      "Modification",
      "New thing",
    ]);
  });
});
