import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { NO_PRINTER, printersInUse } from "@/settings/printers/printerRoles";

/**
 * Where receipts and the kitchen's tickets come out, whatever was ticked: a till with one printer prints everything on
 * it. There the one cannot be switched off while the other has the printer.
 */
export function usePrintersInUse() {
  const known = useStore(knownPrintersStore, ({ printers }) => printers);

  return useStore(
    deviceSettingsStore,
    useShallow((settings) => {
      const { printerCaisse, printerKitchen } = printersInUse(settings, known);

      return {
        printerCaisse,
        printerKitchen,
        canDropTicketPrinter: !printersInUse({ ...settings, printerCaisse: null }, known).printerCaisse,
        canDropKitchenPrinter: !printersInUse({ ...settings, printerKitchen: NO_PRINTER }, known).printerKitchen,
      };
    }),
  );
}
