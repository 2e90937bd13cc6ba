import { reportError } from "@/core/errors/reportError";
import { knowsAdditions } from "@/core/http/additions";
import { getClient } from "@/core/http/client";
import { apiErrorMessage } from "@/core/http/serverMessages";
import { asRecord } from "@/core/lib/json";
import { toast } from "@/core/notify/notifStore";
import type { PayAt } from "@/core/orders/orderActs";
import { bareTableName } from "@/core/orders/texts/tableNote";
import { getDeviceId } from "@/core/session/device";
import { trainingGuard } from "@/core/training/trainingMode";
import { tr } from "@/i18n";
import type { TableSession } from "@/tables/store/tableData";
import { tableStore } from "@/tables/store/tableStore";
import { takeOverActions } from "@/tables/store/takeOverActions";
import { tableLabel } from "@/tables/tableName";
import { OPEN_TABLES_PATH, tellTables } from "./tellTables";

/** Where an order that is open at a table is paid. */
export interface PayPlace {
  /** For a button: "Ouvrir la table 3", "Reprendre la table 3". */
  label: string;
  /** For a line of text beside it. */
  hint: string;
  /**
   * Opens the table, or takes it over from the other till with all that is paid there. Gives the address of its screen;
   * null when it could not, which was told.
   */
  open: () => Promise<string | null>;
}

const addressOf = (tableId: string) => `/tables/${tableId}`;

async function takeTable({ tableId, tableName, deviceId }: PayAt): Promise<string | null> {
  // Its guests are real: whoever is only practising would take them from the colleague who serves them.
  if (trainingGuard()) return null;

  try {
    await tellTables({ isAsked: true });
    const { data } = await getClient().post<unknown>(`${OPEN_TABLES_PATH}/take`, {
      deviceId: getDeviceId(),
      fromDeviceId: deviceId,
      tableId,
    });
    const taken = asRecord(asRecord(data).data);
    const at = takeOverActions.takeSession(String(taken.tableName), taken.session as TableSession);
    void tellTables();
    if (at) return addressOf(at);

    toast(
      tr("{{p0}} est en cours d’encaissement sur cette caisse : la table de l’autre caisse arrive ensuite.", {
        p0: tableLabel(tableName),
      }),
      "info",
    );
  } catch (error) {
    reportError("tables:takeTable", error);
    toast(apiErrorMessage(error, tr("Serveur injoignable : la table reste sur l’autre caisse.")), "error");
  }

  return null;
}

export function payPlace(payAt: PayAt): PayPlace {
  const { tableId, tableName, deviceId } = payAt;
  const p0 = bareTableName(tableName);
  const isHere = deviceId === getDeviceId();

  return {
    label: isHere ? tr("Ouvrir la table {{p0}}", { p0 }) : tr("Reprendre la table {{p0}}", { p0 }),
    hint: isHere ? tr("À encaisser à la table") : tr("Ouverte sur l’autre caisse"),
    // The screen of a table takes it over from the waiters' app: a plain server knows of no other tables.
    open: async () =>
      isHere && (tableStore.getState().sessions[tableId] || !knowsAdditions()) ? addressOf(tableId) : takeTable(payAt),
  };
}
