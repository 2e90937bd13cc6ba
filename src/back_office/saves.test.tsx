/*
 * Tests that saving from a back-office form changes what the person edited and keeps what a
 * colleague saved in the same record. A table describes the forms as data, and one test body plays
 * each entry: create the record if needed, open the form, let the colleague save, carry out the
 * steps, then compare what is stored. Everything runs twice, against the full back end and against
 * a plain server. The tests of a run share one server, so what one stores is still there for the
 * next. Terminal settings and order numbers have tests of their own.
 */
import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import type { ReactNode } from "react";
import { MemoryRouter, Route, Routes } from "react-router";
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from "vitest";
import { getClient } from "@/core/http/client";
import { asList, asRecord, isRecord, type JsonRecord } from "@/core/lib/json";
import { notifStore } from "@/core/notify/notifStore";
import { getDeviceId } from "@/core/session/device";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { salesRulesStore } from "@/pricing/salesRules/salesRulesStore";
import { deviceSettingsStore, hasPendingDeviceSettingsSave } from "@/settings/device/deviceSettingsStore";
import { brandThemeStore } from "@/ui/theme";
import { KNOWN } from "../../server/testing/plain/known/endpoints";
import { ANYTHING, type Known } from "../../server/testing/plain/known/known";
import { CustomerGroupsSection } from "./customers/groups/CustomerGroupsSection";
import { LoyaltySettingsSection } from "./customers/program/LoyaltySettingsSection";
import { CustomerDetailPage } from "./customers/record/CustomerDetailPage";
import { WelcomeCarousel } from "./kiosks/carousel/WelcomeCarousel";
import { KioskSettings } from "./kiosks/display/KioskSettings";
import { KioskPauseSettings } from "./kiosks/KioskPauseSettings";
import { DEFAULT_KIOSK_PROFILE } from "./kiosks/profiles/kioskProfiles";
import { KioskProfilesTab } from "./kiosks/profiles/KioskProfilesTab";
import { DeliverySection } from "./settings/delivery/DeliverySection";
import { LiveTrackingSection } from "./settings/devices/LiveTrackingSection";
import { EstablishmentSection } from "./settings/establishment/EstablishmentSection";
import { BrandDesignGroup } from "./settings/general/BrandDesignGroup";
import { MenuSettingsSection } from "./settings/menu/MenuSettingsSection";
import { ReportSettings } from "./settings/reports/ReportSettings";
import { SalesSettings } from "./settings/sales/SalesSettings";
import { TPESection } from "./settings/terminal/TPESection";
import { MemberSettingsTab } from "./team/member/MemberSettingsTab";
import { type Employee, fetchEmployees } from "./team/teamService";

/** One step of a person at the screen: what is looked for, and what is typed into it. */
type Step = [role: string, name: string | RegExp, typed?: string];

interface Save {
  /** Where the record is read and saved. With `created`, the list that it is put into first. */
  path: string;
  /**
   * Posted to the path before the form opens. The save is then expected at the path followed by
   * the record's id.
   */
  created?: object;
  /** The record in the answer, as it is sent. */
  within?: (answer: JsonRecord) => unknown;
  open: () => ReactNode | Promise<ReactNode>;
  /**
   * Carried out in order. A step without text is a click; one with text replaces the value of the
   * control.
   */
  steps: Step[];
  /**
   * The fields that the steps should leave in the record, as stored and not as typed: " Zinc " is
   * entered and "Zinc" expected.
   */
  mine: object;
  /** What a colleague saves of the same record. */
  theirs: object;
  /** The till reads the record again before it saves it: a plain server, too, keeps what a colleague has saved. */
  isReadAgain?: boolean;
}

const SAVE: Step = ["button", "Enregistrer"];
const SETTINGS = "/api/admin/settings";
const slide = (title: string) => ({ id: title, title, kicker: "", text: "", meta: "", image: null, enabled: true });
const first = (list: unknown) => asList(list)[0];

/**
 * Within an entry, mine and theirs touch different fields, so the loss of either one shows. Some
 * differ only inside a nested object, as with kds.hideReady and kds.lateAlertMinutes, which
 * catches a save that replaces the whole object. Entries whose steps end without a save button
 * belong to forms that save on the click itself.
 */
const SAVES: Record<string, Save> = {
  identity: {
    path: `${SETTINGS}/restaurant-info`,
    within: ({ restaurantInfo }) => restaurantInfo,
    open: () => <EstablishmentSection />,
    steps: [["textbox", "Nom commercial", " Zinc "], SAVE],
    mine: { name: "Zinc" },
    theirs: { phone: "0102030405" },
  },
  "opening hours": {
    path: `${SETTINGS}/hours`,
    open: () => <EstablishmentSection />,
    steps: [["switch", "Lundi : fermé"], SAVE],
    mine: { openingHours: { monday: { closed: true } } },
    theirs: { openingHours: { friday: { open: "18:00", close: "23:30" } } },
  },
  "brand theme": {
    path: "/api/admin/brand-theme",
    within: ({ data }) => asRecord(data).theme,
    // The store is loaded before rendering, so the form starts from the theme that the server
    // keeps.
    open: () =>
      brandThemeStore
        .getState()
        .load()
        .then(() => <BrandDesignGroup />),
    steps: [["button", "Arrondis"]],
    mine: { radius: "round" },
    theirs: { accent: "#E04848" },
  },
  "menu settings": {
    path: `${SETTINGS}/menu`,
    open: () => <MenuSettingsSection />,
    steps: [["button", "Chaque jour"]],
    mine: { autoRestock: "DAILY" },
    theirs: { defaultVatRate: 20 },
  },
  "sales rules": {
    path: `${SETTINGS}/sales-rules`,
    open: () =>
      salesRulesStore
        .getState()
        .load()
        .then(() => <SalesSettings />),
    steps: [["switch", "Demander le prénom du client"]],
    mine: { askCustomerFirstName: true },
    theirs: { discountRoles: "OWNER" },
    isReadAgain: true,
  },
  reports: {
    path: `${SETTINGS}/reports`,
    open: () => <ReportSettings />,
    steps: [["switch", "Envoyer au patron"], ["textbox", "Adresse e-mail", "a@b.fr "], SAVE],
    mine: { ownerReportsEnabled: true, ownerReportEmail: "a@b.fr" },
    theirs: { reportFrequency: "MONTHLY" },
  },
  alerts: {
    path: `${SETTINGS}/ai-alerts`,
    open: () => <ReportSettings />,
    steps: [["textbox", "Adresse des alertes", "a@b.fr"], SAVE],
    mine: { aiAlertsEmail: "a@b.fr" },
    theirs: { aiAlertsEnabled: true },
  },
  "live tracking": {
    path: "/api/admin/kds/settings",
    within: ({ settings }) => settings,
    open: () => <LiveTrackingSection />,
    steps: [["switch", "Masquer les commandes prêtes"]],
    mine: { kds: { hideReady: true } },
    theirs: { kds: { lateAlertMinutes: 30 }, cds: { sound: false } },
  },
  delivery: {
    path: "/api/delivery/admin/config",
    // Before anything has been configured the answer has no config. These values stand in for it,
    // so that the colleague's save is laid over a full record instead of an empty one.
    within: ({ config }) =>
      config ?? { active: true, source: "CUSTOM", callbackUrl: null, apiBaseUrl: null, clientId: null },
    open: () => <DeliverySection />,
    steps: [
      ["switch", "Réception des commandes livraison"],
      ["button", "Enregistrer la configuration livraison"],
    ],
    mine: { active: false },
    theirs: { externalStoreId: "R-12" },
  },
  "kiosk slides": {
    path: "/api/admin/kiosk-slides",
    open: () => <WelcomeCarousel />,
    steps: [
      ["combobox", /^Défilement/, "10"],
      ["button", "Enregistrer le carrousel"],
    ],
    mine: { seconds: 10 },
    theirs: { slides: [slide("Glaces")] },
  },
  "kiosk display": {
    path: "/api/admin/config",
    within: ({ config }) => config,
    open: () => <KioskSettings />,
    steps: [["textbox", "Titre", "Bonjour"], SAVE],
    mine: { attractTitle: "Bonjour" },
    theirs: { primaryColor: "#112233", idleTimeout: 90 },
  },
  "kiosk pause": {
    path: "/api/admin/kiosk-pilot",
    within: ({ settings }) => settings,
    open: () => <KioskPauseSettings />,
    steps: [["textbox", "Message affiché sur la borne", "Un instant"], SAVE],
    mine: { pauseMessage: "Un instant" },
    theirs: { autoResumeMinutes: 15 },
  },
  "kiosk profile": {
    path: "/api/admin/kiosk-profiles",
    created: { ...DEFAULT_KIOSK_PROFILE },
    within: ({ profiles }) => first(profiles),
    open: () => <KioskProfilesTab kiosks={[]} />,
    steps: [["switch", "Proposer des suggestions"], SAVE],
    mine: { flow: { upsell: false } },
    theirs: { name: "Midi", flow: { loyalty: false } },
  },
  loyalty: {
    path: `${SETTINGS}/loyalty`,
    // Narrows the answer to the listed fields, so that whatever else it holds is not sent back in
    // the colleague's save.
    within: ({ data }) =>
      Object.fromEntries(
        ["enabled", "mode", "expiryMonths", "kioskRedeem", "collectPhone"].map((field) => [
          field,
          asRecord(data)[field],
        ]),
      ),
    open: () => <LoyaltySettingsSection />,
    steps: [["switch", /^Demander le numéro à la borne/], SAVE],
    mine: { collectPhone: true },
    theirs: { expiryMonths: 24 },
  },
  "customer group": {
    path: "/api/admin/customer-groups",
    created: { name: "Voisins", discountPercent: 10, scope: "ALL", stackable: true, active: true },
    within: ({ data }) => first(data),
    open: () => <CustomerGroupsSection />,
    steps: [["button", "Modifier Voisins"], ["textbox", "Remise (%)", "15"], SAVE],
    mine: { discountPercent: 15 },
    theirs: { stackable: false },
    isReadAgain: true,
  },
  customer: {
    path: "/api/admin/customers",
    created: { name: "Léa Petit", phone: "0639980101" },
    within: ({ customers }) => first(customers),
    open: () => <CustomerDetailPage />,
    steps: [["button", "Modifier"], ["textbox", "Notes", "Terrasse"], SAVE],
    mine: { notes: "Terrasse" },
    theirs: { city: "Lyon" },
    isReadAgain: true,
  },
  member: {
    path: "/api/admin/employees",
    created: { name: "Tom", email: "tom@bistro.test", password: "un mot de passe" },
    // Picked by role instead of position, because the list can hold other accounts besides the one
    // created here.
    within: ({ data }) => asList(data).find((member) => asRecord(member).role === "CASHIER"),
    // Runs after the record was created, so Tom can be fetched. The new PIN is not compared, which
    // is why mine is empty: this entry shows that the save is accepted and that the colleague's
    // new name survives it.
    open: async () => {
      const tom = (await fetchEmployees()).find(({ role }) => role === "CASHIER") as Employee;

      return (
        <MemberSettingsTab employee={tom} roleLabel="" onSaved={vi.fn()} onToggleActive={vi.fn()} onDelete={vi.fn()} />
      );
    },
    steps: [["label", "Nouveau code PIN", "4321"], SAVE],
    mine: {},
    theirs: { name: "Thomas" },
  },
};

/**
 * Merges field by field at every depth and replaces whatever is not a record. { kds: { a: 1, b: 2
 * } } with { kds: { b: 3 } } gives { kds: { a: 1, b: 3 } }, where a plain spread would lose a.
 * Neither argument is modified.
 */
const laidOver = (record: unknown, changes: unknown): unknown =>
  isRecord(changes)
    ? {
        ...asRecord(record),
        ...Object.fromEntries(
          Object.entries(changes).map(([field, value]) => [field, laidOver(asRecord(record)[field], value)]),
        ),
      }
    : changes;

/**
 * Waits until at least one element matches and rejects if none appears in time. The last match is
 * taken because several controls may share a role and a name. "label" is no ARIA role here but
 * selects the search by label text, which the PIN step uses.
 */
const find = async ([role, name]: Step) =>
  (await (role === "label" ? screen.findAllByLabelText(name) : screen.findAllByRole(role, { name }))).at(
    -1,
  ) as HTMLElement;

/** Of a record that was read, what a server takes back. */
function takenBack(value: unknown, known: Known = ANYTHING): unknown {
  // An endpoint without an entry in KNOWN passes undefined, the default applies, and the value
  // goes back whole.
  if (known === ANYTHING || typeof value !== "object" || value === null) return value;
  // The entries of a list share one description, so it is passed on unchanged.
  if (Array.isArray(value)) return value.map((entry) => takenBack(entry, known));

  // Drops each field that the description does not name: with only a known, { a: 1, b: 2 } becomes
  // { a: 1 }.
  return Object.fromEntries(
    Object.entries(value).flatMap(([field, inner]) => (known[field] ? [[field, takenBack(inner, known[field])]] : [])),
  );
}

// The flag, not the title, drives the run: it sets up the server, decides when the colleague saves
// and selects the expected results.
describe.each([
  ["our back end, where a colleague saves while the form is open", false],
  ["a plain server, which takes whole records only", true],
])("with %s", (_server, plain) => {
  let backEnd: BackEnd;
  /** The status of every save that was answered, by its address. */
  let answers: Array<[string, number]> = [];
  beforeAll(async () => {
    backEnd = await openPageOnBackEnd({
      demo: "none",
      additions: !plain,
      // Recorded on the server once a response has gone out, so the list shows what was answered
      // and not merely what was sent. Reads and creations are ignored.
      extend: (app) =>
        void app.addHook(
          "onResponse",
          async ({ method, url }, { statusCode }) => void (method === "PUT" && answers.push([url, statusCode])),
        ),
    });
    backEnd.addMember("bistro", "ana@bistro.test");
    await signIn();
  });
  afterEach(() => {
    cleanup();
    // Notifications live in a store that outlasts the rendered page. The terminal test expects
    // exactly one, so those of earlier tests must be gone.
    notifStore.setState({ notifs: [] });
  });
  afterAll(() => backEnd.dispose());

  it.each(Object.entries(SAVES))(
    "saves %s and keeps the rest",
    async (_name, { path, created, within = (answer) => answer, open, steps, mine, theirs, isReadAgain }) => {
      /** As it is kept: a plain server leaves out what is null, and wants it back. */
      const read = async () => {
        // The reading is done with the plain mode off, to see the record in full. The flag belongs
        // to the shared server, so it is set back in finally: a failed read would otherwise leave
        // the following tests on the wrong kind of server.
        backEnd.isPlain = false;
        const { data } = await getClient()
          .get<JsonRecord>(path)
          .finally(() => void (backEnd.isPlain = plain));

        return asRecord(within(data));
      };

      if (created) await getClient().post(path, created);
      // The id is read back through the entry's own within, which therefore has to pick out the
      // record that was just created.
      const id = created ? String((await read()).id) : "";
      const address = created ? `${path}/${id}` : path;
      // KNOWN is keyed by route pattern, so the key ends in "/:id" where the address holds the
      // real id.
      const known = KNOWN[`PUT ${path}${created ? "/:id" : ""}`];
      // Sends the whole current record with the colleague's fields laid over it, because the plain
      // server accepts nothing less. Fields that the endpoint does not take back are removed
      // first.
      const colleagueSaves = async () => getClient().put(address, laidOver(takenBack(await read(), known), theirs));

      // On the plain server, a form that does not read again sends the record as it was when
      // opened and would overwrite a later save. The colleague therefore saves before it opens. In
      // the other cases the save falls while the form is open, which is the harder situation.
      const isMeanwhile = !plain || isReadAgain;
      if (!isMeanwhile) await colleagueSaves();
      // CustomerDetailPage is rendered without props, so the id reaches it through the route. The
      // parameter is optional because plain settings have no id and open at "/at/".
      render(
        <MemoryRouter initialEntries={[`/at/${id}`]}>
          <Routes>
            <Route path="/at/:id?" element={await open()} />
          </Routes>
        </MemoryRouter>,
      );
      // Once the first control is there, the form has been shown with its starting values. Without
      // this wait the colleague's save could come first, and the form would simply load it.
      await find(steps[0] as Step);
      if (isMeanwhile) await colleagueSaves();
      // The colleague's save goes to the same address and may have been answered with 200. Left in
      // the list, it would satisfy the wait below before the form had saved anything.
      answers = [];

      for (const step of steps) {
        // Each control is looked up only when its turn comes, because it may appear as a result of
        // the step before, like the fields behind "Modifier Voisins".
        const [control, typed] = [await find(step), step[2]];
        if (typed === undefined) fireEvent.click(control);
        else fireEvent.change(control, { target: { value: typed } });
      }

      // Waits for the form's own save to be accepted; one that is refused never adds a 200 and
      // lets the wait run out.
      await vi.waitFor(() => expect(answers).toContainEqual([address, 200]));
      // Both changes must be in the record. For the menu settings that means defaultVatRate 20 and
      // autoRestock "DAILY" together. Fields outside the two are not compared.
      expect(await read()).toMatchObject(laidOver(theirs, mine) as object);
      expect(backEnd.missed).toEqual([]);
    },
  );

  it("saves the terminal with every field that is filled in", async () => {
    const path = "/api/admin/tpe/config";
    // Puts the configuration directly, without the form. It serves for the initial state and for
    // the colleague's save.
    const save = (fields: object) => getClient().put(path, { provider: "adyen", ...fields });
    await save({ merchantId: "M-1", terminalId: "T-1", extra: { saleId: "S-1" } });
    render(<TPESection />);
    fireEvent.change(await find(["textbox", "Compte marchand"]), { target: { value: "M-2" } });
    // The form is already filled with T-1 and S-1 at this point, so it does not know about T-2 and
    // S-2. The plain server is left out because it would take the form's older values as the whole
    // record.
    if (!plain) await save({ terminalId: "T-2", extra: { saleId: "S-2" } });
    // Set up after the direct saves, so that it records only what the form sends. The spy lets the
    // call through, and the server really stores the result.
    const put = vi.spyOn(getClient(), "put");
    fireEvent.click(await find(["button", "Enregistrer la configuration"]));
    await vi.waitFor(() =>
      expect(notifStore.getState().notifs).toMatchObject([{ message: "Configuration du terminal enregistree" }]),
    );
    // The form sends its full set of fields, including the T-1 and S-1 that nobody touched. The
    // starting values go along in ours, so that untouched fields can be told from edited ones.
    expect(put).toHaveBeenCalledWith(path, {
      provider: "adyen",
      merchantId: "M-2",
      terminalId: "T-1",
      extra: { saleId: "S-1" },
      ours: { startedFrom: expect.anything() },
    });
    // The client is shared with the test that follows, so its put must be restored.
    put.mockRestore();
    // Only the merchant was edited, so M-2 is stored in both runs. On our back end the untouched
    // T-1 and S-1 give way to the colleague's T-2 and S-2; on the plain server they are stored as
    // sent.
    expect((await getClient().get<JsonRecord>(path)).data.data).toMatchObject({
      merchantId: "M-2",
      ...(plain ? { terminalId: "T-1", saleId: "S-1" } : { terminalId: "T-2", saleId: "S-2" }),
    });
  });

  it("saves the range of order numbers with the next one, on which our back end may have counted on", async () => {
    const path = `/api/device/settings/${getDeviceId()}`;
    const numbering = async () =>
      (await getClient().get<{ settings: JsonRecord }>(path)).data.settings.orderNumberSettings;
    const { setOrderNumberSettings } = deviceSettingsStore.getState();
    const range = { mode: "cyclic", min: 10, max: 50, next: 20 } as const;
    setOrderNumberSettings(range);
    await vi.waitFor(async () => expect(await numbering()).toEqual(range));
    // That the server has the range does not yet mean that the store has finished its save.
    // Waiting for both keeps the next change from being mixed up with the first one.
    await vi.waitFor(() => expect(hasPendingDeviceSettingsSave()).toBe(false));
    // Plays the server counting on from 20 to 23 while this device still believes the next number
    // is 20.
    if (!plain) await getClient().put(path, { settings: { orderNumberSettings: { ...range, next: 23 } } });
    setOrderNumberSettings({ ...range, max: 60 });
    // Only max was changed here, although the device's settings still say next is 20. Our back end
    // keeps its own 23 beside the new max of 60, so numbers 20 to 22 are not given out again. The
    // plain server stores 20.
    await vi.waitFor(async () => expect(await numbering()).toEqual({ ...range, max: 60, next: plain ? 20 : 23 }));
  });
});
