import { Check, Trash2, TriangleAlert } from "lucide-react";
import { useStore } from "zustand";
import { withoutLabelMark } from "@/core/platform/printerAddress";
import { tr } from "@/i18n";
import { shouldPrintButCannot } from "@/kitchen/spoken/kitchenWord";
import type { PrintSettings } from "@/settings/device/deviceSettings";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { cn, ds, POSButton } from "@/ui/kit";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { removePrinter, setTicketPrinter } from "../model/printerChanges";
import { shortPrinterPath } from "../model/printerLabels";
import { usePrinting } from "../printingContext";
import { usePrintersInUse } from "../usePrintersInUse";

/** Everything that comes out on the printer, in one line. */
export function printerRolesText(
  path: string,
  {
    printerCaisse,
    printerKitchen,
    kitchenPrinterRoutes,
  }: Pick<PrintSettings, "printerCaisse" | "printerKitchen" | "kitchenPrinterRoutes">,
): string {
  const roles = [
    ...(path === printerCaisse ? [tr("Tickets clients de cette caisse")] : []),
    ...(path === printerKitchen ? [tr("Zone principale")] : []),
    ...kitchenPrinterRoutes
      .filter(({ printerPath }) => printerPath && withoutLabelMark(printerPath) === withoutLabelMark(path))
      .map(({ name, enabled }) =>
        tr("Zone {{p0}}{{p1}}", { p0: name || "?", p1: enabled ? "" : ` ${tr("(en pause)")}` }),
      ),
  ];

  return roles.join(" · ") || tr("Pas utilisée");
}

export function FoundPrintersList() {
  const printers = useStore(knownPrintersStore, (state) => state.printers);
  const { canDropTicketPrinter, ...inUse } = usePrintersInUse();
  const settings = { ...useStore(deviceSettingsStore), ...inUse };
  const { openTab, canPrint } = usePrinting();

  if (printers.length === 0) {
    return (
      <SettingsSection title={tr("Imprimantes trouvées")}>
        <SettingsRow
          label={tr("Aucune imprimante detectee pour l'instant")}
          description={tr(
            "Lance la recherche ci-dessous, ou ajoute l'adresse manuellement si l'imprimante n'apparait pas.",
          )}
        />
      </SettingsSection>
    );
  }

  return (
    <SettingsSection
      title={tr("Imprimantes trouvées")}
      footer={tr(
        "Choisis ici l’imprimante des tickets clients. L’imprimante de chaque zone (bar, cuisine…) se choisit dans Zones de préparation.",
      )}
    >
      {printers.map(({ path, name }) => {
        const printsTickets = path === settings.printerCaisse;
        const isNamesake = printers.some((other) => other.path !== path && other.name === name);
        const roles = printerRolesText(path, settings);

        return (
          <SettingsRow
            key={path}
            label={name}
            description={isNamesake ? `${shortPrinterPath(path)} · ${roles}` : roles}
          >
            {printsTickets ? (
              <POSButton
                size="sm"
                data-meaning="drop"
                className="gap-2.5 px-4"
                title={tr("Ne plus imprimer les tickets clients ici")}
                disabled={!canDropTicketPrinter}
                onClick={() => setTicketPrinter(null)}
              >
                <Check aria-hidden size={18} />
                {tr("Tickets clients")}
              </POSButton>
            ) : (
              <POSButton variant="secondary" size="sm" className="px-4" onClick={() => setTicketPrinter(path)}>
                {tr("Choisir pour les tickets")}
              </POSButton>
            )}
            <button
              type="button"
              aria-label={tr("Supprimer {{p0}} de la liste", { p0: name })}
              title={tr("Supprimer cette imprimante de la liste")}
              onClick={() => removePrinter(path)}
              className={cn(ds.iconButton, "can-hover:text-error")}
            >
              <Trash2 aria-hidden size={20} />
            </button>
          </SettingsRow>
        );
      })}
      {canPrint && shouldPrintButCannot() && (
        <SettingsRow
          icon={<TriangleAlert aria-hidden size={20} className="text-warning" />}
          label={tr("Choisis une imprimante pour les bons cuisine.")}
          onClick={() => openTab("routing")}
        />
      )}
    </SettingsSection>
  );
}
