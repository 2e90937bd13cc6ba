import { Undo2, X } from "lucide-react";
import { type ReactNode, useCallback, useEffect, useRef, useState } from "react";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { floorPlanUndoStore, type UndoEntry } from "./floorPlanUndoStore";

const SHOWN_MS = 6000;

interface Offer {
  message: string;
  onUndo: () => unknown;
}

export interface UndoToast {
  showUndo: (message: string, onUndo: () => unknown) => void;
  /** The same for an edit that Ctrl+Z takes back as well. */
  showUndoWithHistory: (message: string, entry: Omit<UndoEntry, "id">) => void;
  toast: ReactNode;
}

/** Offers for a few seconds to take a deletion back. */
export function useUndoToast(): UndoToast {
  const [offer, setOffer] = useState<Offer | null>(null);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const showUndo = useCallback((message: string, onUndo: () => unknown) => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setOffer(null), SHOWN_MS);
    setOffer({ message, onUndo });
  }, []);

  const showUndoWithHistory = useCallback(
    (message: string, entry: Omit<UndoEntry, "id">) => {
      const id = floorPlanUndoStore.getState().pushEntry(entry);
      showUndo(message, () => {
        floorPlanUndoStore.getState().removeEntry(id);
        entry.undo();
      });
    },
    [showUndo],
  );

  const toast = offer && (
    <div
      role="status"
      className="fixed inset-x-0 bottom-28 z-40 mx-auto flex w-max max-w-[calc(100vw-2rem)] items-center gap-2 rounded-lg bg-varno-green-900 py-1.5 ps-4 pe-1.5 text-sm text-white shadow-float"
    >
      <span className="min-w-0">{offer.message}</span>
      <button
        type="button"
        onClick={() => {
          setOffer(null);
          offer.onUndo();
        }}
        className="focus-halo inline-flex h-11 items-center gap-1.5 rounded-md px-3 font-semibold can-hover:bg-white/15"
      >
        <Undo2 aria-hidden size={18} />
        {tr("Annuler")}
      </button>
      <button
        type="button"
        aria-label={tr("Fermer")}
        onClick={() => setOffer(null)}
        className={cn(ds.iconButton, "text-white can-hover:bg-white/15 can-hover:text-white")}
      >
        <X aria-hidden size={18} />
      </button>
    </div>
  );

  return { showUndo, showUndoWithHistory, toast };
}
