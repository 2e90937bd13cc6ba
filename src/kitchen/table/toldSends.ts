import { notifStore } from "@/core/notify/notifStore";
import { signedInRestaurant } from "@/core/session/authStore";
import { tr } from "@/i18n";
import type { TableLine } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { labelOfTable } from "@/tables/tableName";
import { keyOf, type LeftSend, type RefusedSend, type TableSend, tableSends } from "./tableSends";

/**
 * Dishes, or changes of them, that were to go out and did not. The waiter has turned to other guests, or is in another
 * window of this till by now: it waits until somebody has noted it, or has seen to the dishes.
 */

type ToldSend = LeftSend | RefusedSend;
const isTold = (send: TableSend): send is ToldSend => send.step === "left" || send.step === "refused";

const ABOUT = "refused-send:";

const hasLine = ({ items }: TableSend, id: string) => items.some((line) => line.id === id);

/** Where one of these dishes still waits to be sent, or is as it should not be. Of a `later` send, that one tells. */
const tableWaiting = (told: ToldSend, later: readonly TableSend[] = []): string | undefined =>
  Object.values(tableStore.getState().sessions).find(({ items }) =>
    items.some(
      ({ id, sent }) => ("isChange" in told || !sent) && hasLine(told, id) && !later.some((send) => hasLine(send, id)),
    ),
  )?.tableId;

/** The server may still have what was left to the waiter. */
function noteRead({ failure: _failure, ...send }: ToldSend): void {
  if (send.step === "left") tableSends.put(send);
  else tableSends.drop(keyOf(send));
}

function tell(): void {
  const { notifs, addNotif, settleNotif } = notifStore.getState();
  const known = tableSends.read();
  const waiting = known.filter((send, index) => !isTold(send) || tableWaiting(send, known.slice(index + 1)));
  // Comes back here.
  if (waiting.length < known.length) return void tableSends.write(waiting);

  const told = waiting.filter(isTold).filter(({ failure }) => failure);
  for (const { about } of notifs)
    if (about?.startsWith(ABOUT) && !told.some((send) => ABOUT + keyOf(send) === about)) settleNotif(about);

  for (const send of told) {
    const about = ABOUT + keyOf(send);
    const tableId = tableWaiting(send) ?? "";
    const link = `/tables/${tableId}`;
    if (notifs.some((notif) => notif.about === about && notif.link === link)) continue;

    const message = `${labelOfTable(tableId)} : ${send.failure}`;
    addNotif(message, "error", { about, concerns: tableId, link, onClosed: () => noteRead(send) });
  }
}

/**
 * A colleague's change may stand in its place by now, so only a person ends it: who notes the message, or changes the
 * dish again.
 */
export const tellRefusedChange = (tableId: string, line: TableLine): void =>
  void tableSends.put({
    step: "refused",
    isChange: true,
    failure: tr("modification de {{p0}} non envoyée en cuisine, vérifie la table", { p0: line.name }),
    tableId,
    restaurantId: signedInRestaurant() ?? "",
    items: [line],
  });

export const endRefusedChange = (lineId: string): void =>
  tableSends
    .read()
    .filter((send) => "isChange" in send && send.items.some(({ id }) => id === lineId))
    .forEach((send) => tableSends.drop(keyOf(send)));

tableSends.watch(tell);
tableStore.subscribe(tell);
tell();
