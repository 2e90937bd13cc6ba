import { getClient } from "@/core/http/client";
import { findsNewRecord } from "@/core/http/newRecord";
import { bookOnce, endEntry } from "@/core/http/writeOnce";
import type { Edit } from "@/core/lib/edits";
import { tr } from "@/i18n";

/** What a group of kiosks offers during a part of the day. Outside it they show the whole menu. */
export interface KioskProfileInput {
  name: string;
  hoursFrom: string | null;
  hoursTo: string | null;
  serviceModes: { dineIn: boolean; takeaway: boolean };
  hiddenCategoryIds: string[];
  flow: { upsell: boolean; loyalty: boolean };
}

export interface KioskProfile extends KioskProfileInput {
  id: string;
  kiosks: Array<{ id: string; name: string }>;
}

export interface KioskCategory {
  id: string;
  name: string;
}

export const DEFAULT_KIOSK_PROFILE: KioskProfileInput = {
  get name() {
    return tr("Nouveau profil");
  },
  hoursFrom: null,
  hoursTo: null,
  serviceModes: { dineIn: true, takeaway: true },
  hiddenCategoryIds: [],
  flow: { upsell: true, loyalty: true },
};

/** Goes back whole: a server may have left out what is null. */
export const toKioskProfileInput = ({
  name,
  hoursFrom = null,
  hoursTo = null,
  serviceModes,
  hiddenCategoryIds,
  flow,
}: KioskProfile): KioskProfileInput => ({ name, hoursFrom, hoursTo, serviceModes, hiddenCategoryIds, flow });

export function profileHoursLabel({ hoursFrom, hoursTo }: Pick<KioskProfileInput, "hoursFrom" | "hoursTo">): string {
  if (hoursFrom && hoursTo) return tr("De {{p0}} à {{p1}}", { p0: hoursFrom, p1: hoursTo });
  if (hoursFrom) return tr("À partir de {{p0}}", { p0: hoursFrom });
  return hoursTo ? tr("Jusqu'à {{p0}}", { p0: hoursTo }) : tr("Toute la journée");
}

const PATH = "/api/admin/kiosk-profiles";
const pathOf = (id: string) => `${PATH}/${encodeURIComponent(id)}`;
type Answer = { profile: KioskProfile };

/** What a new profile whose answer was lost is kept under. */
const ABOUT = "kiosk-profile";

const readProfiles = async (): Promise<KioskProfile[]> =>
  (await getClient().get<{ profiles: KioskProfile[] }>(PATH)).data.profiles;

/** Whoever has seen the list knows whether the last new profile is in it. */
export async function fetchKioskProfiles(): Promise<KioskProfile[]> {
  const profiles = await readProfiles();
  endEntry(ABOUT, profiles.length);
  return profiles;
}

/**
 * `listed` is how many profiles the screen shows: until it shows another number, the same again is the same profile.
 */
export async function createKioskProfile(input: KioskProfileInput, listed: number): Promise<KioskProfile> {
  const plan = findsNewRecord(
    readProfiles,
    ({ name }) => name === input.name,
    (profile) => profile && { profile },
  );

  return ((await bookOnce(PATH, { ...input }, { about: ABOUT, shown: listed }, plan)) as Answer).profile;
}

export const updateKioskProfile = async (id: string, input: Edit<KioskProfileInput>): Promise<KioskProfile> =>
  (await getClient().put<Answer>(pathOf(id), input)).data.profile;

export const assignKioskProfileKiosks = async (
  id: string,
  edit: Edit<{ kioskIds: readonly string[] }>,
): Promise<KioskProfile> => (await getClient().put<Answer>(`${pathOf(id)}/kiosks`, edit)).data.profile;

export const deleteKioskProfile = async (id: string): Promise<void> => void (await getClient().delete(pathOf(id)));

export const fetchKioskCategories = async (): Promise<KioskCategory[]> =>
  (await getClient().get<{ categories: KioskCategory[] }>("/api/admin/categories")).data.categories.map(
    ({ id, name }) => ({ id, name }),
  );
