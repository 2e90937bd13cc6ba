import { Download } from "lucide-react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { cn } from "@/ui/kit";
import { appUpdateStore } from "../updates/appUpdateStore";
import { isUpdateBlocked } from "../updates/updateOffer";
import { chipTones, headerButton, noNotes } from "./headerStyles";

/** Brings the update banner back after it was put off. */
export function UpdateBadge() {
  const { update, tracking, now, reopen } = useStore(appUpdateStore);
  if (!update || !tracking || isUpdateBlocked(tracking, now)) return null;
  const text = tr("Mise a jour {{p0}}", { p0: update.version });

  return (
    <button
      type="button"
      title={text}
      onClick={reopen}
      className={cn(
        headerButton,
        "rounded-full px-3",
        tracking.mandatory ? chipTones.warning : "bg-action/10 text-action-text",
      )}
    >
      <Download aria-hidden size={16} />
      <span className={noNotes}>{text}</span>
    </button>
  );
}
