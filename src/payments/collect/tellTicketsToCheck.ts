import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { toast } from "@/core/notify/notifStore";
import type { Order } from "@/core/orders/order";
import { tr } from "@/i18n";

/** The order was paid before the page was loaded anew, and its tickets may be out: who looks prints what is missing. */
export const tellTicketsToCheck = (order: Order): void =>
  toast(
    tr("Commande #{{p0}} deja encaissee avant le rechargement de la page. Verifiez que ses tickets sont sortis, sinon reimprimez-les depuis l'historique.", { p0: getDisplayOrderNumber(order) }),
    "error",
    { about: order.id, link: "/history" },
  );
