import { LoaderCircle, Printer, Search } from "lucide-react";
import { useState } from "react";
import { useStore } from "zustand";
import { useShallow } from "zustand/react/shallow";
import { reportError } from "@/core/errors/reportError";
import { storage } from "@/core/lib/storage";
import { notifStore } from "@/core/notify/notifStore";
import { supportsDirectPrinting } from "@/core/platform/platform";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame } from "@/ui/dialogs";
import { POSButton } from "@/ui/kit";
import { type PrinterEntry, PrinterRolePicker } from "@/ui/settings";
import { deviceSettingsStore } from "../settings/device/deviceSettingsStore";
import { detectPrinters } from "./service/devicePrinters";

const DISMISSED_KEY = "caisse_printer_reminder_dismissed";

function needsPrinter(): boolean {
  const { printerCaisse, printerKitchen } = deviceSettingsStore.getState();
  return supportsDirectPrinting() && !printerCaisse && !printerKitchen && storage.get(DISMISSED_KEY) !== "true";
}

/**
 * Greets a till that could print but has no printer yet, at each sign-in. A token renewed during the service is no
 * sign-in.
 */
export function PrinterSetupReminder() {
  const session = useStore(authStore, (state) => state.token && (state.user?.id ?? "unknown"));
  return session ? <Reminder key={session} /> : null;
}

function Reminder() {
  const [open, setOpen] = useState(needsPrinter);
  return open ? <ReminderDialog onClose={() => setOpen(false)} /> : null;
}

function ReminderDialog({ onClose }: { onClose: () => void }) {
  const [printers, setPrinters] = useState<PrinterEntry[]>([]);
  const [detection, setDetection] = useState<"none" | "running" | "done">("none");
  const [forGood, setForGood] = useState(false);

  const detect = async () => {
    setDetection("running");
    const { addNotif } = notifStore.getState();

    try {
      const found = await detectPrinters({ networkScan: "quick" });
      setPrinters(found.map(({ path, name, type }) => ({ path, name, type })));
      if (found.length === 0) addNotif(tr("Aucune imprimante trouvee lors de la detection."), "info");
    } catch (error) {
      reportError("PrinterSetupReminder:detect", error);
      addNotif(tr("La detection des imprimantes a echoue."), "error");
    }

    setDetection("done");
  };

  const close = () => {
    if (forGood) storage.set(DISMISSED_KEY, "true");
    onClose();
  };

  const running = detection === "running";

  return (
    <DialogFrame label={tr("Aucune imprimante connectee")} maxWidth="max-w-2xl">
      <DialogBody className="p-6">
        <h2 className="flex items-center gap-3 font-display text-lg font-bold text-main">
          <span className="flex size-10 shrink-0 items-center justify-center rounded-md bg-action/10 text-action-text">
            <Printer aria-hidden size={20} />
          </span>
          {tr("Aucune imprimante connectee")}
        </h2>
        <p className="mt-3 text-[15px] leading-relaxed text-muted">
          {tr(
            "Aucune imprimante n'est configuree pour cette caisse. Lance une detection automatique pour trouver les imprimantes disponibles, puis choisis leur role.",
          )}
        </p>
        <POSButton disabled={running} onClick={detect} className="mt-4">
          {running ? <LoaderCircle aria-hidden size={18} className="animate-spin" /> : <Search aria-hidden size={18} />}
          {running ? tr("Detection en cours...") : tr("Detection automatique")}
        </POSButton>
        {printers.length > 0 && <RolePickers printers={printers} />}
        {detection === "done" && printers.length === 0 && (
          <p className="mt-4 rounded-md bg-surface-2 px-4 py-3 text-sm text-muted">
            {tr("Aucune imprimante detectee. Verifie les branchements ou le reseau, puis relance la detection.")}
          </p>
        )}
        <div className="mt-6 flex flex-wrap items-center justify-between gap-3 border-t border-border pt-4">
          <label className="flex min-h-11 cursor-pointer items-center gap-2.5 text-sm text-main">
            <input
              type="checkbox"
              checked={forGood}
              onChange={(event) => setForGood(event.target.checked)}
              className="size-5"
            />
            {tr("Ne plus me le rappeler")}
          </label>
          <POSButton variant="secondary" onClick={close}>
            {tr("Passer")}
          </POSButton>
        </div>
      </DialogBody>
    </DialogFrame>
  );
}

/** Choosing the printer that already has the role takes the role away. */
const toggled = (current: string | null, path: string) => (current === path ? null : path);

function RolePickers({ printers }: { printers: readonly PrinterEntry[] }) {
  const [caisse, kitchen, setPrinters] = useStore(
    deviceSettingsStore,
    useShallow((state) => [state.printerCaisse, state.printerKitchen, state.setPrinters] as const),
  );

  return (
    <div className="mt-5 grid gap-5 md:grid-cols-2">
      <PrinterRolePicker
        label={tr("Imprimante caisse / ticket client")}
        selected={caisse}
        printers={printers}
        onSelect={(path) => setPrinters(toggled(caisse, path), kitchen)}
      />
      <PrinterRolePicker
        label={tr("Imprimante cuisine")}
        selected={kitchen}
        printers={printers}
        onSelect={(path) => setPrinters(caisse, toggled(kitchen, path))}
      />
    </div>
  );
}
