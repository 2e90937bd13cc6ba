import { Printer } from "lucide-react";
import { useMemo, useState } from "react";
import { useStore } from "zustand";
import { previewDisplayOrderNumber } from "@/core/orders/orderNumbers";
import { withoutLabelMark } from "@/core/platform/printerAddress";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import type { KitchenPrinterRoute } from "@/settings/printers/kitchenRoutes";
import { knownPrintersStore } from "@/settings/printers/knownPrintersStore";
import { isLabelPrinterPath } from "@/settings/printers/printerPaths";
import { printerNameForPath } from "@/settings/printers/printerRoles";
import { restaurantInfoForm } from "@/settings/receipts/ticketDraft";
import { ds, POSButton } from "@/ui/kit";
import { SettingsAside } from "@/ui/settings";
import type { TicketDraft } from "../design/useTicketDraft";
import {
  billPreviewPayload,
  kitchenPreviewPayload,
  previewOrderFixture,
  receiptPreviewPayload,
} from "../model/previewOrder";
import type { PrintFormatTab } from "../model/printingTabs";
import { usePrinting } from "../printingContext";
import { usePrintersInUse } from "../usePrintersInUse";
import { LabelPreview } from "./LabelPreview";
import { ReceiptPreview } from "./ReceiptPreview";

interface Target {
  path: string | null;
  test: () => void;
  label: string;
  previewLabel: string;
}

const firstActive = (zones: readonly KitchenPrinterRoute[]) =>
  zones.find(({ enabled, printerPath }) => enabled && printerPath)?.printerPath ?? null;

/** The document that is being edited, as it will come out, and a way to see it on paper. */
export function LivePreviewPanel({
  kind,
  draft,
}: {
  kind: PrintFormatTab;
  draft: Pick<TicketDraft, "receipt" | "orderNumbers">;
}) {
  const { tests, canPrint, mode } = usePrinting();
  const { kitchenPrinterRoutes: zones, kitchenReceiptCustomization } = useStore(deviceSettingsStore);
  const { printerCaisse, printerKitchen } = usePrintersInUse();
  const printers = useStore(knownPrintersStore, (state) => state.printers);
  const restaurantInfo = useStore(authStore, (state) => state.restaurantInfo);
  const [now] = useState(() => new Date().toISOString());
  const labelZone = zones.find(({ printerPath }) => isLabelPrinterPath(printerPath));
  const { receipt } = draft;
  const number = previewDisplayOrderNumber(draft.orderNumbers);
  const labelPerItem = labelZone?.labelPerItem === true;

  const payload = useMemo(() => {
    const order = previewOrderFixture(number, now);
    const restaurant = restaurantInfoForm(restaurantInfo);
    if (kind === "ticket") return receiptPreviewPayload(order, restaurant, receipt);
    if (kind === "bill") return billPreviewPayload(order, restaurant, receipt);
    return kitchenPreviewPayload(order, receipt, kitchenReceiptCustomization, kind === "label" && labelPerItem);
  }, [kind, number, now, restaurantInfo, receipt, kitchenReceiptCustomization, labelPerItem]);

  const kitchenPath = mode === "advanced" ? firstActive(zones) : printerKitchen;
  const labelPath = labelZone?.printerPath ?? null;
  const targets: Readonly<Record<PrintFormatTab, Target>> = {
    ticket: {
      path: printerCaisse,
      test: tests.testTicket,
      label: tr("Imprimer un ticket test"),
      previewLabel: tr("Aperçu ticket de caisse"),
    },
    bill: {
      path: printerCaisse,
      test: tests.testBill,
      label: tr("Imprimer une addition test"),
      previewLabel: tr("Aperçu de l’addition"),
    },
    kitchen: {
      path: kitchenPath,
      test: () => tests.testKitchenTicket(kitchenPath ?? ""),
      label: tr("Imprimer un bon test"),
      previewLabel: tr("Aperçu bon cuisine"),
    },
    label: {
      path: labelPath,
      test: () => tests.testKitchenTicket(labelPath ?? ""),
      label: tr("Imprimer une étiquette test"),
      previewLabel: "",
    },
  };
  const target = targets[kind];
  const isPrinterMissing = (kind === "kitchen" || kind === "label") && !target.path;

  return (
    <SettingsAside>
      <aside aria-label={tr("Aperçu en direct")} className="flex flex-col gap-3 xl:sticky xl:top-0">
        <h3 className="flex items-center gap-2 px-1">
          <span aria-hidden className="size-2 rounded-full bg-success-solid" />
          <span className={ds.text.sectionTitle}>{tr("Aperçu en direct")}</span>
        </h3>
        <div
          role="region"
          aria-label={target.previewLabel || tr("Aperçu en direct")}
          // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- a long ticket is scrolled with the keys too
          tabIndex={0}
          className="focus-halo max-h-[max(16rem,calc(100dvh-27rem))] overflow-y-auto rounded-lg border border-border bg-surface-2 p-3"
        >
          {kind === "label" ? (
            <LabelPreview data={payload} />
          ) : (
            <ReceiptPreview data={payload} label={target.previewLabel} />
          )}
        </div>
        <POSButton
          className="w-full"
          disabled={!canPrint || isPrinterMissing || tests.running !== null}
          onClick={target.test}
        >
          <Printer aria-hidden size={18} />
          {tests.running ? tr("Test en cours...") : target.label}
        </POSButton>
        <p className="px-1 text-[13px] wrap-anywhere text-muted">
          {tr("Envoyé sur :")} {printerNameForPath([...printers], target.path && withoutLabelMark(target.path))}
        </p>
      </aside>
    </SettingsAside>
  );
}
