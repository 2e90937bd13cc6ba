/*
 * Draws small random menus for property tests and stores them on a test server. Plans of plain
 * values come first; `anyMenu` turns a plan into dishes, the sides before the groups that link to
 * them by name, and the combo last, out of finished dishes. Groups and options are shared by
 * reference, not copied, and later compared that way. `putMenu` writes the same dishes as records
 * under the same ids, so what the till shows can be matched with what was drawn.
 */
import fc from "fast-check";
import { kinds } from "../../../server/model";
import { categoryRecord, productRecord } from "../../../server/testing/menuRecords";
import type { TestServer } from "../../../server/testing/testServer";

/** A dish as guests and cooks know it. */
export interface Dish {
  id: string;
  name: string;
  price: number;
  groups: Group[];
  /** Its groups are steps, and their options dishes. */
  isCombo?: true;
}

export interface Group {
  id: string;
  name: string;
  type: "SINGLE" | "MULTIPLE" | "QUANTITY" | "INGREDIENT";
  isRequired: boolean;
  /**
   * Infinity where there is no limit, which `putMenu` stores as null.
   */
  most: number;
  freeCount: number;
  options: Option[];
  /** What the dish has unless somebody says otherwise. */
  usual: Portion[];
}

export interface Option {
  id: string;
  name: string;
  /**
   * An option that stands for a side costs what the side costs; in a combo step this is the extra
   * for that dish.
   */
  price: number;
  /** It is an article of the menu. */
  article?: Dish | undefined;
}

export interface Portion {
  option: Option;
  /** Of an article, once somebody was asked about it. */
  inside?: Plate;
}

/** What is in each group of a dish, in their order. */
export type Plate = ReadonlyArray<readonly Portion[]>;

const SIDES = ["Frites", "Cola"];
/**
 * Two names to each group: places 0 and 1 are then its own and 2 to 5 those of SHARED. The range
 * of `at`, and the test for places below 4, count on that.
 */
const GROUPS = {
  Sauce: ["Ketchup", "Harissa"],
  Garniture: ["Oignons", "Œuf à cheval"],
  Cuisson: ["Saignant", "Bien cuit"],
  "Boisson : au choix": ["Thé à la menthe", "Sans glace"],
};
/** Several groups may have them. */
const SHARED = ["Normal", "x2 Poulet", ...SIDES];

const groupPlan = fc.record({
  name: fc.constantFrom(...(Object.keys(GROUPS) as Array<keyof typeof GROUPS>)),
  type: fc.constantFrom<Group["type"][]>("SINGLE", "MULTIPLE", "QUANTITY", "INGREDIENT"),
  isRequired: fc.boolean(),
  most: fc.constantFrom(Infinity, 1, 2, 3),
  freeCount: fc.nat(2),
  options: fc.uniqueArray(fc.record({ at: fc.nat(5), price: fc.constantFrom(0, 0.5, 2.35), isUsual: fc.boolean() }), {
    minLength: 1,
    maxLength: 4,
    // The id of an option ends in this place, so it must not come twice in a group.
    selector: ({ at }) => at,
  }),
});

type GroupPlan = typeof groupPlan extends fc.Arbitrary<infer T> ? T : never;

/** As long as those of some servers. */
const idOf = (...place: Array<string | number>) => `0b9f4c1e-7a52-4d0c-9b7e-5f0c2d1a8e3b-${place.join("-")}`;

/** As owners write them. `sides`: the articles that a choice may stand for. */
function groupFrom({ name, type, ...plan }: GroupPlan, id: string, sides: readonly Dish[]): Group {
  // Whatever was drawn, a group of ingredients is optional, has no limit and nothing free, and all
  // options it keeps are usual.
  const isMadeOf = type === "INGREDIENT";
  const isRequired = plan.isRequired && !isMadeOf;
  const most = isMadeOf ? Infinity : type === "SINGLE" ? 1 : plan.most;
  const own = GROUPS[name].filter((one) => !one.startsWith("Sans "));
  // Of what two groups have, nobody would know which one "Sans" is about.
  const mayBeUsual = (one: string) => own.includes(one) || (isRequired && most === 1 && !one.startsWith("Sans "));
  const options = plan.options
    .map(({ at, price, isUsual }) => {
      // For Sauce, 1 is Harissa, 2 is Normal and 4 is Frites, which becomes an article at 1.5
      // whatever price was drawn.
      const option = [...GROUPS[name], ...SHARED][at]!;
      const article = sides.find((side) => side.name === option);
      return { id: `${id}-${at}`, name: option, price: article?.price ?? price, article, isUsual };
    })
    .filter((option) => !isMadeOf || mayBeUsual(option.name));
  // Two usual options under a limit of 1 leave only the first, so the usual plate keeps to the
  // limit.
  const usual = options.filter((option) => mayBeUsual(option.name) && (option.isUsual || isMadeOf)).slice(0, most);
  const freeCount = isMadeOf || type === "SINGLE" ? 0 : plan.freeCount;
  // The usual portions hold the very objects of `options`; a copy would no longer be found by the
  // comparisons with `===`.
  return { id, name, type, isRequired, most, freeCount, options, usual: usual.map((option) => ({ option })) };
}

const stepOf = (name: string, dishes: readonly Dish[]): Group => ({
  id: idOf(name),
  name,
  type: "SINGLE",
  isRequired: true,
  most: 1,
  freeCount: 0,
  options: dishes.map((article, index) => ({ id: idOf(name, index), name: article.name, price: index, article })),
  usual: [],
});

/**
 * Dishes take their groups by place, from 0 to 3, though there may be only two groups. A place
 * without one is dropped, so a dish drawn with place 3 alone can end up with no groups.
 */
export const anyMenu: fc.Arbitrary<Dish[]> = fc
  .record({
    sides: fc.tuple(...SIDES.map(() => groupPlan)),
    groups: fc.uniqueArray(groupPlan, { minLength: 2, maxLength: 4, selector: ({ name }) => name }),
    dishes: fc.array(fc.subarray([0, 1, 2, 3], { minLength: 1 }), { minLength: 1, maxLength: 2 }),
  })
  .map((plan) => {
    const sides = plan.sides.map((group, index): Dish => {
      // Of an article that is usual, or taken twice, nobody is asked more.
      const options = group.options.flatMap((option) => (option.at < 4 ? { ...option, isUsual: false } : []));
      // No sides are handed in, so an article never holds another one, and whatever descends into
      // articles comes to an end.
      const own = groupFrom({ ...group, options, isRequired: false }, idOf("of-side", index), []);
      return { id: idOf("side", index), name: SIDES[index]!, price: 1.5, groups: [own] };
    });
    const groups = plan.groups.map((group, index) => groupFrom(group, idOf("group", index), sides));
    const dishes = plan.dishes.map((places, index): Dish => ({
      id: idOf("dish", index),
      name: ["Kebab", "Burger"][index]!,
      price: 9,
      groups: places.flatMap((place) => groups[place] ?? []),
    }));
    // Of a dish in a combo, nobody says which of its groups a choice is of.
    const plain = dishes.filter((dish) => dish.groups.length < 2);
    // Nobody could answer a required step without dishes, so "Plat" is left out when no dish is
    // plain enough.
    const steps = [...(plain.length > 0 ? [stepOf("Plat", plain)] : []), stepOf("Accompagnement", sides)];
    const menu: Dish[] = [...dishes, { id: idOf("combo"), name: "Menu", price: 12, groups: steps, isCombo: true }];
    // fast-check prints a failing value through this method. It sits on the array itself, so a
    // copy of the menu loses it.
    return Object.assign(menu, { [fc.toStringMethod]: () => dishes.map(inWords).join("; ") });
  });

/** For whoever reads of a failure. */
function inWords({ name, groups }: Dish): string {
  const said = groups.map(({ options, usual, ...group }) => {
    const choices = options.map((option) => {
      const mark = usual.some((portion) => portion.option === option) ? "*" : "";
      return `${option.article ? inWords(option.article) : option.name}${mark} ${option.price}`;
    });

    // Reads like "Sauce (MULTIPLE, 0 to 2, 1 free): Ketchup* 0.5, Harissa 0", the star marking
    // what is usual.
    return `${group.name} (${group.type}, ${group.isRequired ? 1 : 0} to ${group.most}, ${group.freeCount} free): ${choices.join(", ")}`;
  });

  return said.length > 0 ? `${name} {${said.join("; ")}}` : name;
}

/** The owner's menu, and nothing else. */
export function putMenu({ context }: TestServer, restaurantId: string, menu: readonly Dish[]): void {
  const { categories, combos, optionGroups, products } = kinds(context.store);
  // Spread first, so that fields written after it win, such as the `order` of an item.
  const blank = { description: null, image: null, active: true, order: 0, createdAt: "2026-01-01T00:00:00.000Z" };

  const putGroup = ({ options, usual, isRequired, most, ...group }: Group) =>
    optionGroups.put(restaurantId, {
      ...blank,
      ...group,
      minSelect: isRequired ? 1 : 0,
      maxSelect: most === Infinity ? null : most,
      maxQtyPerItem: null,
      items: options.map(({ id, name, price, article }, order) => ({
        ...blank,
        id,
        name,
        price,
        order,
        isDefault: usual.some(({ option }) => option.id === id),
        productId: article?.id ?? null,
        maxQuantity: null,
        catalogId: null,
      })),
      categoryIds: [],
    });

  const put = ({ groups, isCombo, ...dish }: Dish) => {
    // The menu does not list the sides, so they are stored from here, ahead of the dish whose
    // options name them by `productId`.
    for (const { article } of groups.flatMap(({ options }) => options)) if (article) put(article);

    if (isCombo) {
      const steps = groups.map(({ id, name, most, options }, order) => {
        const choices = options.map(({ id: choice, price, article }) => ({
          id: choice,
          productId: article!.id,
          extraPrice: price,
        }));

        return { id, name, order, minSelect: 1, maxSelect: most, products: choices };
      });

      combos.put(restaurantId, { ...blank, ...dish, steps });
    } else {
      const optionGroupIds = groups.map((group) => putGroup(group).id);
      products.put(restaurantId, productRecord(dish.id, dish.price, { name: dish.name, optionGroupIds }));
    }
  };

  context.store.transaction(() => {
    // Ids repeat from one menu to the next, so the old dishes must go before the new ones are put.
    for (const { id } of products.list(restaurantId)) products.remove(restaurantId, id);
    for (const { id } of combos.list(restaurantId)) combos.remove(restaurantId, id);
    categories.put(restaurantId, categoryRecord("plats"));
    menu.forEach(put);
  });
}
