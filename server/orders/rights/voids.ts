import { isInKitchen } from "@/core/kitchen/inKitchen";
import { round2 } from "@/core/lib/money";
import { optionsPrice } from "@/pricing/cartLine";
import type { OrderLine, OrderOption, OrderRecord } from "../../model";

/** A dish that was taken off a bill although the kitchen had it, or what other options took off its price. */
export interface VoidedDish {
  name: string;
  quantity: number;
  amount: number;
}

/** Some units of a line before a change, and the line in which they stand after it. Without one they are gone. */
interface Fate {
  was: OrderLine;
  now?: OrderLine;
  quantity: number;
}

/** To put a dish on hold does not undo what the kitchen has made of it. */
const wasSent = ({ isHeld, firedAt }: OrderLine): boolean => !isHeld || firedAt !== undefined;

const choicesOf = ({ selectedOptions = [] }: OrderLine): OrderOption[] =>
  selectedOptions.flatMap((entry) =>
    "stepId" in entry
      ? [{ id: entry.productId, name: entry.productName, price: entry.extraPrice }, ...entry.options]
      : [entry],
  );

const surchargeOf = (line: OrderLine): number => optionsPrice(choicesOf(line));
const dishOf = ({ productId, productName }: OrderLine): string =>
  productId === null ? `free:${productName}` : `menu:${productId}`;
/**
 * A free article costs what somebody typed: one of the same name for less is another article, and not the one that was
 * sent.
 */
const staysWorth = (was: OrderLine, now: OrderLine): boolean =>
  was.productId !== null || now.grossUnitPrice >= was.grossUnitPrice;
const worthOf = (line: OrderLine): number => (line.productId === null ? line.grossUnitPrice : surchargeOf(line));
const variantOf = (line: OrderLine): string =>
  JSON.stringify([
    dishOf(line),
    choicesOf(line)
      .map(({ id, name }) => id ?? name)
      .sort(),
  ]);

/**
 * What has become of the dishes that were sent. The ids of lines do not tell: an edit brings its lines anew. Of equal
 * dishes, those that never left the hold count as taken off first.
 */
function fatesOfSent(before: readonly OrderLine[], after: readonly OrderLine[]): Fate[] {
  const sentFirst = (a: OrderLine, b: OrderLine) => Number(!wasSent(a)) - Number(!wasSent(b));
  const dearestFirst = (a: OrderLine, b: OrderLine) => worthOf(b) - worthOf(a);
  const unitsOf = (lines: readonly OrderLine[]) =>
    lines.toSorted((a, b) => sentFirst(a, b) || dearestFirst(a, b)).map((line) => ({ line, left: line.quantity }));
  const [had, has] = [unitsOf(before), unitsOf(after)];
  const fates: Fate[] = [];

  for (const keyOf of [variantOf, dishOf]) {
    const keys = has.map(({ line }) => keyOf(line));

    for (const old of had) {
      const key = keyOf(old.line);
      const alike = has.filter(({ line }, index) => keys[index] === key && staysWorth(old.line, line));

      for (const next of [...alike.filter(({ line }) => line.isHeld === old.line.isHeld), ...alike]) {
        const quantity = Math.min(old.left, next.left);
        if (quantity <= 0) continue;

        old.left = round2(old.left - quantity);
        next.left = round2(next.left - quantity);
        fates.push({ was: old.line, now: next.line, quantity });
      }
    }
  }

  const gone = had.flatMap(({ line, left }) => (left > 0 ? [{ was: line, quantity: left }] : []));

  return [...fates, ...gone]
    .filter(({ was }) => wasSent(was))
    .sort((a, b) => before.indexOf(a.was) - before.indexOf(b.was));
}

/** "Côtes-du-rhône (Bouteille → Verre)", "Burger (- Bacon)". */
function withChangedOptions(was: OrderLine, now: OrderLine): string {
  const beyond = (line: OrderLine, other: OrderLine) => {
    const names = choicesOf(line).map(({ name }) => name);
    for (const { name } of choicesOf(other)) if (names.includes(name)) names.splice(names.indexOf(name), 1);
    return names.join(", ");
  };

  const [went, came] = [beyond(was, now), beyond(now, was)];
  if (!went) return was.productName;
  return came ? `${was.productName} (${went} → ${came})` : `${was.productName} (- ${went})`;
}

/**
 * The dishes that the kitchen has had and that nobody will pay for any more, or less, with what that takes off the
 * bill.
 */
export function voidedDishes(before: OrderRecord, after: OrderRecord): VoidedDish[] {
  if (!isInKitchen(before)) return [];

  return fatesOfSent(before.items, after.status === "CANCELLED" ? [] : after.items).flatMap(
    ({ was, now, quantity }) => {
      const cost = (was.subtotal * quantity) / was.quantity;
      if (!now) return [{ name: was.productName, quantity, amount: round2(cost) }];
      // Prices also fall with the quantity, for takeaway and on the menu: only what the options take off counts.
      const less = round2(Math.min(surchargeOf(was) - surchargeOf(now), was.grossUnitPrice - now.grossUnitPrice));

      return less > 0 && variantOf(was) !== variantOf(now)
        ? [{ name: withChangedOptions(was, now), quantity, amount: round2((cost * less) / was.grossUnitPrice) }]
        : [];
    },
  );
}

/** A dish that goes on hold after the kitchen had it keeps the moment at which it was sent. */
export function keepSentMoments(before: OrderRecord, after: OrderRecord): OrderRecord {
  if (before.items === after.items || after.items.every(wasSent) || !isInKitchen(before)) return after;
  const fates = fatesOfSent(before.items, after.items);
  const items = after.items.map((line) => {
    const was = wasSent(line) ? undefined : fates.find(({ now }) => now === line)?.was;
    return was ? { ...line, firedAt: was.firedAt ?? before.createdAt } : line;
  });

  return { ...after, items };
}
