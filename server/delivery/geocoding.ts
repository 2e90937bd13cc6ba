import { foldText } from "@/core/lib/text";

export interface GeocodedAddress {
  label: string;
  street: string;
  postalCode: string;
  city: string;
}

/**
 * The streets that this back end knows without asking anybody: enough around the demo restaurants to take
 * deliveries inside and outside their zones.
 */
const STREETS: ReadonlyArray<readonly [postalCode: string, city: string, streets: readonly string[]]> = [
  [
    "69001",
    "Lyon",
    [
      "Rue de la Martinière",
      "Rue Sainte-Catherine",
      "Rue du Jardin des Plantes",
      "Montée de la Grande-Côte",
      "Quai Saint-Vincent",
      "Place des Terreaux",
      "Place Sathonay",
      "Rue Burdeau",
      "Rue des Tables-Claudiennes",
      "Rue Sergent-Blandan",
    ],
  ],
  [
    "69002",
    "Lyon",
    [
      "Rue Mercière",
      "Rue de la République",
      "Rue du Président Édouard Herriot",
      "Rue Victor Hugo",
      "Quai Jules Courmont",
      "Place Bellecour",
    ],
  ],
  ["69003", "Lyon", ["Rue Garibaldi", "Rue Paul Bert", "Cours Lafayette", "Avenue de Saxe", "Rue Moncey"]],
  ["69004", "Lyon", ["Grande Rue de la Croix-Rousse", "Boulevard de la Croix-Rousse", "Rue d'Austerlitz"]],
  ["69005", "Lyon", ["Rue Saint-Jean", "Rue du Bœuf", "Montée du Gourguillon"]],
  ["69006", "Lyon", ["Cours Vitton", "Avenue Foch", "Rue de Créqui", "Rue Tronchet"]],
  ["69007", "Lyon", ["Cours Gambetta", "Avenue Jean Jaurès", "Rue de Marseille"]],
  ["69100", "Villeurbanne", ["Cours Émile Zola", "Avenue Henri Barbusse"]],
];

interface Street {
  name: string;
  postalCode: string;
  city: string;
  words: readonly string[];
}

const wordsOf = (text: string): string[] =>
  foldText(text)
    .replaceAll("œ", "oe")
    .split(/[^a-z0-9]+/)
    .filter(Boolean);

const KNOWN: readonly Street[] = STREETS.flatMap(([postalCode, city, streets]) =>
  streets.map((name) => ({ name, postalCode, city, words: wordsOf(name) })),
);

/** "12", "12 bis" or "12b" at the start of an address. */
const HOUSE_NUMBER = /^\s*(\d+(?:\s*(?:bis|ter|quater|[a-d]))?)(?=[\s,])/i;

function splitAddress(text: string): { number: string; words: string[] } {
  const found = HOUSE_NUMBER.exec(text);
  return { number: found?.[1]?.replace(/\s+/g, " ") ?? "", words: wordsOf(text.slice(found?.[0].length ?? 0)) };
}

function addressIn({ name, postalCode, city }: Street, number: string): GeocodedAddress {
  const street = number ? `${number} ${name}` : name;
  return { label: `${street}, ${postalCode} ${city}`, street, postalCode, city };
}

const SUGGESTIONS = 6;

/** The streets that hold the beginning of every word typed so far. */
export function suggestAddresses(text: string): GeocodedAddress[] {
  const { number, words } = splitAddress(text);
  if (words.length === 0) return [];
  const matches = KNOWN.filter((street) => {
    const all = [...street.words, street.postalCode, ...wordsOf(street.city)];
    return words.every((word) => all.some((known) => known.startsWith(word)));
  });

  return matches.slice(0, SUGGESTIONS).map((street) => addressIn(street, number));
}

/** Where an address lies: by its street in the town that it names, else by a postal code. */
export function geocode(text: string): GeocodedAddress | null {
  const { number, words } = splitAddress(text);
  const typed = ` ${words.join(" ")} `;
  const towns = KNOWN.filter(({ city }) => typed.includes(` ${wordsOf(city).join(" ")} `)).map(({ city }) => city);
  const streets = KNOWN.filter(
    (street) => typed.includes(` ${street.words.join(" ")} `) && (towns.length === 0 || towns.includes(street.city)),
  );
  const found =
    streets.find((street) => words.includes(street.postalCode)) ??
    (words.some((word) => /^\d{5}$/.test(word)) ? undefined : streets[0]);

  if (found) return addressIn(found, number);

  const postalCode = words.find((word) => /^\d{5}$/.test(word));

  return postalCode
    ? {
        label: text.trim(),
        street: text.trim(),
        postalCode,
        city: KNOWN.find((street) => street.postalCode === postalCode)?.city ?? "",
      }
    : null;
}
