/*
 * Stores reservations, lists them by day and status, and links them to customers. Bodies are
 * checked and normalised by the schemas first; dayOf turns a calendar day into instants, and
 * shownTo blanks contact details according to the session. A change is judged by its content:
 * isServing compares the stored status with the fields sent, and whatever it does not accept needs
 * manage_reservations.
 */
import { z } from "zod";
import { instantOf, shiftDateKey } from "@/core/time/businessDay";
import { reservationsOf } from "../customers/reservationsOf";
import type { RouteFamily } from "../kernel/api";
import { ApiError } from "../kernel/errors";
import type { Session } from "../kernel/sessions";
import { kinds, type ReservationRecord } from "../model";
import { businessSettings } from "../settings/business";

/**
 * Trimming comes before the length check, so surrounding blanks do not count. A text of blanks
 * alone ends as an empty string and is stored as null.
 */
const optionalText = (max: number) =>
  z
    .string()
    .trim()
    .max(max)
    .nullable()
    .transform((value) => value || null);

/**
 * A date must carry Z or an offset and is rewritten in UTC: 2026-06-15T00:30:00+02:00 becomes
 * 2026-06-14T22:30:00.000Z. Stored dates thus share one form.
 */
const fields = z.object({
  customerName: z.string().trim().min(1).max(200),
  customerPhone: optionalText(50),
  customerEmail: optionalText(200),
  date: z.iso.datetime({ offset: true }).transform((date) => new Date(date).toISOString()),
  partySize: z.int().min(1).max(1000),
  notes: optionalText(2000),
  source: z.enum(["PHONE", "MANUAL", "ONLINE"]),
  tableId: z.string().max(200).nullable(),
});
const status = z.enum(["CONFIRMED", "SEATED", "CANCELLED", "COMPLETED", "NO_SHOW"]);
const newReservation = fields.partial({
  customerPhone: true,
  customerEmail: true,
  notes: true,
  source: true,
  tableId: true,
});
const changes = fields.extend({ status }).partial();

/** To seat the guests, to move them and to see them off belongs to their table. */
function isServing(
  former: ReservationRecord["status"] | undefined,
  { status: wanted, ...others }: z.infer<typeof changes>,
) {
  // A field counts as soon as its key is sent, even with null. Hence { tableId: null } on a seated
  // reservation is still a move, while { tableId, notes } joins to "tableId,notes" and is refused.
  const named = Object.keys(others);
  if (wanted === "SEATED") return named.length === 0;
  if (former !== "SEATED") return false;
  return wanted ? named.length === 0 && (wanted === "COMPLETED" || wanted === "CONFIRMED") : named.join() === "tableId";
}

const DAY = /^\d{4}-\d{2}-\d{2}$/;

/** Who comes when, for how many, and at which table. */
export const reservationRoutes: RouteFamily = (api, { store, sessions }) => {
  const shared = kinds(store);
  const { reservations } = shared;

  /** The instants between which a day of the restaurant's own calendar lies. */
  const dayOf = (restaurantId: string, day: string) => {
    if (!DAY.test(day)) throw new ApiError(400, "VALIDATION_ERROR", "Données invalides", { errors: ["date"] });
    const { timeZone } = businessSettings(store, restaurantId);

    return {
      from: instantOf(day, 0, timeZone).toISOString(),
      to: instantOf(shiftDateKey(day, -1), 0, timeZone).toISOString(),
    };
  };

  /** Whoever serves tables sees for whom they are kept; the number is for who may call them. */
  const shownTo = (session: Session) => {
    // The rights are looked up once for each request, and the returned function applies the result
    // to every reservation in a list.
    const mayCall = sessions.can(session, "view_customers") || sessions.can(session, "manage_reservations");

    return (reservation: ReservationRecord) =>
      mayCall ? reservation : { ...reservation, customerPhone: null, customerEmail: null };
  };

  api.get("/api/admin/reservations", { permission: "anybody" }, ({ restaurantId, query, session }) => {
    const wanted = query.date
      ? reservations.list(restaurantId, dayOf(restaurantId, query.date))
      : reservations.list(restaurantId);

    return {
      data: (query.status ? wanted.filter((reservation) => reservation.status === query.status) : wanted).map(
        shownTo(session),
      ),
    };
  });

  // The defaults stand before the body, so sent values win. The status and the creation time stand
  // after it, so a new reservation is CONFIRMED whatever was sent.
  api.post(
    "/api/admin/reservations",
    { permission: "manage_reservations", body: newReservation },
    ({ restaurantId, body, now }) => ({
      data: reservations.create(restaurantId, {
        customerPhone: null,
        customerEmail: null,
        notes: null,
        source: "PHONE",
        tableId: null,
        ...body,
        status: "CONFIRMED",
        createdAt: now.toISOString(),
      }),
    }),
  );

  api.put(
    "/api/admin/reservations/:id",
    { permission: "by content", body: changes },
    ({ restaurantId, params, body, require, session }) => {
      // The former status has to be read before the patch overwrites it. An unknown id gives
      // undefined, which counts as not seated.
      if (!isServing(reservations.find(restaurantId, params.id ?? "")?.status, body)) require("manage_reservations");
      return { data: shownTo(session)(reservations.patch(restaurantId, params.id ?? "", body)) };
    },
  );

  api.get("/api/admin/customers/:id/reservations", { permission: "view_customers" }, ({ restaurantId, params }) => {
    const customer = shared.customers.get(restaurantId, params.id ?? "");
    return { data: reservationsOf(shared, restaurantId, customer) };
  });
};
