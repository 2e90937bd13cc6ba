import type { Dish, Option, Plate, Portion } from "./anyMenu";

/** Decides each question in turn: a number below this one. */
export type Chance = (count: number) => number;

export const usualOf = ({ groups }: Dish): Plate => groups.map(({ usual }) => usual);

/** What a guest may want in place of this one. About some groups they say nothing. */
export const anyPlate = ({ groups }: Dish, next: Chance, before: Plate): Plate =>
  groups.map(({ type, isRequired, most, options }, at) => {
    const known = before[at]!;
    if (next(2) === 0 && (known.length > 0 || !isRequired)) return known;

    const portionOf = (option: Option): Portion => {
      const { article } = option;
      // Nobody is asked how they want each of several.
      if (!article || type === "QUANTITY") return { option };
      const asked = known.find((portion) => portion.option === option)?.inside ?? usualOf(article);
      return { option, inside: anyPlate(article, next, asked) };
    };

    const chosen = options.flatMap((option) =>
      Array.from({ length: next(type === "QUANTITY" ? 4 : 2) }, () => portionOf(option)),
    );

    return chosen.length === 0 && isRequired ? [portionOf(options[next(options.length)]!)] : chosen.slice(0, most);
  });

/** With all that it has, whether somebody had to say so or not. */
export function inWords({ name, groups }: Dish, plate: Plate): string {
  const contents = groups.flatMap((group, at) =>
    plate[at]!.map((portion) => `${group.name}: ${portionInWords(portion)}`),
  );

  return contents.length > 0 ? `${name} (${contents.sort().join(", ")})` : name;
}

export const portionInWords = ({ option: { article, name }, inside }: Portion): string =>
  article ? inWords(article, inside ?? usualOf(article)) : name;

const sumOf = (prices: readonly number[]) => prices.reduce((sum, price) => sum + price, 0);

/** What the choices cost by the menu. The dearest of a group are the free ones, but an article never is. */
export const surchargeOf = ({ groups }: Dish, plate: Plate): number =>
  sumOf(
    groups.map(({ type, freeCount }, at) => {
      if (type === "INGREDIENT") return 0;
      const articles = plate[at]!.flatMap(({ option: { article, price }, inside }) =>
        article ? price + (inside ? surchargeOf(article, inside) : 0) : [],
      );
      const others = plate[at]!.flatMap(({ option: { article, price } }) => (article ? [] : price));
      return sumOf(articles) + sumOf(others.sort((a, b) => b - a).slice(freeCount));
    }),
  );
