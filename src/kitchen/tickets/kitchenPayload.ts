import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { HELD_OPTION } from "@/core/kitchen/heldWords";
import { withLeftOut } from "@/core/kitchen/leftOut";
import { REMOVED_LINE_PREFIX } from "@/core/kitchen/ticketDiff";
import { asText } from "@/core/lib/json";
import type { OrderItem } from "@/core/orders/order";
import type { KitchenOrder } from "@/printing/model/kitchenOrder";
import { printedOptions } from "@/printing/model/orderAmounts";
import { orderSourceBadge, serviceModeBadge } from "@/printing/model/orderBadges";
import type { KitchenChangeKind, PrintPayload } from "@/printing/model/printPayload";
import type { KitchenReceiptCustomization, ReceiptCustomization } from "@/settings/receipts/layouts";

/** What a ticket of changes holds: dishes to prepare otherwise, dishes to leave, or both. */
export function kitchenChangeKinds(lines: ReadonlyArray<{ name: string }>): KitchenChangeKind[] {
  const isRemoved = ({ name }: { name: string }) => name.startsWith(REMOVED_LINE_PREFIX);

  return [
    ...(lines.every(isRemoved) ? [] : ["MODIFICATION" as const]),
    ...(lines.some(isRemoved) ? ["ANNULATION" as const] : []),
  ];
}

export interface KitchenPayloadOptions {
  receiptCustomization: ReceiptCustomization;
  kitchenReceiptCustomization: KitchenReceiptCustomization;
  labelPerItem?: boolean;
  printerPath: string;
}

export function buildKitchenPayload(
  order: KitchenOrder,
  { receiptCustomization, kitchenReceiptCustomization, labelPerItem, printerPath }: KitchenPayloadOptions,
): PrintPayload {
  const { kitchenTableName, kitchenNote, covers, kitchenCancellation, kitchenModification, isReprint, standsInFor } =
    order;
  const note = kitchenNote?.trim();
  const wantedOf = (item: OrderItem) => item.wanted ?? (item.isHeld ? HELD_OPTION.name : "");
  const isSomeWanted = order.items.some(wantedOf);
  const { showItemNotes } = kitchenReceiptCustomization;

  return {
    // What a waiter sends, and a table's changes, are known by the table alone.
    orderNumber: order.displayOrderNumber || order.orderNumber ? getDisplayOrderNumber(order) : "",
    ...(kitchenTableName ? { tableName: kitchenTableName } : {}),
    items: order.items.map((item) => {
      const lineNote = [wantedOf(item), showItemNotes || !isSomeWanted ? item.note?.trim() : ""]
        .filter(Boolean)
        .join(" · ");

      return {
        name: item.name,
        quantity: item.quantity,
        price: 0,
        options: printedOptions(withLeftOut(item).options),
        ...(lineNote ? { note: lineNote } : {}),
        ...(item.orderNumber ? { orderNumber: item.orderNumber } : {}),
      };
    }),
    total: 0,
    date: order.createdAt,
    isKitchenReceipt: true,
    sourceLabel: orderSourceBadge(order.source, order.kioskName, asText(order.externalDeliveryOrder?.source)).label,
    serviceLabel: serviceModeBadge(order.serviceMode, order.paymentMethod).label,
    receiptCustomization,
    kitchenReceiptCustomization: {
      ...kitchenReceiptCustomization,
      // A ticket without notes still says which dish has to wait: it would be cooked at once.
      ...(isSomeWanted ? { showItemNotes: true } : {}),
      // What has changed stands among the options. Without it the dish would be made once more.
      ...(kitchenModification ? { showOptions: true } : {}),
    },
    ...(note ? { kitchenNote: note } : {}),
    ...(labelPerItem ? { labelPerItem } : {}),
    ...(covers ? { covers } : {}),
    ...(kitchenCancellation ? { isKitchenCancellation: true, cancelReason: kitchenCancellation.reason } : {}),
    ...(kitchenModification
      ? { isKitchenModification: true, kitchenChangeKinds: kitchenChangeKinds(order.items) }
      : {}),
    ...(isReprint === "perhaps" ? { mayBeDuplicate: true } : {}),
    ...(isReprint === true ? { isDuplicate: true } : {}),
    ...(standsInFor ? { standsInFor } : {}),
    printerPath,
  };
}
