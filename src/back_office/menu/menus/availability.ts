import type { Menu } from "@/back_office/shared/catalogue/menus";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { flattenCategories, type MenuCategory } from "@/core/menu/menu";
import { tr } from "@/i18n";
import { activeMenuCategories, isProductInCategories, type Menu as PricedMenu } from "@/pricing/menuSelection";
import { isWithinSchedule } from "@/pricing/schedule";

export const isWithinWeeklySlot = isWithinSchedule;

export const isMenuActiveAt = (
  { active, scheduleEnabled, scheduleFrom, scheduleTo, scheduleDays }: Menu,
  moment: Date,
): boolean =>
  active !== false && (!scheduleEnabled || isWithinWeeklySlot(scheduleFrom, scheduleTo, scheduleDays, moment));

export const isCategoryActiveAt = (
  { active, availableFrom, availableTo, availableDays }: AdminCategory,
  moment: Date,
): boolean => active !== false && isWithinWeeklySlot(availableFrom, availableTo, availableDays, moment);

/** The catalogue as the register has it, to ask its own rule what it sells. */
export function soldCatalogue(categories: readonly AdminCategory[], products: readonly AdminProduct[]): MenuCategory[] {
  const branch = ({ id, name, parentId, image }: AdminCategory): MenuCategory => ({
    id,
    name,
    parentId,
    image,
    items: products
      .filter((product) => isProductInCategories(product, new Set([id])))
      .map(({ stock: _stock, ...product }) => ({
        ...product,
        priceLabel: null,
        tieredPricing: null,
        optionGroups: [],
      })),
    children: categories.filter((child) => child.parentId === id).map(branch),
  });

  return categories.filter(({ parentId }) => !parentId).map(branch);
}

/** The categories of which the register sells something while these menus are in force. */
export const soldCategoryIds = (catalogue: readonly MenuCategory[], menus: readonly PricedMenu[]): Set<string> =>
  new Set(
    flattenCategories(activeMenuCategories(catalogue, menus)).flatMap(({ id, standsFor = [] }) => [id, ...standsFor]),
  );

/** Monday first, as people read a week. */
export const WEEK = [1, 2, 3, 4, 5, 6, 0] as const;

export const dayLetters = (): Readonly<Record<number, string>> => ({
  0: "D",
  1: "L",
  2: "M",
  3: "M",
  4: "J",
  5: "V",
  6: "S",
});

export function formatMenuDays(days: readonly number[]): string {
  const chosen = WEEK.filter((day) => days.includes(day));
  if (chosen.length === 0 || chosen.length === WEEK.length) return tr("Tous les jours");
  const letters = dayLetters();
  return chosen.map((day) => letters[day]).join(", ");
}

const DAY_MINUTES = 24 * 60;

function minutesOf(time: string): number {
  const [hours = 0, minutes = 0] = time.split(":").map(Number);
  return hours * 60 + minutes;
}

/** The parts of a day that a slot covers, from 0 to 1. One past midnight has two. */
export function slotBars(from: string, to: string): Array<{ start: number; end: number }> {
  const start = minutesOf(from) / DAY_MINUTES;
  const end = minutesOf(to) / DAY_MINUTES;
  if (start < end) return [{ start, end }];

  return [
    { start, end: 1 },
    { start: 0, end },
  ].filter((bar) => bar.start < bar.end);
}
