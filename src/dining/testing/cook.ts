import type { Dish, Group, Plate, Portion } from "./anyMenu";
import { inWords, portionInWords } from "./guests";

/** Something that is written of a dish: what it has, or is made without. */
interface Word {
  /** Which of its groups it is about. */
  at: number;
  portion: Portion;
  isLeftOut: boolean;
}

type Ask = (question: string) => void;

/** A printer has no accent on some capitals, and none of some letters. */
const plain = (text: string) =>
  text
    .toUpperCase()
    .replaceAll("Œ", "OE")
    .normalize("NFD")
    .replaceAll(/[^\x20-\x7E]/g, "")
    .trim();

/** What is said of an article stands behind it, and in a combo below it. */
function withInside({ isCombo, groups }: Dish, said: readonly string[]): string[][] {
  if (!isCombo) return said.map((text) => text.split(/ · |, /));
  const dishes: string[][] = [];

  for (const text of said) {
    const step = groups.find(({ name }) => text.startsWith(`${name}: `));
    const name = step ? text.slice(step.name.length + 2) : text;
    if (step?.options.some((option) => option.name === name)) dishes.push([text]);
    else dishes.at(-1)?.push(name);
  }

  return dishes;
}

const wordsIn = (dish: Dish, said: readonly string[], ask: Ask): Word[] =>
  withInside(dish, said).flatMap(([text = "", ...inside]) => {
    const meant = dish.groups.flatMap(({ name: group, options, usual }, at) =>
      options.flatMap((option): Word[] => {
        const { name, article } = option;
        const isSaid = (one: string) => [one, `${group}: ${one}`].some((each) => plain(each) === plain(text));
        const isLeftOut = isSaid(`Sans ${name}`) && usual.some((portion) => portion.option === option);
        if (!isLeftOut && !isSaid(name)) return [];

        const told = article && inside.length > 0 ? { inside: plateFrom(article, inside, ask) } : {};
        return [{ at, isLeftOut, portion: { option, ...told } }];
      }),
    );

    // "Normal" alone could be the sugar or the ice.
    if (meant.length !== 1) ask(`what is "${text}"?`);
    return meant.slice(0, 1);
  });

const portionsOf = (words: readonly Word[], place: number, areLeftOut: boolean): Portion[] =>
  words.filter(({ at, isLeftOut }) => at === place && isLeftOut === areLeftOut).map(({ portion }) => portion);

const timesIn = (portions: readonly Portion[], one: Portion): number =>
  portions.filter((portion) => portionInWords(portion) === portionInWords(one)).length;

/** What is usual and not there. Where there is one choice, another one takes its place. */
const missing = ({ most, usual }: Group, there: readonly Portion[]): Portion[] =>
  most === 1 && there.length > 0
    ? []
    : usual.filter(({ option }) => !there.some((portion) => portion.option === option));

/** The dish as it is made: with what is usual, unless something else is said. */
export function plateFrom(dish: Dish, said: readonly string[], ask: Ask = () => undefined): Plate {
  const words = wordsIn(dish, said, ask);

  return dish.groups.map((group, at) => {
    const [chosen, leftOut] = [portionsOf(words, at, false), portionsOf(words, at, true)];
    return [...missing(group, chosen).filter((portion) => timesIn(leftOut, portion) === 0), ...chosen];
  });
}

/** Whether all of this is true of a plate, and as often as it is said. */
const isTrueOf = ({ groups }: Dish, plate: Plate, words: readonly Word[]): boolean =>
  words.every(({ at, portion, isLeftOut }) => {
    const there = isLeftOut ? missing(groups[at]!, plate[at]!) : plate[at]!;
    return timesIn(there, portion) >= timesIn(portionsOf(words, at, isLeftOut), portion);
  });

const changed = ({ groups }: Dish, plate: Plate, gone: readonly Word[], come: readonly Word[]): Plate =>
  groups.map(({ type }, at) => {
    // Of ingredients it is said which are left out.
    const isMadeOf = type === "INGREDIENT";
    const less = portionsOf(isMadeOf ? come : gone, at, isMadeOf);
    const more = portionsOf(isMadeOf ? gone : come, at, isMadeOf);
    const rest = plate[at]!.filter((one, index, all) => timesIn(all.slice(0, index), one) >= timesIn(less, one));
    return [...rest, ...more];
  });

interface Made {
  dish: Dish;
  plate: Plate;
}

/** A dish on a paper, with what is written below it. */
interface Entry {
  dish: Dish;
  lines: readonly string[];
  ask: Ask;
}

const after = (mark: string, { lines }: Entry): string[] =>
  lines.filter((line) => line.startsWith(mark)).map((line) => line.slice(mark.length));

/** What is written without a mark. */
const whole = ({ lines }: Entry) => lines.filter((line) => !/^([-+] |AUTRE QUE: |Motif: )/.test(line));

/** Whether the change of a dish can be about this plate. */
function mayBeMeant(entry: Entry, { dish, plate }: Made): boolean {
  const isTrue = (said: readonly string[]) => isTrueOf(dish, plate, wordsIn(dish, said, entry.ask));

  const others = after("AUTRE QUE: ", entry).map((said) => {
    const [, times = 1, one = said] = /^(\d+)x (.*: .*)$/.exec(said) ?? [];
    return Array<string>(Number(times)).fill(one);
  });

  return dish === entry.dish && isTrue([...whole(entry), ...after("- ", entry)]) && !others.some(isTrue);
}

/** Knows the menu, and of the guests what is on paper. */
export class Cook {
  /** What nobody can know who reads the papers. */
  doubts = new Set<string>();
  private made: Made[] = [];

  constructor(private readonly menu: readonly Dish[]) {}

  plates = (): string[] => this.made.map(({ dish, plate }) => inWords(dish, plate)).sort();

  read(paper: string): void {
    const [, body = ""] = paper.split(/^-{20,}$/m);
    const isFirst = !paper.includes("***");
    // Each entry is about a dish as it was, and no two about the same.
    const before = [...this.made];

    for (const text of body.split(/\n(?=\d+x {2})/).slice(1)) {
      const [title = "", ...lines] = text.split(/\n\s*> /).map((line) => line.replaceAll(/\s+/g, " ").trim());
      const [, count, act, name] = /^(\d+)x (AJOUT: |RETIRE: )?(.*)$/.exec(title) ?? [];
      const dish = this.menu.find((one) => one.name === name)!;
      const ask: Ask = (question) => void this.doubts.add(`${[title, ...lines].join(" > ")}: ${question}`);

      for (let unit = 0; unit < Number(count); unit += 1) {
        const entry = { dish, lines, ask };
        if (isFirst || act === "AJOUT: ") this.made.push({ dish, plate: plateFrom(dish, whole(entry), ask) });
        else this.change(entry, before, act === "RETIRE: ");
      }
    }
  }

  private change(entry: Entry, before: Made[], isGone: boolean): void {
    const { dish, ask } = entry;
    const fitting = before.filter((made) => mayBeMeant(entry, made));
    const meant = new Set(fitting.map(({ plate }) => inWords(dish, plate)));
    const [one] = fitting;
    if (meant.size !== 1) ask(`which one? ${[...meant].join(" or ")}`);
    if (!one) return;

    before.splice(before.indexOf(one), 1);
    this.made.splice(this.made.indexOf(one), 1);
    const [gone, come] = [wordsIn(dish, after("- ", entry), ask), wordsIn(dish, after("+ ", entry), ask)];
    if (!isGone) this.made.push({ dish, plate: changed(dish, one.plate, gone, come) });
  }
}
