/*
 * Edits one preparation zone step by step: its printer, its content, its service modes, and
 * whether it prints at all. The zone arrives as a prop, and each control sends a patch of the
 * changed fields through onChange, so what is on screen follows what the parent passes back.
 * Whether the zone prints labels is carried by the printer path itself, which is why the path is
 * marked, stripped and tested in several places. The full list of zones serves to find this zone's
 * position and to show how the printers and the menu are shared.
 */
import { useStore } from "zustand";
import { withoutLabelMark } from "@/core/platform/printerAddress";
import { tr } from "@/i18n";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { toggleRouteServiceMode, ZONE_SERVICE_MODE_OPTIONS } from "@/settings/printers/kitchenZones";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { isLabelPrinterPath, looksLikeLabelPrinter, toggleLabelPrinterPath } from "@/settings/printers/printerPaths";
import { SettingsRow, SettingsSection, SettingsToggleRow, StepperSettingRow } from "@/ui/settings";
import { printerUsageMap } from "../model/printerLabels";
import { knownPrinterName, zoneTone } from "../model/zoneEntries";
import { usePrinting } from "../printingContext";
import { usePrintersInUse } from "../usePrintersInUse";
import { WizardStepSection } from "./WizardStepSection";
import { ZoneContentPicker } from "./ZoneContentPicker";
import { zoneIcon } from "./zoneIcons";
import { ZoneNameField } from "./ZoneNameField";
import { ZonePageHeader } from "./ZonePageHeader";
import { ZonePrinterPicker } from "./ZonePrinterPicker";

interface ZoneEditorProps {
  zone: KitchenPrinterRoute;
  /**
   * Expected to include the edited zone, whose place in the list sets its colour and icon.
   */
  zones: readonly KitchenPrinterRoute[];
  onChange: (patch: Partial<KitchenPrinterRoute>) => void;
  onRemove: () => void;
  onBack: () => void;
}

/**
 * A function, so that the text is translated at each render and not once when the module loads.
 * The header and the switch at the bottom share it.
 */
const paused = () => tr("En pause : cette zone n’imprime aucun bon. Le ticket client n’est pas concerné.");

/** One preparation zone: where it prints, what, and when. Every change is stored at once. */
export function ZoneEditor({ zone, zones, onChange, onRemove, onBack }: ZoneEditorProps) {
  const { tests, openTab } = usePrinting();
  const printers = useStore(knownPrintersStore, (state) => state.printers);
  const { printerCaisse, printerKitchen } = usePrintersInUse();
  // A zone may lack serviceModes or labelPerItem. A missing list reads as empty, which step 3
  // presents as printing in every mode, and missing labelPerItem as one label for the whole order.
  const { printerPath, enabled, serviceModes = [], copies, labelPerItem = false } = zone;
  // Read from the path, as there is no separate flag to keep in step. The picker gets the path
  // without its mark so that it can be matched with a plain printer path, while the tests get the
  // path with its mark.
  const isLabel = isLabelPrinterPath(printerPath);
  // Position 0 is the look of the main zone, so the first zone in the list gets 1 and the third
  // gets 3. A zone that is not in the list gives -1 + 1 = 0 and takes the main look.
  const position = zones.findIndex(({ id }) => id === zone.id) + 1;

  // Changing printer replaces the whole path and would lose the label mark, so the mark has to be
  // decided again for the new one.
  const choosePrinter = (path: string) => {
    // A zone that prints labels goes on doing so on its new printer. The guess from the printer's
    // name serves only for the first choice, while the zone has no path. A zone already on a plain
    // ticket printer thus stays unmarked when moved to one that looks like a label printer, and
    // the user can turn labels on with the switch.
    const printsLabels = isLabel || (!printerPath && looksLikeLabelPrinter(knownPrinterName(printers, path)));
    onChange({ printerPath: printsLabels ? toggleLabelPrinterPath(path) : path });
  };

  // The missing printer is tested first, so a paused zone without one shows the fault and not the
  // pause. Being paused is a choice and is not marked as a fault.
  const status = () => {
    if (!printerPath)
      return { text: tr("Aucun bon ne sortira tant qu'une imprimante n'est pas choisie."), isFault: true };
    if (!enabled) return { text: paused(), isFault: false };

    // An empty zone name becomes "cette zone", and a printer with no known name is shown by its
    // path, so the sentence has no gap.
    return {
      text: tr("Les bons de {{p0}} sortent sur {{p1}}.", {
        p0: zone.name || tr("cette zone"),
        p1: knownPrinterName(printers, printerPath) ?? printerPath,
      }),
      isFault: false,
    };
  };

  // The name field is keyed by the zone's id, so going to another zone mounts a new field and no
  // half-typed name is carried over. Copies, the label switch and the label-per-article switch
  // depend on a printer being set, and the last one also on label mode. Both tests are wrapped in
  // functions so that they run on this zone's own path, whatever the picker passes them.
  return (
    <div className="flex flex-col gap-8">
      <ZonePageHeader
        tone={zoneTone(position)}
        icon={zoneIcon(position)}
        eyebrow={tr("Nom de la zone")}
        name={<ZoneNameField key={zone.id} name={zone.name} onChange={(name) => onChange({ name })} />}
        chip={{ text: enabled ? tr("Active") : tr("Bons en pause"), isOn: enabled }}
        status={status()}
        onBack={onBack}
      />
      <WizardStepSection
        number={1}
        title={tr("Sur quelle imprimante ?")}
        hint={tr(
          "Touche l’imprimante où les bons de cette zone doivent sortir. Que la commande vienne de la caisse, d’une borne ou d’une plateforme, ses articles sortent là.",
        )}
      >
        <ZonePrinterPicker
          value={withoutLabelMark(printerPath)}
          onChange={choosePrinter}
          usage={printerUsageMap(zones, zone.id, printerKitchen)}
          ticketPrinterPath={printerCaisse}
          onTest={() => tests.testPath(printerPath)}
          documentTest={{ label: tr("Bon cuisine test"), onTest: () => tests.testKitchenTicket(printerPath) }}
          onOpenPrinters={() => openTab("printers")}
        />
        {printerPath && (
          <SettingsSection>
            <StepperSettingRow
              label={tr("Nombre d’exemplaires")}
              value={copies}
              min={1}
              max={5}
              unitOne={tr("exemplaire")}
              unitMany={tr("exemplaires")}
              onChange={(number) => onChange({ copies: number })}
            />
            <SettingsToggleRow
              label={tr("Imprimante etiquette (TSPL, ex: TSC TDP-225)")}
              checked={isLabel}
              onChange={() => onChange({ printerPath: toggleLabelPrinterPath(printerPath) })}
            />
            {isLabel && (
              <SettingsToggleRow
                label={tr("Une etiquette par article")}
                description={tr("Sinon, une seule etiquette pour toute la commande.")}
                checked={labelPerItem}
                onChange={(on) => onChange({ labelPerItem: on })}
              />
            )}
          </SettingsSection>
        )}
      </WizardStepSection>
      <WizardStepSection
        number={2}
        title={tr("Qu’est-ce qui part dans cette zone ?")}
        hint={tr("Choisis les catégories (ou des articles précis) dont les bons sortent ici.")}
      >
        <ZoneContentPicker zone={zone} zones={zones} onChange={onChange} />
      </WizardStepSection>
      <WizardStepSection
        number={3}
        title={tr("Pour quels modes de service ?")}
        hint={
          serviceModes.length === 0
            ? tr("Rien de coché : la zone imprime quel que soit le mode.")
            : tr("La zone n’imprime que pour ces modes.")
        }
      >
        <SettingsSection>
          {ZONE_SERVICE_MODE_OPTIONS.map(({ mode, label }) => (
            <SettingsToggleRow
              key={mode}
              label={label}
              checked={serviceModes.includes(mode)}
              onChange={() => onChange(toggleRouteServiceMode(zone, mode))}
            />
          ))}
        </SettingsSection>
      </WizardStepSection>
      <SettingsSection
        footer={tr(
          "Le format du bon (texte agrandi, options, marge) se règle dans Tickets & impression › Bon de préparation.",
        )}
      >
        <SettingsToggleRow
          label={tr("Imprimer les bons de cette zone")}
          description={enabled ? tr("Désactive pour mettre la zone en pause sans perdre ses réglages.") : paused()}
          checked={enabled}
          onChange={(on) => onChange({ enabled: on })}
        />
        <SettingsRow tone="danger" label={tr("Supprimer cette zone")} onClick={onRemove} />
      </SettingsSection>
    </div>
  );
}
