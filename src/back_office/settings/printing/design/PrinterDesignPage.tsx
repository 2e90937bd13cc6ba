/*
 * Puts together the page on which the printed papers are designed: order numbers, tabs, the form
 * of the chosen tab, the preview and the sync state. The one draft is handed to the numbering
 * panel, the ticket and bill forms, the draft bar and the preview, so an edit in one reaches the
 * others before it is saved. The kitchen and label forms are given no draft. Which tab is open is
 * decided by the caller, and a click only asks for another through openTab.
 */
import { TriangleAlert } from "lucide-react";
import type { ReactNode } from "react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import type { DeviceSettingsSync } from "@/settings/device/deviceSettings";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { PRINTING_UNAVAILABLE_IN_BROWSER } from "@/settings/printers/printerTrouble";
import { cn, ds, SegmentButton, SegmentedControl } from "@/ui/kit";
import { SettingsRow, SettingsSection } from "@/ui/settings";
import { PRINT_FORMAT_TABS, type PrintFormatTab, printTabLabels } from "../model/printingTabs";
import { LivePreviewPanel } from "../preview/LivePreviewPanel";
import { usePrinting } from "../printingContext";
import { BillDesignTab } from "./BillDesignTab";
import { KitchenDesignTab } from "./KitchenDesignTab";
import { LabelDesignTab } from "./LabelDesignTab";
import { OrderNumberingPanel } from "./OrderNumberingPanel";
import { TicketDesignTab } from "./TicketDesignTab";
import { TicketDraftBar } from "./TicketDraftBar";
import type { TicketDraft } from "./useTicketDraft";

/**
 * Only "synced", "error" and "local" have a look of their own. Any other status falls through to
 * the neutral "Pret".
 */
function syncPillFor(status: DeviceSettingsSync["status"]): { text: string; look: string } {
  if (status === "synced") return { text: tr("Synchronise"), look: ds.badge.success };
  if (status === "error") return { text: tr("Erreur synchro"), look: ds.badge.error };

  return status === "local"
    ? { text: tr("Sauvegarde locale"), look: ds.badge.warning }
    : { text: tr("Pret"), look: ds.badge.neutral };
}

function SyncLine() {
  // The message comes from the store and is passed through tr when shown, so it has to be a text
  // that tr can look up. Without one, the standing sentence about this till is shown.
  const { status, message } = useStore(deviceSettingsStore, (state) => state.deviceSettingsSync);
  const { text, look } = syncPillFor(status);

  return (
    <p className="flex flex-wrap items-center gap-2 px-1 text-[13px] text-muted">
      <span className={cn(ds.badge.base, look)}>{text}</span>
      {message ? tr(message) : tr("Les réglages d'impression de cet appareil sont enregistrés pour cette caisse.")}
    </p>
  );
}

/** How each kind of paper looks, beside what it will look like. */
export function PrinterDesignPage({ tab, draft }: { tab: PrintFormatTab; draft: TicketDraft }) {
  // A missing ability to print only adds the warning on top; the forms and the preview stay
  // usable.
  const { canPrint, openTab } = usePrinting();
  const labels = printTabLabels();
  // The Record type makes the compiler demand a body for each tab. All four elements are created
  // on a render, but only bodies[tab] is mounted, so a form loses its local state when the tab
  // changes, while the edits in draft outlive it. Ticket and bill edit the same receipt.
  const bodies: Readonly<Record<PrintFormatTab, ReactNode>> = {
    ticket: <TicketDesignTab receipt={draft.receipt} onReceiptChange={draft.editReceipt} />,
    bill: <BillDesignTab receipt={draft.receipt} onReceiptChange={draft.editReceipt} />,
    kitchen: <KitchenDesignTab />,
    label: <LabelDesignTab />,
  };

  return (
    <>
      {!canPrint && (
        <SettingsSection>
          <SettingsRow
            icon={<TriangleAlert aria-hidden size={20} className="text-warning" />}
            label={<span className="text-warning">{tr(PRINTING_UNAVAILABLE_IN_BROWSER)}</span>}
          />
        </SettingsSection>
      )}
      <OrderNumberingPanel numbers={draft.orderNumbers} onChange={draft.editOrderNumbers} />
      <SegmentedControl role="tablist" aria-label={tr("Types d'impression")}>
        {PRINT_FORMAT_TABS.map((each) => (
          <SegmentButton
            key={each}
            role="tab"
            aria-selected={each === tab}
            active={each === tab}
            onClick={() => openTab(each)}
            className="h-11 flex-1 px-2.5 text-sm"
          >
            {labels[each]}
          </SegmentButton>
        ))}
      </SegmentedControl>
      <TicketDraftBar draft={draft} />
      {bodies[tab]}
      <LivePreviewPanel kind={tab} draft={draft} />
      <SyncLine />
    </>
  );
}
