/*
 * Serves the opening hours, special closures, currency and time zone of a restaurant. Hours,
 * currency and zone go through `change`, which saves the business settings and then tells the
 * tills. Closures are a list of their own, read, altered and saved whole at each write. The start
 * of the business day is not asked of the caller: it is computed from the merged hours and saved
 * together with them.
 */
import { z } from "zod";
import { computeDayStartMinutes, isClockTime, normalizeOpeningHours, WEEK_DAYS } from "@/core/time/openingHours";
import { SUPPORTED_CURRENCIES } from "@/i18n/currency";
import type { Call, RouteFamily } from "../../kernel/api";
import { editedParts, editOf } from "../../kernel/edits";
import { type BusinessSettings, businessSettings, saveBusinessSettings, tellConfig } from "../../settings/business";
import { saveSpecialClosures, specialClosures } from "../../settings/specialClosures";

const time = z.string().refine(isClockTime);
/**
 * Only equal times are refused, and only on a day that is open: 18:00 to 18:00 fails, while 18:00
 * to 02:00 passes, which lets a day close after midnight.
 */
const day = z
  .object({ open: time, close: time, closed: z.boolean() })
  .refine(({ open, close, closed }) => closed || open !== close, "l'ouverture et la fermeture sont identiques");
/**
 * A caller may send a single weekday; the route fills in the others from the stored hours.
 */
const week = z.partialRecord(z.enum(WEEK_DAYS), day);

const date = z.iso.date();

const timeZone = z
  .string()
  .max(100)
  .refine((zone) => {
    // `Intl.DateTimeFormat` throws a RangeError for a zone it does not know, so the refusal comes
    // from the catch; the object itself is truthy.
    try {
      return Boolean(new Intl.DateTimeFormat("en", { timeZone: zone }));
    } catch {
      return false;
    }
  }, "fuseau inconnu");

const SETTINGS = { permission: "access_settings" } as const;

/** When the restaurant is open, where, and in which money: every till counts its days and amounts by it. */
export const establishmentRoutes: RouteFamily = (api, { store }) => {
  const change = (
    { restaurantId, emit }: Pick<Call, "restaurantId" | "emit">,
    changes: Partial<Omit<BusinessSettings, "features">>,
  ): BusinessSettings => {
    // Saved first, told second: what goes out is the settings as the save returned them, not the
    // few fields that were sent.
    const settings = saveBusinessSettings(store, restaurantId, changes);
    tellConfig(emit, settings);
    return settings;
  };

  const hoursPath = "/api/admin/settings/hours";
  api.get(hoursPath, { permission: "anybody" }, ({ restaurantId }) => ({
    openingHours: normalizeOpeningHours(businessSettings(store, restaurantId).openingHours),
    specialClosures: specialClosures(store, restaurantId),
  }));

  api.put(hoursPath, { ...SETTINGS, body: editOf(z.object({ openingHours: week })) }, (call) => {
    // Day by day: the opening of one person with the closing of another would be hours that nobody chose.
    const edited = editedParts(call.body.openingHours, call.body.startedFrom?.openingHours);
    // The order of the spreads matters. The stored week comes first and the edited days replace
    // their own entries, so a change of Friday leaves the other six days as they were.
    const openingHours = {
      ...normalizeOpeningHours(businessSettings(store, call.restaurantId).openingHours),
      ...edited,
    };

    // The day start needs the whole merged week. Computed from the sent days alone, it would
    // ignore a late closing on a day that nobody touched.
    change(call, { openingHours, dayStartMinutes: computeDayStartMinutes(openingHours) });
    return { openingHours };
  });

  const closurePath = "/api/admin/settings/special-closure";
  api.post(
    closurePath,
    { ...SETTINGS, body: z.object({ date, reason: z.string().trim().max(120).default("") }) },
    ({ restaurantId, body }) => {
      // The closure of the same date is taken out before the new one goes in, so posting a date
      // again replaces its reason instead of listing it twice.
      const others = specialClosures(store, restaurantId).filter((closure) => closure.date !== body.date);
      return { specialClosures: saveSpecialClosures(store, restaurantId, [...others, body]) };
    },
  );
  api.delete(closurePath, { ...SETTINGS, body: z.object({ date }) }, ({ restaurantId, body }) => {
    const { date: reopened } = body as { date: string };

    // A date without a closure filters nothing out: the same list is saved again and answered as
    // usual.
    return {
      specialClosures: saveSpecialClosures(
        store,
        restaurantId,
        specialClosures(store, restaurantId).filter((closure) => closure.date !== reopened),
      ),
    };
  });

  api.put(
    "/api/admin/settings/currency",
    { ...SETTINGS, isForManagers: true, body: z.object({ currency: z.enum(SUPPORTED_CURRENCIES) }) },
    (call) => {
      // Answers with the currency read back from the saved settings.
      return { data: { currency: change(call, call.body).currency } };
    },
  );

  api.put(
    "/api/admin/settings/time-zone",
    { ...SETTINGS, isForManagers: true, body: z.object({ timeZone }) },
    (call) => {
      return { data: { timeZone: change(call, call.body).timeZone } };
    },
  );
};
