import {
  isCreationWaiting,
  makeOfflineTempId,
  OFFLINE_TEMP_PREFIX,
  replayAdminMutations,
  sendOrQueueAdminMutation,
} from "@/core/adminQueue/adminMutations";
import { getClient } from "@/core/http/client";
import { isNetworkError } from "@/core/http/failures";
import { asList, asRecord, asRecords } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { sameRestaurant } from "@/core/session/sameRestaurant";
import {
  type NewReservation,
  type Reservation,
  type ReservationChanges,
  reservationFromWire,
  type ReservationStatus,
  reservationToWire,
  toReservationTimestamp,
} from "./reservation";

const PATH = "/api/admin/reservations";
const CACHE_KEY = "caisse_reservations_cache";
const CACHED = 1000;

export interface ReservationFilter {
  /** "YYYY-MM-DD" */
  date?: string;
  status?: ReservationStatus;
}

const readCache = () => asRecords(storage.getJson(CACHE_KEY)) as unknown as Reservation[];

const sortNewestFirst = (reservations: readonly Reservation[]) =>
  [...reservations].sort((a, b) => (b.createdAt ?? "").localeCompare(a.createdAt ?? ""));
const writeCache = (reservations: readonly Reservation[]) =>
  void storage.setJson(CACHE_KEY, sortNewestFirst(reservations).slice(0, CACHED));

const watchers = new Set<() => void>();

/** Calls back after every reservation that this page takes or changes. Gives back how to stop. */
export function watchReservations(callback: () => void): () => void {
  watchers.add(callback);
  return () => void watchers.delete(callback);
}

function remember(reservation: Reservation): Reservation {
  writeCache([reservation, ...readCache().filter(({ id }) => id !== reservation.id)]);
  for (const watcher of watchers) watcher();
  return reservation;
}

const matches =
  ({ date, status }: ReservationFilter) =>
  (reservation: Reservation) =>
    (!date || reservation.date === date) && (!status || reservation.status === status);

/** Made on this till, and not on the server yet. */
async function waiting(reservations: readonly Reservation[]): Promise<Reservation[]> {
  const made = reservations.filter(({ id }) => id.startsWith(OFFLINE_TEMP_PREFIX));
  const areWaiting = await Promise.all(made.map(({ id }) => isCreationWaiting(id)));
  return made.filter((_reservation, index) => areWaiting[index]);
}

export interface ReservationList {
  data: Reservation[];
  /** The server did not answer: it may have others. */
  isLastSeen: boolean;
}

/** The reservations of a day; those that this till remembers while the server is out of reach. */
export async function listReservations(filter: ReservationFilter = {}): Promise<ReservationList> {
  const isOurs = sameRestaurant();

  try {
    // What was changed here while the server was away must not come back as it was.
    await replayAdminMutations().catch(() => undefined);
    const { data } = await getClient().get<unknown>(PATH, { params: { ...filter } });
    const listed = asList(asRecord(data).data).map(reservationFromWire);
    if (!isOurs()) return { data: [], isLastSeen: false };

    const cached = readCache();
    const own = await waiting(cached);
    const known = new Set([...listed, ...own].map(({ id }) => id));
    const isListed = matches(filter);
    // Whatever the server no longer lists is gone, or goes by the id that the server gave it.
    writeCache([
      ...listed,
      ...own,
      ...cached.filter((reservation) => !known.has(reservation.id) && !isListed(reservation)),
    ]);
    return { data: [...listed, ...own.filter(isListed)], isLastSeen: false };
  } catch (error) {
    if (!isNetworkError(error)) throw error;
    return { data: readCache().filter(matches(filter)), isLastSeen: true };
  }
}

export async function createReservation(input: NewReservation): Promise<{ data: Reservation }> {
  const tempId = makeOfflineTempId("reservation");
  const placeholder = {
    id: tempId,
    customerName: input.customerName,
    customerPhone: input.phone || null,
    customerEmail: input.email || null,
    date: toReservationTimestamp(input.date, input.time),
    partySize: input.partySize,
    status: "CONFIRMED",
    source: input.source,
    notes: input.notes || null,
    tableId: input.tableId ?? null,
    createdAt: new Date().toISOString(),
  };
  const answer = await sendOrQueueAdminMutation<unknown>(
    "post",
    PATH,
    reservationToWire(input),
    { data: placeholder },
    { entityKind: "reservation", tempId, responseKey: "data" },
  );

  return { data: remember(reservationFromWire(asRecord(answer).data)) };
}

/** Sends what was changed and nothing else: another till may have changed the rest. */
export async function updateReservation(id: string, changes: ReservationChanges): Promise<{ data: Reservation }> {
  const known = readCache().find((reservation) => reservation.id === id);
  const now = new Date().toISOString();
  const placeholder = {
    id,
    customerName: "",
    partySize: 1,
    status: "CONFIRMED",
    source: "PHONE",
    date: now,
    createdAt: now,
    ...(known ? { ...reservationToWire(known), createdAt: known.createdAt } : {}),
    ...reservationToWire(changes),
  };
  const answer = await sendOrQueueAdminMutation<unknown>(
    "put",
    `${PATH}/${id}`,
    reservationToWire(changes),
    { data: placeholder },
    { entityKind: "reservation" },
  );

  return { data: remember(reservationFromWire(asRecord(answer).data)) };
}
