import { ArrowLeft, ArrowRight, Check, TriangleAlert } from "lucide-react";
import { useRef, useState } from "react";
import { useStore } from "zustand";
import { isSameJson } from "@/core/lib/json";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { printersInUse } from "@/settings/printers/printerRoles";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { POSButton } from "@/ui/kit";
import { useUnsavedGuard } from "@/ui/unsaved";
import { printerUsageMap } from "../model/printerLabels";
import {
  initZoneWizard,
  patchWizardZone,
  wizardMainPrinter,
  type WizardStep,
  type ZoneWizardState,
  wizardStepProblem,
  zoneWizardSteps,
} from "../model/zoneWizard";
import { usePrinting } from "../printingContext";
import { ZonePrinterPicker } from "../zones/ZonePrinterPicker";
import { WizardRecapStep } from "./WizardRecapStep";
import { WizardStationsStep } from "./WizardStationsStep";
import { WizardStepChips } from "./WizardStepChips";
import { WizardZoneStep } from "./WizardZoneStep";

interface KitchenSetupWizardProps {
  onCancel: () => void;
  onFinish: (setUp: { zones: KitchenPrinterRoute[]; ticketPrinter: string | null; mainPrinter: string | null }) => void;
}

function headOf(step: WizardStep, zone: KitchenPrinterRoute | undefined): { title: string; hint: string } {
  switch (step.kind) {
    case "ticket":
      return {
        title: tr("Où sort le ticket client ?"),
        hint: tr(
          "Le ticket remis au client après l’encaissement. Touche l’imprimante posée à la caisse ; « Tester imprimante » fait sortir un ticket pour vérifier.",
        ),
      };
    case "stations":
      return {
        title: tr("Où prépare-t-on les commandes ?"),
        hint: tr(
          "Un poste = un endroit qui reçoit ses propres bons : la cuisine, le bar… Ajoute-les avec les boutons ci-dessous.",
        ),
      };
    case "zone":
      return {
        title: tr("Poste « {{p0}} »", { p0: zone?.name ?? "" }),
        hint: tr(
          "Choisis l’imprimante posée à ce poste, puis coche ce qu’on y prépare. Les propositions se valident en un clic.",
        ),
      };
    case "recap":
      return {
        title: tr("Tout est prêt ?"),
        hint: tr("Vérifie qu’aucune catégorie ne reste sans poste, puis enregistre."),
      };
  }
}

/** Sets up this till's printing one question at a time. Nothing is stored before its end. */
export function KitchenSetupWizard({ onCancel, onFinish }: KitchenSetupWizardProps) {
  const { tests } = usePrinting();
  const printerKitchen = useStore(deviceSettingsStore, (state) => state.printerKitchen);
  const known = useStore(knownPrintersStore, ({ printers }) => printers);
  const [before] = useState<ZoneWizardState>(() => {
    const { kitchenPrinterRoutes, printerCaisse } = deviceSettingsStore.getState();
    return initZoneWizard(kitchenPrinterRoutes, printerCaisse);
  });
  const [state, setState] = useState(before);
  const [position, setPosition] = useState(0);
  const body = useRef<HTMLDivElement>(null);
  useUnsavedGuard(!isSameJson(state, before), null);

  const steps = zoneWizardSteps(state);
  const at = Math.min(position, steps.length - 1);
  const step: WizardStep = steps[at] ?? { kind: "recap" };
  const zone = step.kind === "zone" ? state.zones.find(({ id }) => id === step.zoneId) : undefined;
  const problem = wizardStepProblem(step, state);
  const { title, hint } = headOf(step, zone);
  /** Where receipts come out when this is chosen for them: a till with one printer prints everything on it. */
  const receiptsOn = (path: string) =>
    printersInUse({ printerCaisse: path || null, printerKitchen, kitchenPrinterRoutes: state.zones }, known)
      .printerCaisse ?? "";

  const go = (next: number) => {
    setPosition(next);
    body.current?.scrollIntoView({ block: "start" });
  };

  return (
    <DialogFrame label={tr("Assistant de configuration")} height="page">
      <DialogHeader>
        <h2 className="min-w-0 flex-1 font-display text-lg font-bold text-main">{tr("Assistant de configuration")}</h2>
        <POSButton variant="ghost" size="sm" onClick={onCancel}>
          {tr("Quitter sans enregistrer")}
        </POSButton>
      </DialogHeader>
      <WizardStepChips steps={steps} state={state} current={at} onOpen={go} />
      <DialogBody>
        <div ref={body} className="mx-auto flex w-full max-w-3xl flex-col gap-5 scroll-mt-6">
          <div>
            <h3 className="font-display text-2xl font-bold text-main">{title}</h3>
            <p className="mt-1 text-[15px] leading-relaxed text-muted">{hint}</p>
          </div>
          {step.kind === "ticket" && (
            <ZonePrinterPicker
              label={tr("Imprimante du ticket client")}
              value={receiptsOn(state.ticketPrinter)}
              onChange={(ticketPrinter) => setState({ ...state, ticketPrinter })}
              {...(receiptsOn("") ? {} : { noneLabel: tr("Aucune (pas de ticket imprimé)") })}
              usage={printerUsageMap(state.zones, "ticket", printerKitchen)}
              onTest={tests.testPath}
            />
          )}
          {step.kind === "stations" && <WizardStationsStep state={state} onChange={setState} />}
          {zone && (
            <WizardZoneStep
              key={zone.id}
              zone={zone}
              state={state}
              onChange={(patch) => setState((current) => patchWizardZone(current, zone.id, patch))}
            />
          )}
          {step.kind === "recap" && <WizardRecapStep state={state} onChange={setState} />}
        </div>
      </DialogBody>
      <footer className="flex shrink-0 flex-wrap items-center justify-between gap-3 border-t border-border bg-surface px-3 py-3 sm:px-5">
        <POSButton variant="secondary" disabled={at === 0} onClick={() => go(at - 1)}>
          <ArrowLeft aria-hidden size={18} className="rtl:-scale-x-100" />
          {tr("Retour")}
        </POSButton>
        <p
          aria-live="polite"
          className="flex min-w-0 flex-1 items-center justify-end gap-2 text-sm font-semibold text-warning max-sm:order-first max-sm:basis-full max-sm:justify-start max-sm:empty:hidden"
        >
          {problem && (
            <>
              <TriangleAlert aria-hidden size={18} className="shrink-0" />
              {problem}
            </>
          )}
        </p>
        {step.kind === "recap" ? (
          <POSButton
            variant="action"
            data-meaning="finish"
            onClick={() =>
              onFinish({
                zones: state.zones,
                ticketPrinter: state.ticketPrinter || null,
                mainPrinter: wizardMainPrinter(state, printerKitchen),
              })
            }
          >
            <Check aria-hidden size={18} />
            {tr("Terminer et enregistrer")}
          </POSButton>
        ) : (
          <POSButton variant="action" data-meaning="next" disabled={problem !== null} onClick={() => go(at + 1)}>
            {tr("Suivant")}
            <ArrowRight aria-hidden size={18} className="rtl:-scale-x-100" />
          </POSButton>
        )}
      </footer>
    </DialogFrame>
  );
}
