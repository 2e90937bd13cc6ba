import { notifStore } from "@/core/notify/notifStore";
import { i18n, tr } from "@/i18n";

/** Speaks another language from now on; says so when its texts cannot be fetched. */
export async function chooseLanguage(code: string): Promise<void> {
  try {
    await i18n.changeLanguage(code);
  } catch {
    notifStore.getState().addNotif(tr("Cette langue n'a pas pu être chargée. Réessayez quand le réseau est revenu."), "error");
  }
}
