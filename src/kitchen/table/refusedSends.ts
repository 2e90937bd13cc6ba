import { asList, isRecord } from "@/core/lib/json";
import { storedRecords } from "@/core/lib/storedRecords";
import { notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { tableLabel, tableNameOf } from "@/tables/tableName";
import { REFUSED_SENDS_KEY } from "./openTableSends";

/** Dishes, or changes of them, that were to go out by themselves, and that the server did not take. */
interface RefusedSend {
  lineIds: string[];
  failure: string;
  isChange?: boolean;
}

const isRefusedSend = (value: unknown): value is RefusedSend =>
  isRecord(value) && typeof value.failure === "string" && asList(value.lineIds).length > 0;
const ABOUT = "refused-send:";
const aboutOf = ({ lineIds }: RefusedSend) => ABOUT + lineIds.join();
const refused = storedRecords(REFUSED_SENDS_KEY, isRefusedSend, aboutOf, { most: 20 });

/** Where one of these dishes still waits to be sent, or is as it should not be. */
const tableWaiting = ({ lineIds, isChange }: RefusedSend): string | undefined =>
  Object.values(tableStore.getState().sessions).find(({ items }) =>
    items.some(({ id, sent }) => (isChange || !sent) && lineIds.includes(id)),
  )?.tableId;

function tell(): void {
  const { notifs, addNotif, settleNotif } = notifStore.getState();
  const known = refused.read();
  const waiting = known.filter(tableWaiting);
  // Comes back here.
  if (waiting.length < known.length) return void refused.write(waiting);
  for (const { about } of notifs)
    if (about?.startsWith(ABOUT) && !waiting.some((send) => aboutOf(send) === about)) settleNotif(about);

  for (const send of waiting) {
    const about = aboutOf(send);
    const tableId = tableWaiting(send) ?? "";
    const link = `/tables/${tableId}`;
    if (notifs.some((notif) => notif.about === about && notif.link === link)) continue;
    const message = `${tableLabel(tableNameOf(tableId) ?? "")} : ${send.failure}`;
    addNotif(message, "error", { about, link, onClosed: () => refused.drop(about) });
  }
}

/**
 * Says so until somebody has closed the message, or has seen to the dishes. The waiter was told that they would go out,
 * and is elsewhere by now, perhaps in another window of this till.
 */
export const tellRefusedSend = (items: readonly TableLine[], failure: string): void =>
  void refused.put({ lineIds: items.map(({ id }) => id), failure });

/**
 * The same of a change. A colleague's may stand in its place by now, so only a person ends it: who closes the message,
 * or changes the dish again.
 */
export const tellRefusedChange = ({ id, name }: TableLine): void =>
  void refused.put({
    lineIds: [id],
    failure: tr("modification de {{p0}} non envoyée en cuisine, vérifie la table", { p0: name }),
    isChange: true,
  });

export const endRefusedChange = (lineId: string): void => refused.drop(ABOUT + lineId);

refused.watch(tell);
tableStore.subscribe(tell);
tell();
