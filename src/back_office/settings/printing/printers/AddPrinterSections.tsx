import { useState } from "react";
import { getPlatform } from "@/core/platform/platform";
import { tr } from "@/i18n";
import {
  buildManualPrinterPath,
  findPrinterPreset,
  PRINTER_PRESETS,
  type PrinterConnection,
} from "@/settings/printers/printerPaths";
import {
  type Choice,
  CollapsibleSettingsRow,
  InputRow,
  SegmentedChoiceRow,
  SelectSettingRow,
  SettingsRow,
  SettingsSection,
} from "@/ui/settings";
import { useUnsavedGuard } from "@/ui/unsaved";
import { addManualPrinter } from "../model/printerChanges";
import { usePrinting } from "../printingContext";
import { usePrinterSearch } from "./usePrinterSearch";

const connectionHelp = (): Readonly<Record<PrinterConnection, string>> => ({
  network: tr(
    "L'adresse est visible dans le menu de l'imprimante ou sur un ticket auto-imprime (bouton \"Test\" de l'imprimante). Exemple : 192.168.1.50.",
  ),
  usb: tr(
    "Branche le cable USB a la caisse et relance le scan. Si l'identifiant ne se remplit pas tout seul, demande-le a ton installateur.",
  ),
  bluetooth: tr("Appaire d'abord l'imprimante dans les reglages Bluetooth de la tablette, puis colle son adresse ici."),
});

function PrinterSearch() {
  const { canPrint } = usePrinting();
  const { isSearching, notice, hasFoundNothing, search } = usePrinterSearch();
  const [target, setTarget] = useState("");
  const isBlocked = isSearching || !canPrint;
  const explained = notice && (
    <p role="status" className="px-4 py-3 text-sm text-warning">
      {notice}
    </p>
  );

  return (
    <SettingsSection
      title={tr("Ajouter une imprimante")}
      footer={tr(
        "Allume l'imprimante et branche-la (USB) ou mets-la sur le même réseau que la caisse, puis lance la recherche.",
      )}
    >
      <SettingsRow
        label={isSearching ? tr("Recherche en cours...") : tr("Rechercher les imprimantes")}
        description={tr("Réseau, USB et port série")}
        disabled={isBlocked}
        onClick={() => void search()}
      />
      {hasFoundNothing && explained}
      <CollapsibleSettingsRow label={tr("Recherche avancée")}>
        <SettingsSection>
          <SettingsRow
            label={tr("Scan approfondi")}
            description={tr(
              "Cherche aussi sur les réseaux voisins et les plages d'usine courantes (environ 30 secondes)",
            )}
            disabled={isBlocked}
            onClick={() => void search({ deep: true })}
          />
          <InputRow
            label={tr("Adresse ou réseau à scanner")}
            placeholder={tr("192.168.1.50 ou 192.168.1.0/24")}
            inputMode="url"
            value={target}
            onChange={(event) => setTarget(event.target.value)}
          />
          <SettingsRow
            label={tr("Scanner cette adresse")}
            disabled={isBlocked || target.trim() === ""}
            onClick={() => void search({ target })}
          />
        </SettingsSection>
        {!hasFoundNothing && explained}
      </CollapsibleSettingsRow>
    </SettingsSection>
  );
}

const USUAL_ADDRESS = "192.168.1.50";

/** By a search, or by hand where the search finds nothing. */
export function AddPrinterSections() {
  const { paperWidth, setPaperWidth } = usePrinting();
  const isAndroidHardware = getPlatform() === "native";
  const [brand, setBrand] = useState(PRINTER_PRESETS[0]?.brand ?? "");
  const [connection, setConnection] = useState<PrinterConnection>("network");
  const [endpoint, setEndpoint] = useState(USUAL_ADDRESS);
  /** What stands in the field and waits for nobody: the usual address, then the one added last. */
  const [settled, setSettled] = useState(USUAL_ADDRESS);
  const preset = findPrinterPreset(brand);
  const { assistantPath, assistantEndpointPlaceholder, canAddAssistantPath } = buildManualPrinterPath({
    assistantConnection: connection,
    assistantEndpoint: endpoint,
    selectedPreset: preset,
    isAndroidHardware,
    paperWidth,
  });

  const add = () => {
    addManualPrinter(assistantPath, preset && `${preset.brand} ${preset.model}`);
    setSettled(endpoint);
  };

  useUnsavedGuard(
    canAddAssistantPath && endpoint !== settled,
    async () => add(),
    () => setEndpoint(settled),
  );

  const connections: ReadonlyArray<Choice<PrinterConnection>> = [
    { value: "network", label: tr("Wi-Fi") },
    { value: "usb", label: tr("Cable USB") },
    ...(isAndroidHardware ? [{ value: "bluetooth" as const, label: tr("Bluetooth (deja appairee)") }] : []),
  ];

  return (
    <>
      <PrinterSearch />
      <SettingsSection>
        <CollapsibleSettingsRow label={tr("Le scan ne trouve pas ton imprimante ? Ajoute-la manuellement")}>
          <SettingsSection footer={connectionHelp()[connection]}>
            <SegmentedChoiceRow
              label={tr("Type de connexion")}
              options={connections}
              value={connection}
              onChange={setConnection}
            />
            <InputRow
              label={tr("Adresse de l'imprimante")}
              placeholder={assistantEndpointPlaceholder}
              value={endpoint}
              onChange={(event) => setEndpoint(event.target.value)}
            />
            <SettingsRow label={tr("Ajouter")} disabled={!canAddAssistantPath} onClick={add} />
          </SettingsSection>
        </CollapsibleSettingsRow>
      </SettingsSection>
      <SettingsSection>
        <CollapsibleSettingsRow label={tr("Reglages avances")}>
          <SettingsSection>
            <SelectSettingRow
              label={tr("Modele de l'imprimante")}
              description={tr("Utilise pour generer une adresse correcte lors de l'ajout manuel.")}
              options={PRINTER_PRESETS.map((each) => ({ value: each.brand, label: `${each.brand} - ${each.model}` }))}
              value={brand}
              onChange={(event) => setBrand(event.target.value)}
            />
            <SelectSettingRow
              label={tr("Largeur du papier")}
              options={[
                { value: "80", label: tr("Papier 80mm (standard)") },
                { value: "58", label: tr("Papier 58mm (mini ticket)") },
              ]}
              value={paperWidth}
              onChange={(event) => setPaperWidth(event.target.value === "58" ? "58" : "80")}
            />
          </SettingsSection>
        </CollapsibleSettingsRow>
      </SettingsSection>
    </>
  );
}
