/*
 * Opens four settings forms in turn, changes the same record through a second client while the
 * form is open, then types in one field and saves. The stored record must hold both changes, which
 * fails if a form sends back untouched fields as it first read them. Each entry of the table gives
 * the screen, the starting record, the field to type in and the colleague's change; a single test
 * body runs them all.
 */
import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import type { ReactElement } from "react";
import { afterAll, afterEach, beforeAll, expect, it } from "vitest";
import { loginWithPassword } from "@/core/session/accountService";
import { authStore } from "@/core/session/authStore";
import { type BackEnd, openPageOnBackEnd } from "@/core/testing/backEnd";
import { customerApiAdapter, customerNotify } from "@/customers/client/customerApiAdapter";
import { CustomerApiClientProvider } from "@/customers/client/customerApiClient";
import { COMPTOIR, demoPassword } from "../../../server/demo/signIn";
import { demoClient } from "../../../server/testing/demoClient";
import { CustomerGroupsManager } from "../customers/groups/CustomerGroupsManager";
import { KioskPauseSettings } from "../kiosks/KioskPauseSettings";
import { KioskProfilesTab } from "../kiosks/profiles/KioskProfilesTab";
import { UpsellTab } from "../options/upsell/UpsellTab";

let backEnd: BackEnd;

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({ additions: true });
  const { token, user } = await loginWithPassword("", COMPTOIR.members[0]?.email ?? "", demoPassword());
  authStore.getState().setAuth(token, user, "");
});
afterEach(cleanup);
afterAll(() => backEnd.dispose());

/**
 * In record, post names the key under which the answer to a POST holds the new record. Without it
 * the record is a single settings object that is written with PUT and has no id in its address.
 */
interface Form {
  what: string;
  screen: ReactElement;
  /** The record as the form finds it. */
  record: { post?: string; url: string; fields: object };
  /**
   * The button that opens the form, left out where the field is on the screen at once.
   */
  open?: string | RegExp;
  field: string;
  /**
   * What the server must hold after saving. The test types "Neuf" in each form, so the value here
   * has to be the same.
   */
  typed: object;
  /** What a colleague changes meanwhile. */
  colleague: object;
}

const inCustomers = (page: ReactElement) => (
  <CustomerApiClientProvider client={customerApiAdapter} notify={customerNotify}>
    {page}
  </CustomerApiClientProvider>
);
/**
 * The colleague turns off upsell inside flow, so a form that sent its old flow along with the name
 * would be caught.
 */
const PROFILE = {
  name: "Midi",
  hoursFrom: null,
  hoursTo: null,
  serviceModes: { dineIn: true, takeaway: true },
  hiddenCategoryIds: [],
  flow: { upsell: true, loyalty: true },
};
const FORMS: Form[] = [
  {
    what: "a customer group",
    screen: inCustomers(<CustomerGroupsManager />),
    record: {
      post: "data",
      url: "/api/admin/customer-groups",
      fields: { name: "Pompiers", discountPercent: 10, scope: "ALL", stackable: true, active: true },
    },
    open: "Modifier Pompiers",
    field: "Nom du groupe",
    typed: { name: "Neuf" },
    colleague: { discountPercent: 25, active: false },
  },
  {
    what: "a suggestion",
    screen: <UpsellTab />,
    record: {
      post: "rule",
      url: "/api/admin/upsell",
      fields: { name: "Après le thé", suggestedProductIds: ["the"], message: "Un thé ?" },
    },
    open: "Modifier Après le thé",
    field: "Nom de la règle",
    typed: { name: "Neuf" },
    colleague: { message: "Encore ?", priority: 7 },
  },
  {
    what: "a kiosk profile",
    screen: <KioskProfilesTab kiosks={[]} />,
    record: { post: "profile", url: "/api/admin/kiosk-profiles", fields: PROFILE },
    field: "Nom du profil",
    typed: { name: "Neuf" },
    colleague: { hoursFrom: "11:00", flow: { upsell: false, loyalty: true } },
  },
  {
    what: "the pauses of the kiosks",
    screen: <KioskPauseSettings />,
    record: {
      url: "/api/admin/kiosk-pilot",
      fields: { pauseMessage: null, autoResumeMinutes: null, autoPauseThreshold: null },
    },
    field: "Message affiché sur la borne",
    typed: { pauseMessage: "Neuf" },
    colleague: { autoResumeMinutes: 15 },
  },
];

it.each(FORMS)(
  "leaves what a colleague changed in $what meanwhile",
  async ({ screen: page, record, open, field, typed, colleague }) => {
    const other = demoClient(backEnd, "claire");
    const made = await other(record.post ? "POST" : "PUT", record.url, record.fields);
    expect(made.status).toBe(200);
    // A created record is changed under its own id, a settings object under the address it is read
    // from.
    const url = record.post ? `${record.url}/${made.body[record.post].id}` : record.url;
    render(page);
    if (open) fireEvent.click(await screen.findByRole("button", { name: open }));
    // The field has to be there before the colleague writes. In the other order the form could
    // read the new values itself, and the test would prove nothing.
    const input = await screen.findByLabelText(field);
    expect((await other("PUT", url, colleague)).status).toBe(200);
    fireEvent.change(input, { target: { value: "Neuf" } });
    fireEvent.click(screen.getByRole("button", { name: "Enregistrer" }));

    const stored = async () => {
      const { body } = await other("GET", record.url);
      // The answer wraps its content in one key whose name differs by form, so the first value is
      // taken. A list is searched for the id that ends the address; anything else is the record
      // itself.
      const [value] = Object.values(body as object) as [object | object[]];
      return Array.isArray(value) ? value.find(({ id }) => url.endsWith(id)) : value;
    };

    await waitFor(async () => expect(await stored()).toMatchObject(typed));
    // The wait before this ends as soon as the typed value is stored; this then checks that the
    // colleague's fields are still there beside it.
    expect(await stored()).toMatchObject({ ...colleague, ...typed });
  },
);
