import { notifStore } from "@/core/notify/notifStore";
import { i18n, tr } from "@/i18n";
import { guardedNavigate } from "../unsaved/unsavedChangesStore";

async function change(code: string): Promise<void> {
  try {
    await i18n.changeLanguage(code);
  } catch {
    notifStore
      .getState()
      .addNotif(tr("Cette langue n'a pas pu être chargée. Réessayez quand le réseau est revenu."), "error");
  }
}

/** Speaks another language from now on. Every screen is built anew for it, so pending edits are asked about first. */
export function chooseLanguage(code: string): void {
  if (code !== i18n.language) guardedNavigate(() => void change(code));
}
