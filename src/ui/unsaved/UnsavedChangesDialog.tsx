import { useEffect, useId } from "react";
import { useStore } from "zustand";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame } from "../dialogs/DialogFrame";
import { POSButton } from "../kit/POSButton";
import { ds } from "../kit/tokens";
import { guardedNavigate, noteFreeWay, unsavedChangesStore } from "./unsavedChangesStore";

const askBeforeUnload = (event: BeforeUnloadEvent) => event.preventDefault();

function guardLink(event: MouseEvent) {
  const address = event.target instanceof Element ? event.target.closest("a[href]")?.getAttribute("href") : undefined;
  if (!address?.startsWith("#/")) return;
  if (!unsavedChangesStore.getState().guard) return noteFreeWay();

  event.preventDefault();
  event.stopPropagation();
  guardedNavigate(() => {
    window.location.hash = address.slice(1);
  });
}

/** Watches the ways out of a form with pending edits, and asks what becomes of them. */
export function UnsavedChangesDialog() {
  const isGuarded = useStore(unsavedChangesStore, (state) => state.guard !== null);
  const pending = useStore(unsavedChangesStore, (state) => state.pendingConfirmation);
  useEffect(() => {
    window.addEventListener("click", guardLink, true);
    return () => window.removeEventListener("click", guardLink, true);
  }, []);
  useEffect(() => {
    if (!isGuarded) return;
    window.addEventListener("beforeunload", askBeforeUnload);
    return () => window.removeEventListener("beforeunload", askBeforeUnload);
  }, [isGuarded]);
  return pending ? <Question message={pending.message} canSave={pending.canSave} /> : null;
}

function Question({ message, canSave }: { message: string; canSave: boolean }) {
  const id = useId();
  const title = tr("Modifications non enregistrees");
  const answer = unsavedChangesStore.getState().resolvePendingConfirmation;

  return (
    <DialogFrame isAlert label={title} describedBy={id} maxWidth="max-w-sm" onEscape={() => answer(null)}>
      <DialogBody className="p-6">
        <h2 className={ds.text.dialogTitle}>{title}</h2>
        <p id={id} className="mt-2 text-[15px] leading-relaxed text-muted">
          {message}
        </p>
        <div className="mt-6 flex flex-col gap-2">
          {canSave && <POSButton onClick={() => answer("save")}>{tr("Enregistrer et continuer")}</POSButton>}
          <POSButton variant="danger" onClick={() => answer("discard")}>
            {tr("Quitter sans enregistrer")}
          </POSButton>
          <POSButton variant="secondary" onClick={() => answer(null)}>
            {tr("Annuler")}
          </POSButton>
        </div>
      </DialogBody>
    </DialogFrame>
  );
}
