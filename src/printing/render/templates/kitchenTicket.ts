import { plural } from "@/core/lib/text";
import { keepLeftOut } from "@/core/orders/texts/leftOutName";
import { bareTableName } from "@/core/orders/texts/tableNote";
import type { KitchenTextSize } from "@/settings/receipts/layouts";
import type { PrintItem, PrintPayload } from "../../model/printPayload";
import type { ReceiptBuilder } from "../../model/receiptBuilder";
import { effectiveKitchenCustomization, effectiveReceiptCustomization } from "../receiptFormat";
import { printDateLine } from "../receiptTimes";
import { feedAndCut, optionLabel, printBold, printCovers, printLarge } from "./shared";

/** Extra width and height of the item lines. Even the smallest is read from a metre away. */
export const KITCHEN_ITEM_SIZES: Readonly<Record<KitchenTextSize, readonly [number, number]>> = {
  small: [1, 1],
  normal: [1, 1],
  large: [2, 1],
  xlarge: [2, 2],
};

/** A ticket is torn off and pinned up: it needs a margin to hold it by. */
const MIN_FEED_LINES = 6;

/** A ticket that changes an earlier one always says the table, whatever the layout hides. */
export function kitchenHeadline(
  tableName: string | null | undefined,
  orderNumber: string | null | undefined,
  showTable: boolean,
  showOrder: boolean,
  always = false,
): string | undefined {
  const table = tableName?.trim();
  const order = orderNumber?.trim();
  const isOrderWanted = always ? !table : showOrder;
  const parts: string[] = [];
  if (table && (always || showTable)) parts.push(`TABLE ${bareTableName(table)}`);
  if (order && isOrderWanted) parts.push(`N° ${order}`);
  return parts.join(" - ") || undefined;
}

export function printKitchenOptions(builder: ReceiptBuilder, options: PrintItem["options"], size: number): void {
  for (const option of options ?? []) {
    const label = optionLabel(option, false, true);
    if (!label) continue;
    builder.setTextSize(size, 1);
    // Of a dish that a change adds or takes off, too: its options are texts.
    builder.println(`    > ${keepLeftOut(label.startsWith("SANS ") ? label.toUpperCase() : label)}`);
  }
}

/** What the cook has to read from where they stand. */
function printReadable(builder: ReceiptBuilder, write: () => void): void {
  builder.setTextSize(1, 1);
  write();
  builder.setTextNormal();
}

/** What a ticket is that changes an earlier one; nothing on a new order's. */
export function kitchenChangeTitles({
  isKitchenCancellation,
  isKitchenModification,
  kitchenChangeKinds,
}: Pick<PrintPayload, "isKitchenCancellation" | "isKitchenModification" | "kitchenChangeKinds">): string[] {
  if (isKitchenCancellation) return ["ANNULATION"];
  if (!isKitchenModification) return [];

  return kitchenChangeKinds?.length
    ? kitchenChangeKinds.map((kind) => (kind === "ANNULATION" ? kind : "MODIFICATION"))
    : ["MODIFICATION"];
}

/**
 * Whoever has the first paper already makes nothing twice, nor does a cook whose printer stands in for another's: a
 * dish that both need is on two papers there. A paper that may be the first only asks.
 */
export function kitchenPaperTitles({
  isDuplicate,
  mayBeDuplicate,
  standsInFor,
}: Pick<PrintPayload, "isDuplicate" | "mayBeDuplicate" | "standsInFor">): string[] {
  return [
    ...(standsInFor ? [`POUR : ${standsInFor}`] : []),
    ...(isDuplicate ? ["REIMPRESSION"] : mayBeDuplicate ? ["DEJA RECU ?"] : []),
  ];
}

export function renderKitchenTicket(builder: ReceiptBuilder, payload: PrintPayload): void {
  const layout = effectiveKitchenCustomization(payload);
  const { items, kitchenNote, cancelReason, isKitchenCancellation, serviceLabel, sourceLabel } = payload;
  const changes = kitchenChangeTitles(payload);
  const titles = [...kitchenPaperTitles(payload), ...changes];
  builder.alignCenter();
  if (titles.length > 0)
    printLarge(builder, [2, 2], () => titles.forEach((title) => builder.println(`*** ${title} ***`)));
  const headline = kitchenHeadline(
    payload.tableName,
    payload.orderNumber,
    layout.showTableNumber,
    layout.showOrderNumber,
    changes.length > 0,
  );

  // The number stays with its "N°" when the line breaks.
  if (headline) printLarge(builder, [2, 2], () => builder.println(headline.replace("N° ", "N°\u00a0")));
  if (layout.showCovers) printCovers(builder, payload.covers);

  if (serviceLabel) {
    const isSmall = layout.textSize === "normal" || layout.textSize === "small";
    printLarge(builder, isSmall ? [1, 1] : [2, 1], () => builder.println(`SERVICE : ${serviceLabel}`));
  }

  if (layout.showRouteDateTime) printDateLine(builder, payload.date, effectiveReceiptCustomization(payload).timeFormat);

  if (layout.showOrigin && sourceLabel) {
    builder.alignCenter();
    builder.println(sourceLabel);
  }

  builder.drawLine();
  builder.alignLeft();

  for (const { name, quantity, options, note } of items) {
    builder.newLine();
    printLarge(builder, KITCHEN_ITEM_SIZES[layout.textSize], () =>
      builder.println(`${isKitchenCancellation ? "-" : ""}${quantity}x  ${keepLeftOut(name)}`),
    );
    if (layout.showOptions) printKitchenOptions(builder, options, layout.textSize === "xlarge" ? 2 : 1);

    if (layout.showItemNotes && note) {
      builder.setTextSize(1, 1);
      printBold(builder, `   NOTE ARTICLE: ${keepLeftOut(note)}`);
    }

    builder.setTextNormal();
  }

  if (isKitchenCancellation && cancelReason) {
    builder.newLine();
    printReadable(builder, () => printBold(builder, `Motif: ${cancelReason}`));
  }

  if (layout.showKitchenNote && kitchenNote) {
    builder.newLine();
    builder.drawLine();
    printReadable(builder, () => {
      printBold(builder, "NOTE:");
      builder.println(keepLeftOut(kitchenNote));
    });
  }

  if (layout.showFooterLineCount && items.length > 0) {
    builder.drawLine();
    builder.alignCenter();
    builder.println(`Sans prix · ${items.length} ligne${plural(items.length)}`);
    builder.alignLeft();
  }

  feedAndCut(builder, Math.max(layout.cutFeedLines, MIN_FEED_LINES));
}
