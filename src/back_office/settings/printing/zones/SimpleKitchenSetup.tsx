/*
 * Sets up one kitchen printer for all production tickets, along with their format and automatic
 * printing. The known printers, the printer in use and the device settings are read from shared
 * stores, and each choice is written back at once, with no draft kept here. An empty printer list
 * replaces the picker with a row that sends the user to the printers tab. The test rows appear
 * only once a kitchen printer is set, so both tests are called with a real path.
 */
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { printerNameForPath } from "@/settings/printers/printerRoles";
import { PrinterRolePicker, SettingsRow, SettingsSection, SettingsToggleRow } from "@/ui/settings";
import { setKitchenPrinter } from "../model/printerChanges";
import { usePrinting } from "../printingContext";
import { usePrintersInUse } from "../usePrintersInUse";
import { KitchenFormatGroup } from "./KitchenFormatGroup";

/** A kitchen where every ticket comes out at one place. */
export function SimpleKitchenSetup() {
  const { tests, canPrint } = usePrinting();
  const printers = useStore(knownPrintersStore, (state) => state.printers);
  const { printerKitchen, canDropKitchenPrinter } = usePrintersInUse();
  // Without a selector this subscribes to the whole device settings store, so a change to any of
  // its fields renders this component again.
  const { autoPrintKitchen, setAutoPrintKitchen } = useStore(deviceSettingsStore);
  // Any running test locks both test rows, not just the one that was pressed. The "Test..." label
  // is narrower and shows only while the running test is "kitchen".
  const isBlocked = !canPrint || tests.running !== null;

  // Tapping the selected printer again works as an off switch, but only when canDropKitchenPrinter
  // allows it. With A selected, tapping B stores B; tapping A stores null if dropping is allowed
  // and A again if not.
  return (
    <>
      <SettingsSection
        title={tr("Une imprimante cuisine")}
        footer={tr("A utiliser si le restaurant imprime tous les bons de production au meme poste.")}
      >
        <SettingsRow
          label={
            printerKitchen
              ? `${tr("Cuisine configuree :")} ${printerNameForPath([...printers], printerKitchen)}`
              : tr("Choisis une imprimante pour les bons cuisine.")
          }
        />
      </SettingsSection>
      {printers.length === 0 ? (
        <SettingsSection title={tr("Imprimante cuisine")}>
          <SettingsRow
            label={tr("Aucune imprimante disponible")}
            description={tr(
              "Ajoute d'abord une imprimante dans l'onglet \"Imprimantes\", puis reviens ici pour la choisir.",
            )}
          />
        </SettingsSection>
      ) : (
        <PrinterRolePicker
          label={tr("Imprimante cuisine")}
          printers={printers}
          selected={printerKitchen}
          onSelect={(path) => setKitchenPrinter(path === printerKitchen && canDropKitchenPrinter ? null : path)}
        />
      )}
      <KitchenFormatGroup />
      <SettingsSection>
        <SettingsToggleRow
          label={tr("Impression auto bon cuisine")}
          description={tr("Apres encaissement ou envoi cuisine.")}
          checked={autoPrintKitchen}
          onChange={setAutoPrintKitchen}
        />
      </SettingsSection>
      {printerKitchen && (
        <SettingsSection>
          <SettingsRow
            label={tests.running === "kitchen" ? tr("Test...") : tr("Tester imprimante")}
            disabled={isBlocked}
            onClick={() => tests.testPath(printerKitchen)}
          />
          <SettingsRow
            label={tr("Bon cuisine test")}
            disabled={isBlocked}
            onClick={() => tests.testKitchenTicket(printerKitchen)}
          />
        </SettingsSection>
      )}
    </>
  );
}
