import type { StoreApi } from "zustand/vanilla";
import { isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { onRestaurantReload } from "@/core/session/restaurantSession";
import type { Notif, NotifState } from "./notif";

const MAX_KEPT = 100;

const isNotif = (value: unknown): value is Notif =>
  isRecord(value) && typeof value.id === "string" && typeof value.message === "string";

/** Every window of the till hears what happens at a table, and says it: in the same words it is one message. */
const isIn = (notifs: readonly Notif[], { about, message }: Notif): boolean =>
  notifs.some((notif) => notif.about === about && notif.message === message);

/**
 * Plain words outlive the page. Whoever wants to hear of their end keeps the matter itself, and says it again at the
 * next start.
 */
const outlivesPage = ({ about, onClosed }: Notif): boolean => about !== undefined && !onClosed;

/**
 * What must not be forgotten is kept on the device until it is noted or settled: over a reload, and for the till's
 * other windows.
 */
export function keepNotifs(store: StoreApi<NotifState>): void {
  const kept = storedRecords("caisse_to_see_to", isNotif, ({ id }) => id);
  const waiting = (): Notif[] => kept.read().map((notif) => ({ ...notif, isWaiting: true }));

  store.subscribe(({ notifs }, { notifs: before }) => {
    const ended = before.filter((notif) => outlivesPage(notif) && !isIn(notifs, notif));
    const said = notifs.filter((notif) => outlivesPage(notif) && !notif.isWaiting && !isIn(before, notif));
    if (ended.length + said.length === 0) return;

    const words = said.map(({ action: _action, ...notif }) => notif);
    const isOver = (notif: Notif) => isIn(ended, notif) || said.some(({ about }) => about === notif.about);
    kept.write([...kept.read().filter((notif) => !isOver(notif)), ...words].slice(-MAX_KEPT));
  });

  const follow = () => {
    const { notifs } = store.getState();
    const known = waiting();
    const others = known.filter((notif) => !isIn(notifs, notif));
    const left = notifs.filter((notif) => !outlivesPage(notif) || isIn(known, notif));
    if (others.length > 0 || left.length < notifs.length) store.setState({ notifs: [...others, ...left] });
  };

  kept.watch(follow);
  follow();
  // Those of another restaurant are none of this one's business.
  onRestaurantReload(() =>
    store.setState(({ notifs }) => ({ notifs: [...waiting(), ...notifs.filter(({ about }) => !about)] })),
  );
}
