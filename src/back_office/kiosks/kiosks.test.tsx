import { cleanup, fireEvent, render, screen, within } from "@testing-library/react";
import { afterAll, afterEach, beforeAll, expect, it, vi } from "vitest";
import { deviceStatus } from "@/core/device/devices";
import { withStart } from "@/core/lib/edits";
import { notifStore } from "@/core/notify/notifStore";
import { classifyOrders } from "@/core/orders/classifyOrders";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { compareClocks } from "@/core/time/clock";
import { unsavedChangesStore } from "@/ui/unsaved/unsavedChangesStore";
import { kioskKind, type KioskRecord, kioskPilot, saveKioskPilot, steerKiosks } from "../../../server/kiosks/fleet";
import { kinds } from "../../../server/model";
import {
  fetchKioskSlides,
  isCarouselDirty,
  type KioskSlide,
  moveSlide,
  saveKioskSlides,
  validateKioskSlides,
} from "./carousel/kioskSlides";
import { SlideEditor } from "./carousel/SlideEditor";
import {
  isKioskDisplayDirty,
  kioskDisplayDraft,
  kioskDisplayPayload,
  parseIdleTimeout,
} from "./display/kioskDisplayForm";
import { formatLastHeartbeat, isKioskCardPaymentEnabled, type Kiosk, kioskStatus } from "./kiosk";
import { setKioskLocked } from "./kioskService";
import { KiosksPage } from "./KiosksPage";
import {
  assignKioskProfileKiosks,
  createKioskProfile,
  DEFAULT_KIOSK_PROFILE,
  deleteKioskProfile,
  fetchKioskProfiles,
  updateKioskProfile,
} from "./profiles/kioskProfiles";

const PLACE = "bistro";
let backEnd: BackEnd;
const fleet = () => kioskKind(backEnd.context.store);
const put = (name: string, fields: Partial<KioskRecord> = {}) =>
  fleet().put(PLACE, {
    id: name,
    name,
    serialNumber: `S-${name}`,
    ipAddress: null,
    deviceType: "KIOSK",
    lastHeartbeat: new Date().toISOString(),
    locked: false,
    featureFlags: {},
    terminalConfig: null,
    createdAt: new Date().toISOString(),
    ...fields,
  });

beforeAll(async () => {
  backEnd = await openPageOnBackEnd();
  backEnd.addMember(PLACE, "ana@bistro.test");
  const { token, user } = await loginWithPassword("", "ana@bistro.test", PASSWORD);
  authStore.getState().setAuth(token, user, "");
});
afterEach(() => {
  cleanup();
  for (const { id } of fleet().list(PLACE)) fleet().remove(PLACE, id);
  notifStore.setState({ notifs: [] });
  backEnd.faults.dropAnswer = () => false;
});
afterAll(() => backEnd.dispose());

const said = () => notifStore.getState().notifs.map(({ message }) => message);

const openTab = async (name: string) => {
  render(<KiosksPage />);
  fireEvent.click(screen.getByRole("tab", { name }));
};

it("tells a silent kiosk from a paused one", () => {
  const now = Date.parse("2026-03-02T12:00:00Z");
  const kiosk = (locked: boolean, lastHeartbeat: string | null) => ({ locked, lastHeartbeat }) as Kiosk;
  expect(
    [
      kiosk(false, "2026-03-02T11:57:00.000Z"),
      kiosk(true, "2026-03-02T11:57:00.000Z"),
      kiosk(true, "2026-03-02T11:56:59.999Z"),
      kiosk(false, null),
      kiosk(false, "?"),
    ].map((one) => kioskStatus(one, now)),
  ).toEqual(["online", "paused", "offline", "offline", "offline"]);
  expect(formatLastHeartbeat(null)).toBe("Jamais");
  // A tablet whose clock is five minutes ahead takes neither a kiosk nor a till for switched off.
  const lastHeartbeat = new Date(Date.now() - 5 * 60_000).toISOString();
  const statuses = () => [kioskStatus(kiosk(false, lastHeartbeat)), deviceStatus({ active: true, lastHeartbeat })];
  expect(statuses()).toEqual(["offline", "offline"]);
  compareClocks(new Date(lastHeartbeat).toUTCString(), Date.now());
  expect(statuses()).toEqual(["online", "online"]);
  compareClocks(new Date().toUTCString(), Date.now());
  expect(
    [undefined, "", "{}", "noise", '{"cardPayment":null}', '{"cardPayment":false}', { cardPayment: false }].map(
      (featureFlags) => isKioskCardPaymentEnabled({ featureFlags } as Kiosk),
    ),
  ).toEqual([true, true, true, true, true, false, false]);
});

it("pauses all kiosks and names those that it could not reach", async () => {
  put("Entrée");
  put("Comptoir");
  put("Cave", { lastHeartbeat: null });
  backEnd.faults.dropAnswer = ({ url }) => url.includes("Comptoir");
  await openTab("Pilotage");
  const pauseAll = screen.getByRole("button", { name: /Mettre toutes les bornes en pause/ });
  await vi.waitFor(() => expect(pauseAll).toHaveProperty("disabled", false));
  fireEvent.click(pauseAll);
  await vi.waitFor(() => expect(said()).toEqual(["Action impossible sur certaines bornes : Comptoir, Cave"]));
  backEnd.faults.dropAnswer = () => false;
  await vi.waitFor(() => expect(pauseAll).toHaveProperty("disabled", false));
  fireEvent.click(pauseAll);
  await vi.waitFor(() => expect(said().at(-1)).toBe("Bornes en pause, sauf Cave (hors ligne)"));
  cleanup();
  render(<KiosksPage />);
  const card = (await screen.findByRole("heading", { name: "Entrée" })).closest("li") as HTMLElement;
  expect(within(card).getByText("En pause")).toBeTruthy();
});

it("keeps the edits of a profile that could not be saved", async () => {
  put("Entrée");
  await openTab("Profils");
  fireEvent.click(await screen.findByRole("button", { name: "Nouveau profil" }));
  fireEvent.change(await screen.findByLabelText("Nom du profil"), { target: { value: "Midi" } });
  fireEvent.click(screen.getByRole("button", { name: "Entrée" }));
  backEnd.faults.dropAnswer = ({ url }) => url.endsWith("/kiosks");
  fireEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  await vi.waitFor(() => expect(said()).toContain("Action impossible"));
  expect(screen.getByLabelText("Nom du profil")).toHaveProperty("value", "Midi");
  backEnd.faults.dropAnswer = () => false;
  fireEvent.click(screen.getByRole("button", { name: "Enregistrer" }));
  expect(await screen.findByText("Entrée · Toute la journée")).toBeTruthy();
});

it("pauses with too many orders and resumes after a while", () => {
  const { store } = backEnd.context;
  put("Entrée");
  const at = (minutes: number) => new Date(Date.UTC(2026, 2, 2, 12, minutes));

  const isPausedAt = (minutes: number) => {
    steerKiosks(store, PLACE, at(minutes));
    return fleet().get(PLACE, "Entrée").locked;
  };

  saveKioskPilot(store, PLACE, { ...kioskPilot(store, PLACE), autoPauseThreshold: 5, autoResumeMinutes: 10 });
  const orders = store.kind<{ id: string; status: string }>("order", { state: ({ status }) => status });
  for (let id = 1; id <= 6; id++) orders.put(PLACE, { id: `o-${id}`, status: "PAID" });
  expect(isPausedAt(0)).toBe(true);
  expect(isPausedAt(15)).toBe(true);
  orders.put(PLACE, { id: "o-1", status: "READY" });
  expect(isPausedAt(20)).toBe(false);
  for (let id = 1; id <= 6; id++) orders.remove(PLACE, `o-${id}`);
});

it("counts as the board does, and goes on after somebody resumed a kiosk until the rush is over", async () => {
  const { store } = backEnd.context;
  put("Entrée");
  saveKioskPilot(store, PLACE, { ...kioskPilot(store, PLACE), autoPauseThreshold: 5, autoResumeMinutes: null });
  const { orders } = kinds(store);
  const serve = (id: number, status: string, isHeld = false) =>
    orders.put(PLACE, {
      id: `o-${id}`,
      status,
      createdAt: new Date().toISOString(),
      items: [{ isHeld }, { isHeld: false }],
    } as never);

  const isPaused = () => {
    steerKiosks(store, PLACE, new Date());
    return fleet().get(PLACE, "Entrée").locked;
  };

  const check = (expected: boolean) => {
    const waiting = classifyOrders(orders.list(PLACE) as never).toPrepare.length;
    expect([waiting > 5, isPaused()]).toEqual([expected, expected]);
  };

  for (let table = 1; table <= 7; table++) serve(table, "PENDING");
  check(false);
  for (let table = 1; table <= 3; table++) serve(table, "PENDING", true);
  for (let id = 4; id <= 6; id++) serve(id, "PAID");
  check(true);

  await setKioskLocked("Entrée", false);
  expect(isPaused()).toBe(false);
  serve(6, "READY");
  expect(isPaused()).toBe(false);
  serve(6, "PAID");
  expect(isPaused()).toBe(false);
  for (let id = 5; id <= 6; id++) serve(id, "READY");
  expect(isPaused()).toBe(false);
  for (let id = 5; id <= 6; id++) serve(id, "PAID");
  expect(isPaused()).toBe(true);
  for (let id = 1; id <= 7; id++) orders.remove(PLACE, `o-${id}`);
});

it("checks and orders the welcome slides", () => {
  const slide = (id: string, title = id) =>
    ({ id, title, kicker: "", text: "", meta: "", image: null, enabled: true }) as KioskSlide;
  const three = [slide("a"), slide("b"), slide("c")];
  const order = (slides: readonly KioskSlide[]) => slides.map(({ id }) => id).join("");
  expect([moveSlide(three, 0, 2), moveSlide(three, 1, 1), moveSlide(three, 2, 3)].map(order)).toEqual([
    "bca",
    "abc",
    "abc",
  ]);
  expect(isCarouselDirty(moveSlide(moveSlide(three, 0, 1), 1, 0), three, 6, 6)).toBe(false);
  expect(validateKioskSlides(Array.from({ length: 9 }, (_, index) => slide(String(index), " ")))).toBe(
    "Un carrousel contient au plus 8 diapositives.",
  );
  expect(validateKioskSlides([slide("a"), slide("b", " ")])).toBe("Donne un titre à la diapositive.");
});

it("sends the kiosks' whole look, in which only what was edited differs from its start", () => {
  const config = { primaryColor: "#fff", attractTitle: "Bonjour", idleTimeout: 30, kioskProductColumns: 1 };
  const form = kioskDisplayDraft(config);
  expect(isKioskDisplayDirty({ ...form, attractTitle: "Bonjour " }, config)).toBe(false);
  const { ours, ...sent } = kioskDisplayPayload(config, { ...form, attractTitle: " ", idleTimeout: "0030" });
  expect(sent).toMatchObject({
    primaryColor: "#fff",
    attractVideo: null,
    attractTitle: null,
    idleTimeout: 30,
    kioskProductColumns: 0,
  });
  expect(["font", "attractScreens"].filter((field) => field in sent)).toEqual([]);
  expect(ours).toMatchObject({
    startedFrom: {
      primaryColor: "#fff",
      attractTitle: "Bonjour",
      idleTimeout: 30,
      kioskProductColumns: 0,
    },
  });
  expect(["", "3601", "12345", "1a", "0", " 3600 "].map(parseIdleTimeout)).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
    0,
    3600,
  ]);
});

it("keeps what two people do to the welcome slides, and to a profile, at the same time", async () => {
  backEnd.knowAdditions();
  const slide = (id: string, title = id) => ({ id, title, kicker: "", text: "", meta: "", image: null, enabled: true });
  const titles = ({ slides }: { slides: KioskSlide[] }) => slides.map(({ title }) => title);
  const empty = await fetchKioskSlides();
  const both = await saveKioskSlides({ slides: ["a", "b", "c"].map((id) => slide(id)), seconds: 6 }, empty);
  await saveKioskSlides({ slides: [slide("a", "A"), slide("c"), slide("d")], seconds: 6 }, both);
  const saved = await saveKioskSlides(
    { slides: [slide("a"), slide("b"), slide("c", "C"), slide("e")], seconds: 10 },
    both,
  );

  expect([titles(saved), saved.seconds]).toEqual([["A", "C", "e", "d"], 10]);
  await saveKioskSlides(empty, saved);

  for (const name of ["Entrée", "Comptoir"]) put(name);
  const { id } = await createKioskProfile({ ...DEFAULT_KIOSK_PROFILE }, 0);
  for (const kiosk of ["Entrée", "Comptoir"])
    await assignKioskProfileKiosks(id, { kioskIds: [kiosk], ours: { startedFrom: { kioskIds: [] } } });
  for (const category of ["vins", "glaces"])
    await updateKioskProfile(
      id,
      withStart({ ...DEFAULT_KIOSK_PROFILE, hiddenCategoryIds: [category] }, DEFAULT_KIOSK_PROFILE),
    );
  const profile = (await fetchKioskProfiles()).find((each) => each.id === id);
  expect(profile).toMatchObject({
    hiddenCategoryIds: ["vins", "glaces"],
    kiosks: [{ id: "Entrée" }, { id: "Comptoir" }],
  });
  await deleteKioskProfile(id);
});

it("keeps the picture of a slide that was confirmed while it was on its way", async () => {
  const slide = { id: "s", kicker: "", title: "Fraises", text: "", meta: "", image: null, enabled: true };
  const submitted = vi.fn();
  const { container } = render(
    <SlideEditor slide={slide} onTyping={() => undefined} onCancel={() => undefined} onSubmit={submitted} />,
  );

  fireEvent.change(container.querySelector("input[type=file]") as HTMLInputElement, {
    target: { files: [new File([new Uint8Array([0xff, 0xd8, 0xff, 0xe0])], "fraises.jpg", { type: "image/jpeg" })] },
  });
  // Another tap reaches the form before the picture does.
  fireEvent.click(screen.getByRole("button", { name: "Valider" }));
  expect(submitted).not.toHaveBeenCalled();
  fireEvent.click(await screen.findByRole("button", { name: "Envoyer sans recadrer" }));
  await vi.waitFor(() =>
    expect(submitted).toHaveBeenCalledWith(expect.objectContaining({ image: expect.stringMatching(/./) })),
  );
});

it("asks before a slide that is being written is left behind", async () => {
  await openTab("Visuels");
  fireEvent.click(await screen.findByRole("button", { name: "Ajouter un visuel" }));
  fireEvent.change(screen.getByPlaceholderText("Ex. Fraise Dubaï"), { target: { value: "Fraises " } });
  const left = vi.fn();
  const leaving = unsavedChangesStore.getState().guardedNavigate(left);
  unsavedChangesStore.getState().resolvePendingConfirmation("save");
  await leaving;
  expect(left).toHaveBeenCalled();
  expect((await fetchKioskSlides()).slides.map(({ title }) => title)).toEqual(["Fraises"]);
});

it("takes a slide that is confirmed as it was for no edit", async () => {
  await saveKioskSlides(
    { slides: [{ id: "s", kicker: "", title: "Glaces", text: "", meta: "", image: null, enabled: true }], seconds: 6 },
    await fetchKioskSlides(),
  );
  await openTab("Visuels");
  fireEvent.click(await screen.findByRole("button", { name: "Modifier Glaces" }));
  fireEvent.click(screen.getByRole("button", { name: "Valider" }));
  expect(screen.getByRole("button", { name: "Enregistrer le carrousel" })).toHaveProperty("disabled", true);
});
