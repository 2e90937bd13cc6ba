import { getDisplayOrderNumber } from "@/core/business/displayOrderNumber";
import { plural } from "@/core/lib/text";
import type { OrderItem } from "@/core/orders/order";
import { isChangeTicket, type KitchenOrder } from "@/printing/model/kitchenOrder";
import { KITCHEN_LAYOUT_DEFAULTS, type KitchenReceiptCustomization } from "@/settings/receipts/layouts";
import { formatReceiptDate, formatReceiptTime } from "../receiptTimes";
import { kitchenHeadline } from "../templates/kitchenTicket";
import { htmlItemLine, htmlOptionRows, htmlOptions, orderOriginLabels } from "./customerReceipt";
import { escapeHtml, htmlLine, SEPARATOR } from "./htmlDocument";

export type KitchenLayout = Partial<KitchenReceiptCustomization> | null | undefined;

const kitchenLayout = (layout: KitchenLayout): KitchenReceiptCustomization => ({
  ...KITCHEN_LAYOUT_DEFAULTS,
  ...layout,
});

export function kitchenHtmlItem({ name, quantity, options, note }: OrderItem, customization: KitchenLayout): string {
  const { showOptions, showItemNotes } = kitchenLayout(customization);
  const rows = showOptions ? htmlOptionRows(options).map((row) => ({ ...row, priceText: "" })) : [];
  const noteText =
    showItemNotes !== false && note?.trim() ? `<div>NOTE ARTICLE : ${escapeHtml(note.trim())}</div>` : "";

  return `<div class="item kitchen">${htmlItemLine(`${quantity}x ${name}`)}<div class="details">${htmlOptions(rows)}${noteText}</div></div>`;
}

/** Only tests ask for it: a browser never prints one, and the settings draw the paper's own lines. */
export function kitchenTicketHtml(order: KitchenOrder, customization: KitchenLayout, routeName = "Cuisine"): string {
  const layout = kitchenLayout(customization);
  const { largeText, cutFeedLines } = layout;
  const size = (large: number, small: number) => `s${largeText ? large : small}`;
  const createdAt = new Date(order.createdAt);
  const { source, service } = orderOriginLabels(order);

  const headline = kitchenHeadline(
    order.kitchenTableName,
    getDisplayOrderNumber(order),
    layout.showTableNumber !== false,
    layout.showOrderNumber !== false,
    isChangeTicket(order),
  );
  const note = order.kitchenNote?.trim();

  return [
    htmlLine(`heavy ${size(22, 18)}`, escapeHtml(headline)),
    htmlLine(`heavy framed ${size(15, 12)}`, `SERVICE : ${escapeHtml(service)}`),
    layout.showRouteDateTime
      ? htmlLine(
          "s11 muted",
          escapeHtml(`${routeName} · ${formatReceiptDate(createdAt)} ${formatReceiptTime(createdAt)}`),
        )
      : "",
    layout.showOrigin ? htmlLine("s11 muted", escapeHtml(source)) : "",
    layout.showKitchenNote && note
      ? `${SEPARATOR}<div class="dashed ${size(14, 12)}">NOTE : ${escapeHtml(note)}</div>`
      : "",
    SEPARATOR,
    `<div class="${size(15, 12)}">${order.items.map((item) => kitchenHtmlItem(item, layout)).join("")}</div>`,
    layout.showFooterLineCount
      ? SEPARATOR + htmlLine("s10 light", `Sans prix · ${order.items.length} ligne${plural(order.items.length)}`)
      : "",
    cutFeedLines > 0 ? `<div style="height:${cutFeedLines * 4}mm"></div>` : "",
  ].join("");
}
