/*
 * Covers the till with an alert when the offered version's deadline has passed. The outer
 * component decides from the store's offer, tracking and clock; the inner one draws the alert and
 * hands the offer to the download opener. It has no close button: it goes when the store's values
 * no longer meet the condition.
 */
import { Download } from "lucide-react";
import { useId } from "react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { DialogFrame } from "@/ui/dialogs";
import { ds, POSButton } from "@/ui/kit";
import { appUpdateStore } from "./appUpdateStore";
import { type AppUpdateCheckResult, isUpdateBlocked, UPDATE_VERSION } from "./updateOffer";
import { openUpdateDownload } from "./updateService";

/** Stands before the till once the day of grace of a mandatory version is over. Only the update takes it away. */
export function MandatoryUpdateDialog() {
  const { update, tracking, now } = useStore(appUpdateStore);
  // Tracking survives a restart but the offer does not, so nothing blocks until a check has
  // brought the offer back. The deadline itself already counts: 24 hours after the first sighting,
  // to the millisecond, the dialog stands.
  return update && isUpdateBlocked(tracking, now) ? <BlockingDialog update={update} /> : null;
}

function BlockingDialog({ update }: { update: AppUpdateCheckResult }) {
  const id = useId();

  return (
    <DialogFrame
      isAlert
      label={tr("Mise à jour obligatoire")}
      describedBy={id}
      maxWidth="max-w-md"
      layerClassName="z-100 bg-black/70"
      className="items-center overflow-y-auto p-8 text-center"
    >
      <span aria-hidden className="mb-5 grid size-16 place-items-center rounded-xl bg-action/10 text-action-text">
        <Download size={30} />
      </span>
      <h2 className={ds.text.pageTitle}>{tr("Mise à jour obligatoire")}</h2>
      <p id={id} className="mt-3 text-base leading-relaxed text-muted">
        {tr("La version {{p0}} doit être installée pour continuer à utiliser la caisse.", { p0: update.version })}
      </p>
      <p className="mt-2 text-sm text-muted">
        {tr("Version actuelle :")} {UPDATE_VERSION}
      </p>
      <POSButton variant="action" size="xl" onClick={() => openUpdateDownload(update)} className="mt-7 w-full">
        {tr("Mettre a jour maintenant")}
      </POSButton>
    </DialogFrame>
  );
}
