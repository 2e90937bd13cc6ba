/*
 * Expands compact tables of tuples into the full records of a demo restaurant: products, option
 * groups, combos and deals, beside plain lists of categories, discounts and customers. The tables
 * point at one another by string ids that nothing here checks, so an id renamed in one place must
 * be renamed wherever it is quoted. In products and option groups, the position in a table becomes
 * the stored order, so moving a row moves it on the menu. The functions that build records take
 * the creation date from their caller and read no clock. Ids made with `longId` must be quoted
 * through it as well, since the padded text is the real id.
 */
import { BLANK_FORMULA } from "@/pricing/blankFormula";
import { BLANK_PRODUCT } from "../menu/blankRecords";
import type { ComboRecord, CustomerGroupRecord, FormulaRecord, OptionGroupRecord, ProductRecord } from "../model";
import { type Drawing, picture } from "./pictures";

/** The menu of the first demo restaurant: a bistro near a market, as its owner would have typed it in. */

export interface DemoCategory {
  /**
   * Quoted as a key of `MENU`, from where it becomes the `categoryId` of the products below it.
   * Combos, the beer deal and the staff discount quote it too.
   */
  id: string;
  name: string;
  description?: string;
  /**
   * Id of another category in the same list, absent at the top level. The tree is one level deep
   * here: no parent has a parent itself, and each parent stands before its children.
   */
  parentId?: string;
}

/**
 * "plats" and "boissons" have no rows of their own in `MENU`: their products hang on their
 * children. "desserts" has both, its own rows and the child "glaces". A category added here stays
 * without products until `MENU` gets a key of the same spelling.
 */
export const CATEGORIES: readonly DemoCategory[] = [
  { id: "entrees", name: "Entrées" },
  { id: "plats", name: "Plats" },
  { id: "viandes", name: "Viandes", parentId: "plats" },
  { id: "poissons", name: "Poissons", parentId: "plats" },
  { id: "vegetarien", name: "Végétarien", parentId: "plats" },
  { id: "burgers", name: "Burgers" },
  { id: "salades", name: "Salades" },
  { id: "accompagnements", name: "Accompagnements" },
  { id: "desserts", name: "Desserts" },
  { id: "glaces", name: "Glaces", parentId: "desserts" },
  { id: "enfants", name: "Menu enfant" },
  { id: "boissons", name: "Boissons fraîches" },
  { id: "eaux", name: "Eaux", parentId: "boissons" },
  { id: "jus", name: "Jus et sodas", parentId: "boissons" },
  { id: "chauds", name: "Cafés et thés" },
  { id: "bieres", name: "Bières" },
  { id: "vins", name: "Vins" },
  { id: "cocktails", name: "Apéritifs et cocktails" },
];

/** An id as long as those that the editor gives: a rule that joins several, and cuts the end off, is found out. */
export const longId = (name: string): string => name.padEnd(36, "-");

/**
 * Held in the order in which `picture` takes its arguments, so that a row can be passed on as it
 * stands. The type asks for a drawing and a ground but leaves the number of further colours open,
 * so the compiler does not notice one too few. Colours are in CSS hex notation, at times with a
 * fourth digit for opacity, as in "#fff5".
 */
type Art = readonly [drawing: Drawing, ground: string, ...colours: string[]];
/**
 * May name any field of a product, including those that `productsOf` sets itself, and then wins
 * over it. `art` is the one key that is not stored: it is taken out and turned into the image.
 */
type Extra = Partial<ProductRecord> & { art?: Art };
/**
 * The fields go by position, so two texts swapped by mistake still compile. The description has to
 * be there even when there is nothing to say: an empty one is written as "" and stored as null.
 * Prices are decimal amounts, 9.5 and not 950.
 */
type Row = readonly [id: string, name: string, price: number, description: string, extra?: Extra];

/**
 * Spread into a row to replace the rate of 10 that `productsOf` gives by default. The cocktails
 * with alcohol use it as well; "sans-alcool" goes without and so stays at 10. Forgetting it on a
 * new beer raises no error, the product simply keeps the lower rate.
 */
const BEER = { vatRate: 20 };
/**
 * The higher rate together with the choice of glass, jug or bottle. "kir" takes `BEER` instead,
 * because it is not sold in those formats. Spreading copies the reference and not the array, so
 * the wines' records share one `optionGroupIds`: changing it in place on one would change it on
 * the others.
 */
const GLASS_OF_WINE = { vatRate: 20, optionGroupIds: ["format-vin"] };

/**
 * Rows by category id. The key is a plain string, so a misspelt one compiles and yields products
 * of a category that does not exist. Product ids must be unique across the whole menu, not just
 * within a category, because combos, deals and choices quote them alone. Where a row leaves out a
 * field such as `takeawayPrice`, the blank product decides. The tiers of "huitres" climb in
 * quantity while the price falls: 2.6 at first, 2.3 from 6 pieces, 2 from 12; its description
 * quotes the first threshold and has to follow it.
 */
const MENU: Readonly<Record<string, readonly Row[]>> = {
  entrees: [
    [
      "oeuf-parfait",
      "Œuf parfait, crème de champignons",
      9.5,
      "Œuf cuit à 64 °C, champignons de Paris, noisettes",
      { allergens: ["oeufs", "lait", "fruits-a-coque"], isVegetarian: true, art: ["soup", "#e9e1d2", "#cdb28a"] },
    ],
    [
      "soupe-oignon",
      "Soupe à l'oignon gratinée",
      8.9,
      "Bouillon de bœuf, croûtons, comté",
      { allergens: ["gluten", "lait", "celeri"], art: ["soup", "#efdcc3", "#c98a3d", "#ffe9b0"] },
    ],
    [
      "terrine",
      "Terrine de campagne",
      8.5,
      "Faite maison, cornichons et pain grillé",
      { allergens: ["gluten", "oeufs"], art: ["board", "#eadfd0", "#b9564b"] },
    ],
    [
      "huitres",
      "Huître fine de claire n° 3",
      2.6,
      "À la pièce, vinaigre d'échalote. Prix dégressif dès 6 pièces",
      {
        takeawayPrice: 2.4,
        allergens: ["mollusques", "sulfites"],
        tieredPricing: [
          { minQty: 6, price: 2.3 },
          { minQty: 12, price: 2 },
        ],
        art: ["oyster", "#cfdde0", "#e8e4da"],
      },
    ],
    [
      "planche",
      "Planche du marché",
      16,
      "Charcuteries et fromages, pour deux",
      {
        allergens: ["gluten", "lait", "sulfites"],
        isPopular: true,
        art: ["board", "#e4dcc8", "#c4675a", "#f0cf7a", "#6f4a63"],
      },
    ],
  ],
  viandes: [
    [
      "entrecote",
      "Entrecôte grillée 300 g",
      26.5,
      "Race limousine, maturée trois semaines",
      { optionGroupIds: ["cuisson", "garniture", "sauces"], isPopular: true, art: ["meat", "#e8d9c8", "#8a4632"] },
    ],
    [
      "bavette",
      "Bavette à l'échalote",
      19.9,
      "Échalotes confites au vin rouge",
      { optionGroupIds: ["cuisson", "garniture"], allergens: ["sulfites"], art: ["meat", "#e6d5c9", "#7a3b3b"] },
    ],
    [
      "tartare",
      "Tartare de bœuf au couteau",
      18.9,
      "180 g, préparé à la commande",
      { optionGroupIds: ["garniture"], allergens: ["oeufs", "moutarde"], art: ["meat", "#efd9d2", "#b5443c"] },
    ],
    [
      "plat-du-jour",
      "Plat du jour",
      15.9,
      "À l'ardoise",
      { takeawayPrice: 13.9, art: ["pasta", "#f0dfc6", "#e6c07a", "#8a4632"] },
    ],
    [
      "poulet",
      "Suprême de poulet fermier",
      18.5,
      "Jus au thym, peau croustillante",
      { takeawayPrice: 16.9, optionGroupIds: ["garniture"], art: ["meat", "#efe3c9", "#d39a4c", "#8fb96a"] },
    ],
  ],
  poissons: [
    [
      "saumon",
      "Pavé de saumon, beurre blanc",
      21.9,
      "Saumon label rouge, riz noir",
      { allergens: ["poissons", "lait", "sulfites"], art: ["fish", "#cfe0e4", "#e58d6a"] },
    ],
    [
      "moules",
      "Moules marinières",
      16.9,
      "Un kilo, frites maison",
      { allergens: ["mollusques", "celeri", "sulfites"], art: ["oyster", "#d3dfe6", "#f0a04b"] },
    ],
    [
      "cabillaud",
      "Dos de cabillaud rôti",
      22.9,
      "Légumes de saison, huile d'olive",
      { allergens: ["poissons"], art: ["fish", "#d6e3dd", "#9db4bf"] },
    ],
  ],
  vegetarien: [
    [
      "risotto",
      "Risotto aux asperges",
      17.5,
      "Riz carnaroli, parmesan de 24 mois",
      { allergens: ["lait"], isVegetarian: true, isGlutenFree: true, art: ["pasta", "#e4ead3", "#f1e2ac", "#8fb96a"] },
    ],
    [
      "linguine",
      "Linguine à la tomate et burrata",
      16.9,
      "Tomates confites, basilic",
      { takeawayPrice: 14.9, allergens: ["gluten", "lait"], isVegetarian: true, art: ["pasta", "#f0dfc6", "#f0c963"] },
    ],
    [
      "curry",
      "Curry de légumes au lait de coco",
      15.9,
      "Riz parfumé, coriandre",
      {
        takeawayPrice: 13.9,
        isVegan: true,
        isVegetarian: true,
        isSpicy: true,
        art: ["soup", "#efe3c0", "#e0a12f", "#fff"],
      },
    ],
  ],
  burgers: [
    [
      "burger-comptoir",
      "Burger du Comptoir",
      16.5,
      "Bœuf haché minute, cheddar, oignons confits",
      {
        takeawayPrice: 14.9,
        optionGroupIds: ["cuisson", "ingredients-burger", "supplements", "sauces"],
        allergens: ["gluten", "lait", "sesame"],
        isPopular: true,
        art: ["burger", "#f1e2cb", "#6b3a26"],
      },
    ],
    [
      "burger-bleu",
      "Burger au bleu d'Auvergne",
      17.5,
      "Bleu fondu, poire, roquette",
      {
        takeawayPrice: 15.9,
        optionGroupIds: ["cuisson", "ingredients-burger", "supplements"],
        allergens: ["gluten", "lait", "sesame"],
        art: ["burger", "#dbe2ec", "#6b3a26", "#c9d6e4"],
      },
    ],
    [
      "burger-poulet",
      "Burger poulet croustillant",
      15.9,
      "Poulet pané, coleslaw, cornichons",
      {
        takeawayPrice: 14.5,
        optionGroupIds: ["ingredients-burger", "supplements", "sauces"],
        allergens: ["gluten", "oeufs", "sesame"],
        art: ["burger", "#f3e3c4", "#dba04f", "#fff4d8"],
      },
    ],
    [
      "burger-vegetal",
      "Burger aux pois chiches",
      15.5,
      "Galette maison, crudités, sauce tahini",
      {
        takeawayPrice: 14.5,
        optionGroupIds: ["ingredients-burger", "supplements"],
        allergens: ["gluten", "sesame"],
        isVegetarian: true,
        art: ["burger", "#dfe8cf", "#b98a3e", "#e9efc6"],
      },
    ],
    // Made as owners make theirs: fillings and a sauce that it usually has, and sides that are articles themselves.
    [
      longId("pita"),
      "Pita d'agneau",
      13.9,
      "Épaule grillée, pain cuit sur place",
      {
        takeawayPrice: 12.5,
        optionGroupIds: ["crudites-pita", "sauce-pita", "avec-pita"].map(longId),
        allergens: ["gluten", "lait", "sesame"],
        art: ["pita", "#ead9dc", "#8a4632"],
      },
    ],
  ],
  salades: [
    [
      "cesar",
      "Salade César",
      15.9,
      "Poulet rôti, parmesan, croûtons",
      {
        takeawayPrice: 13.9,
        optionGroupIds: ["ingredients-cesar"],
        allergens: ["gluten", "lait", "oeufs", "poissons"],
        art: ["salad", "#dfe8cf", "#fff", "#e0a050"],
      },
    ],
    [
      "chevre-chaud",
      "Salade de chèvre chaud",
      14.9,
      "Toasts au miel, noix, pommes",
      {
        takeawayPrice: 12.9,
        allergens: ["gluten", "lait", "fruits-a-coque"],
        isVegetarian: true,
        art: ["salad", "#efe8cf", "#fdf6e0", "#b97a3f", "#e0b45a"],
      },
    ],
    [
      "nicoise",
      "Salade niçoise",
      15.5,
      "Thon, œuf, haricots verts, olives",
      {
        takeawayPrice: 13.9,
        allergens: ["poissons", "oeufs"],
        art: ["salad", "#d6e3e6", "#fff", "#d8563c", "#f3d34a"],
      },
    ],
  ],
  accompagnements: [
    [
      "frites",
      "Frites maison",
      4.9,
      "Pommes de terre coupées le matin",
      { takeawayPrice: 4.5, isVegan: true, art: ["fries", "#f3dcd2", "#f2c14a"] },
    ],
    [
      "legumes",
      "Légumes rôtis",
      5.5,
      "Selon le marché",
      { isVegan: true, art: ["salad", "#e9e4cf", "#e08a3c", "#b5443c", "#8fb96a"] },
    ],
    [
      "salade-verte",
      "Salade verte",
      4.2,
      "Vinaigrette à la moutarde",
      { allergens: ["moutarde"], isVegan: true, art: ["salad", "#e1ecd6", "#9cc77e", "#7fb96a", "#dff0cf"] },
    ],
    [
      longId("potatoes"),
      "Potatoes",
      5.5,
      "Au paprika, une sauce offerte",
      { takeawayPrice: 5, optionGroupIds: ["sauces"], art: ["fries", "#dbe2ec", "#d98a3d", "#4f6a8f"] },
    ],
  ],
  desserts: [
    [
      "creme-brulee",
      "Crème brûlée à la vanille",
      7.9,
      "Vanille de Madagascar",
      { allergens: ["lait", "oeufs"], art: ["cream", "#f1e4cf", "#f6d98c"] },
    ],
    [
      "fondant",
      "Fondant au chocolat",
      8.5,
      "Cœur coulant, crème anglaise",
      { allergens: ["gluten", "lait", "oeufs"], isPopular: true, art: ["cake", "#f3dbe0", "#5b2f1d", "#8a5235"] },
    ],
    [
      "tarte-citron",
      "Tarte au citron meringuée",
      7.9,
      "Pâte sablée maison",
      {
        takeawayPrice: 6.9,
        allergens: ["gluten", "lait", "oeufs"],
        art: ["cake", "#f4eccb", "#e9b949", "#fff7d6", "#8fb96a"],
      },
    ],
    [
      "crepes",
      "Crêpes au caramel au beurre salé",
      7.5,
      "Deux crêpes",
      { allergens: ["gluten", "lait", "oeufs"], art: ["pancake", "#f0e0cb", "#e8b368", "#b5651d"] },
    ],
    [
      "cafe-gourmand",
      "Café gourmand",
      8.9,
      "Expresso et trois douceurs",
      { allergens: ["gluten", "lait", "oeufs"], art: ["cup", "#e6d3c0", "#4a2c1d", "#c98a3f"] },
    ],
  ],
  glaces: [
    [
      "coupe-glacee",
      "Coupe glacée deux boules",
      6.5,
      "Glaces artisanales",
      { takeawayPrice: 5.5, optionGroupIds: ["parfums"], allergens: ["lait"], art: ["ice", "#dbe7ee", "#f29ab0"] },
    ],
    [
      "dame-blanche",
      "Dame blanche",
      8.2,
      "Vanille, chocolat chaud, chantilly",
      { allergens: ["lait"], art: ["ice", "#e7e0ea", "#fff6e0", "#fff6e0", "#5b2f1d"] },
    ],
  ],
  enfants: [
    ["steak-enfant", "Petit steak haché, frites", 8.9, "Jusqu'à 10 ans", { art: ["meat", "#f6e3c5", "#8a4632"] }],
    [
      "pates-enfant",
      "Coquillettes au jambon",
      7.9,
      "Jusqu'à 10 ans",
      { allergens: ["gluten", "lait"], art: ["pasta", "#f6e3c5", "#f2d27a", "#f0a3a0"] },
    ],
    [
      "sirop-enfant",
      "Sirop à l'eau",
      2,
      "Grenadine, menthe ou citron",
      { optionGroupIds: ["sirops"], isVegan: true, art: ["glass", "#f6dbe0", "#e35a6b"] },
    ],
    [
      "glace-enfant",
      "Boule de glace",
      3,
      "Un parfum au choix",
      { optionGroupIds: ["parfum"], allergens: ["lait"], art: ["ice", "#e2eef0", "#f6dfa8", "#f6dfa8", "#f29ab0"] },
    ],
  ],
  eaux: [
    [
      "eau-plate",
      "Eau minérale 50 cl",
      3.5,
      "",
      { takeawayPrice: 2.5, barcode: "3760000000017", art: ["bottle", "#d5e2e8", "#7fb4cf"] },
    ],
    [
      "eau-gazeuse",
      "Eau gazeuse 50 cl",
      3.8,
      "",
      { takeawayPrice: 2.8, barcode: "3760000000024", art: ["bottle", "#d3e6dc", "#4f9a78"] },
    ],
  ],
  jus: [
    [
      "cola",
      "Cola artisanal 33 cl",
      4.2,
      "",
      { takeawayPrice: 3.5, barcode: "3760000000031", art: ["glass", "#e6d8cd", "#5b2f1d"] },
    ],
    [
      "limonade",
      "Limonade maison",
      4.5,
      "Citron pressé, menthe",
      { takeawayPrice: 3.9, art: ["glass", "#eef0cf", "#f3e27a"] },
    ],
    [
      "jus-orange",
      "Orange pressée",
      4.9,
      "",
      { takeawayPrice: 4.5, art: ["glass", "#f6e3c5", "#f2a03c", "#fff5", "#f2a03c"] },
    ],
    [
      "the-glace",
      "Thé glacé à la pêche",
      4.5,
      "Infusé maison",
      { takeawayPrice: 3.9, art: ["glass", "#efe0cf", "#d98a3d"] },
    ],
  ],
  chauds: [
    ["expresso", "Expresso", 2.2, "", { takeawayPrice: 1.8, art: ["cup", "#d8c7b4", "#4a2c1d"] }],
    [
      "creme",
      "Café crème",
      3.8,
      "",
      { takeawayPrice: 3.4, optionGroupIds: ["lait"], allergens: ["lait"], art: ["cup", "#e6d8c4", "#b98a5e", "#fff"] },
    ],
    [
      "cappuccino",
      "Cappuccino",
      4.5,
      "",
      {
        takeawayPrice: 3.9,
        optionGroupIds: ["lait"],
        allergens: ["lait"],
        art: ["cup", "#e9dccb", "#d9b48a", "#8a5235"],
      },
    ],
    ["the", "Thé ou infusion", 3.9, "Vert à la menthe, noir, verveine", { art: ["cup", "#dde6d0", "#b7a23c"] }],
    [
      "chocolat-chaud",
      "Chocolat chaud",
      4.8,
      "Chocolat fondu, lait entier",
      { takeawayPrice: 4.2, allergens: ["lait"], art: ["cup", "#e3d3c8", "#6b3a26", "#fff"] },
    ],
  ],
  bieres: [
    [
      "blonde",
      "Blonde pression",
      4,
      "Brasserie de la Croix-Rousse",
      {
        ...BEER,
        optionGroupIds: ["format-biere"],
        allergens: ["gluten"],
        happyHourEnabled: true,
        happyHourPrice: 3,
        happyHourFrom: "17:00",
        happyHourTo: "19:00",
        happyHourDays: [1, 2, 3, 4, 5],
        happyHourLabel: "Happy hour",
        art: ["beer", "#efe0bd", "#e3a32e"],
      },
    ],
    [
      "ipa",
      "IPA pression",
      4.8,
      "Houblons d'Alsace",
      { ...BEER, optionGroupIds: ["format-biere"], allergens: ["gluten"], art: ["beer", "#f0d9bf", "#d07a28"] },
    ],
    [
      "blanche",
      "Blanche en bouteille 33 cl",
      5.2,
      "Notes d'agrumes",
      { ...BEER, allergens: ["gluten"], barcode: "3760000000048", art: ["bottle", "#efe9cf", "#b98a2e"] },
    ],
  ],
  vins: [
    [
      "cotes-du-rhone",
      "Côtes-du-rhône rouge",
      5.5,
      "Grenache et syrah",
      { ...GLASS_OF_WINE, allergens: ["sulfites"], art: ["wine", "#e6d3d8", "#8c2f45"] },
    ],
    [
      "saint-veran",
      "Saint-véran blanc",
      6.5,
      "Chardonnay",
      { ...GLASS_OF_WINE, allergens: ["sulfites"], art: ["wine", "#eceacb", "#eadb8a"] },
    ],
    [
      "rose",
      "Rosé de Provence",
      5.5,
      "Frais et sec",
      { ...GLASS_OF_WINE, allergens: ["sulfites"], art: ["wine", "#f3dfdc", "#f2a79b"] },
    ],
  ],
  cocktails: [
    [
      "spritz",
      "Spritz du Comptoir",
      9,
      "Amer d'orange, vin pétillant",
      { ...BEER, allergens: ["sulfites"], isPopular: true, art: ["glass", "#f6dfcf", "#ef7d3c", "#fff5", "#f2a03c"] },
    ],
    [
      "mojito",
      "Mojito",
      9.5,
      "Rhum, menthe, citron vert",
      { ...BEER, art: ["glass", "#dfeee0", "#c9e4b4", "#fff8", "#8fc76a"] },
    ],
    [
      "kir",
      "Kir à la mûre",
      5.5,
      "Aligoté, crème de mûre",
      { ...BEER, allergens: ["sulfites"], art: ["wine", "#e5d7e6", "#9c3f6e"] },
    ],
    [
      "sans-alcool",
      "Cocktail sans alcool",
      7,
      "Fruits de saison, gingembre",
      { art: ["cocktail", "#dfd6ea", "#f08a5d"] },
    ],
  ],
};

/**
 * Walks the categories in the order in which `MENU` is written and flattens their rows into one
 * list. `order` is the index within the category and starts again at 0 in each: "entrecote" and
 * "saumon" both get 0, "bavette" gets 1. It therefore sorts products only among those of the same
 * category. The `= {}` lets a row end after its description.
 */
export const productsOf = (createdAt: string): ProductRecord[] =>
  Object.entries(MENU).flatMap(([categoryId, rows]) =>
    rows.map(([id, name, price, description, { art, ...extra } = {}], order): ProductRecord => {
      // For "huitres" this gives the drawing "oyster", the ground "#cfdde0" and the colours
      // ["#e8e4da"]. A row without art gives an empty list, so drawing and ground are undefined
      // and the image below becomes null.
      const [drawing, ground, ...colours] = art ?? [];

      // The order of the spreads decides who wins: the blank product fills what nobody mentions,
      // the demo's common values come next, and the row's own extras come last. So "blonde" first
      // gets a rate of 10 and then 20 from `BEER`. "expresso" ends with a null description, price
      // 2.2, rate 10, order 0 and a takeaway price of 1.8. Moving `...extra` up would let the
      // common values overwrite the row's. The copy is shallow: a nested value of the blank
      // product that a row does not replace is shared between records.
      return {
        ...BLANK_PRODUCT,
        id,
        name,
        description: description || null,
        price,
        vatRate: 10,
        image: drawing && ground ? picture(drawing, ground, ...colours) : null,
        categoryId,
        order,
        visibleOnKiosk: true,
        visibleOnline: true,
        createdAt,
        ...extra,
      };
    }),
  );

/** A choice that is an article of the menu costs what the article does, and is asked for its options. */
type Choice = readonly [id: string, name: string, price?: number, isDefault?: boolean, productId?: string];
/**
 * `rules` holds just what differs from the defaults in `optionGroupsOf`. Choices go by position,
 * so one that points at an article must also spell out its price and its default flag. That price
 * is typed a second time, not looked up: 4.9 for "frites" and 5.5 for the potatoes match `MENU`
 * today, and a change there has to be repeated in the group "avec-pita".
 */
type Group = readonly [id: string, name: string, rules: Partial<OptionGroupRecord>, choices: readonly Choice[]];

/**
 * Exactly one choice, and a mandatory one. Groups written as `{ type: "SINGLE", maxSelect: 1 }`
 * keep the default minimum of 0 instead, so they may be left unanswered, as with the sauce of the
 * pita. `as const` keeps "SINGLE" a literal type; without it the field would widen to string.
 */
const ONE = { type: "SINGLE", minSelect: 1, maxSelect: 1 } as const;

/**
 * Products quote these groups by id in `optionGroupIds`. Choice ids carry a prefix that keeps them
 * apart between groups and from the articles: "p-vanille" and "q-vanille" are two choices, and
 * "g-frites" is not the article "frites". Some figures go with texts of the menu. "sauces" has a
 * `freeCount` of 1, which the potatoes announce as "une sauce offerte". "parfums" asks for exactly
 * 2, as the two-scoop cup says, and marks two flavours as default, so the preset choice already
 * meets the minimum.
 */
const GROUPS: readonly Group[] = [
  [
    "cuisson",
    "Cuisson",
    ONE,
    [
      ["bleu", "Bleu"],
      ["saignant", "Saignant"],
      ["a-point", "À point"],
      ["bien-cuit", "Bien cuit"],
    ],
  ],
  [
    "garniture",
    "Garniture",
    ONE,
    [
      ["g-frites", "Frites maison"],
      ["g-salade", "Salade verte"],
      ["g-legumes", "Légumes rôtis"],
      ["g-gratin", "Gratin dauphinois", 1.5],
    ],
  ],
  [
    "sauces",
    "Sauces",
    { type: "MULTIPLE", maxSelect: 3, freeCount: 1 },
    [
      ["s-mayo", "Mayonnaise", 0.8],
      ["s-bearnaise", "Béarnaise", 1.2],
      ["s-poivre", "Poivre vert", 1.2],
      ["s-barbecue", "Barbecue", 0.8],
    ],
  ],
  [
    "supplements",
    "Suppléments",
    { type: "QUANTITY", maxSelect: 5 },
    [
      ["x-steak", "Steak haché", 4.5],
      ["x-cheddar", "Cheddar", 1.5],
      ["x-bacon", "Bacon", 2],
      ["x-oeuf", "Œuf au plat", 1.5],
    ],
  ],
  [
    "ingredients-burger",
    "Ingrédients",
    { type: "INGREDIENT" },
    [
      ["i-salade", "Salade"],
      ["i-tomate", "Tomate"],
      ["i-oignon", "Oignons"],
      ["i-cornichon", "Cornichons"],
    ],
  ],
  [
    "ingredients-cesar",
    "Ingrédients",
    { type: "INGREDIENT" },
    [
      ["c-croutons", "Croûtons"],
      ["c-parmesan", "Parmesan"],
      ["c-anchois", "Anchois"],
    ],
  ],
  [
    longId("crudites-pita"),
    "Crudités",
    { type: "MULTIPLE" },
    [
      [longId("pita-salade"), "Salade", 0, true],
      [longId("pita-tomates"), "Tomates", 0, true],
      [longId("pita-oignons"), "Oignons rouges", 0, true],
      [longId("pita-feta"), "Feta", 1.5],
    ],
  ],
  [
    longId("sauce-pita"),
    "Sauce",
    { type: "SINGLE", maxSelect: 1 },
    [
      [longId("pita-blanche"), "Sauce blanche", 0, true],
      [longId("pita-harissa"), "Harissa"],
      [longId("pita-tahini"), "Tahini"],
    ],
  ],
  [
    longId("avec-pita"),
    "Accompagnement",
    { type: "SINGLE", maxSelect: 1 },
    [
      [longId("pita-frites"), "Frites maison", 4.9, false, "frites"],
      [longId("pita-potatoes"), "Potatoes", 5.5, false, longId("potatoes")],
    ],
  ],
  [
    "parfums",
    "Parfums",
    { type: "QUANTITY", minSelect: 2, maxSelect: 2 },
    [
      ["p-vanille", "Vanille", 0, true],
      ["p-chocolat", "Chocolat", 0, true],
      ["p-fraise", "Fraise"],
      ["p-citron", "Citron"],
      ["p-pistache", "Pistache"],
    ],
  ],
  [
    "parfum",
    "Parfum",
    ONE,
    [
      ["q-vanille", "Vanille"],
      ["q-chocolat", "Chocolat"],
      ["q-fraise", "Fraise"],
    ],
  ],
  [
    "sirops",
    "Sirop",
    ONE,
    [
      ["y-grenadine", "Grenadine"],
      ["y-menthe", "Menthe"],
      ["y-citron", "Citron"],
    ],
  ],
  [
    "lait",
    "Lait",
    { type: "SINGLE", maxSelect: 1 },
    [
      ["l-entier", "Lait entier", 0, true],
      ["l-avoine", "Boisson à l'avoine", 0.5],
    ],
  ],
  [
    "format-biere",
    "Format",
    ONE,
    [
      ["b-demi", "Demi 25 cl", 0, true],
      ["b-pinte", "Pinte 50 cl", 3.5],
    ],
  ],
  [
    "format-vin",
    "Format",
    ONE,
    [
      ["v-verre", "Verre 12 cl", 0, true],
      ["v-pichet", "Pichet 50 cl", 12],
      ["v-bouteille", "Bouteille 75 cl", 21],
    ],
  ],
];

/**
 * Each group starts as an optional multiple choice without an upper limit, then `rules` overrides:
 * "cuisson" goes from MULTIPLE, 0 and null to SINGLE, 1 and 1. `items` comes after the rules, so
 * it is always built from the choices. The default of `isDefault` depends on the group: in an
 * INGREDIENT group a choice that says nothing is preselected, like "i-salade", while "g-frites" is
 * not. It applies only where the flag is left out; a written `false` stays. `categoryIds` is empty
 * because the products name their groups themselves.
 */
export const optionGroupsOf = (createdAt: string): OptionGroupRecord[] =>
  GROUPS.map(([id, name, rules, choices], order): OptionGroupRecord => ({
    id,
    name,
    description: null,
    type: "MULTIPLE",
    minSelect: 0,
    maxSelect: null,
    freeCount: 0,
    maxQtyPerItem: null,
    categoryIds: [],
    order,
    createdAt,
    ...rules,
    items: choices.map(
      ([itemId, itemName, price = 0, isDefault = rules.type === "INGREDIENT", productId = null], place) => ({
        id: itemId,
        name: itemName,
        price,
        image: null,
        isDefault,
        active: true,
        order: place,
        productId,
        maxQuantity: null,
        catalogId: null,
      }),
    ),
  }));

/**
 * One stage of a combo. `count` is both minimum and maximum, so a stage asks for exactly that many
 * and can't be skipped; 1 unless told otherwise, 2 for the pair of burgers. An entry is a bare
 * product id, or a pair of id and surcharge where the article is dearer than its neighbours.
 */
const step = (
  id: string,
  name: string,
  order: number,
  products: ReadonlyArray<string | readonly [string, number]>,
  count = 1,
) => ({
  id,
  name,
  order,
  minSelect: count,
  maxSelect: count,
  products: products.map((entry) => {
    // Brings both spellings to one shape: "expresso" becomes ["expresso", 0], while ["bavette", 3]
    // stays as it is. `as const` makes the first a tuple, so that the id keeps the type string and
    // the surcharge the type number.
    const [productId, extraPrice] = typeof entry === "string" ? ([entry, 0] as const) : entry;
    // The step's id goes in front because a product may serve in several combos: "salade-verte"
    // becomes "mb-garniture-salade-verte" in one and "bd-partage-salade-verte" in another. It
    // stays unique as long as step ids differ and a product stands once in a step. With a long id
    // the result grows to 47 characters for the potatoes, so whatever stores it must not cut it
    // short.
    return { id: `${id}-${productId}`, productId, extraPrice };
  }),
});

/**
 * Each price lies below what even the cheapest picks cost one by one, which a change in `MENU` can
 * undo. The lunch deal at 23.5 stands against 15.9 + 7.9 + 2.2 = 26, the burger menu at 21 against
 * 15.5 + 4.2 + 3.5 = 23.2, and the burgers for two at 34 against 15.5 + 15.5 + 4.2 = 35.2. `order`
 * is written by hand and runs on through the whole list, whatever the category. A step must quote
 * product ids of `MENU`, the potatoes through `longId`.
 */
export const combosOf = (createdAt: string): ComboRecord[] => [
  {
    id: "formule-dejeuner",
    name: "Formule déjeuner",
    description: "Plat, dessert et café",
    price: 23.5,
    image: picture("pasta", "#f0dfc6", "#f0c963", "#8a4632"),
    active: true,
    vatRate: 10,
    categoryId: "plats",
    order: 0,
    steps: [
      step("dej-plat", "Plat", 0, ["plat-du-jour", "linguine", "curry", ["bavette", 3]]),
      step("dej-dessert", "Dessert", 1, ["creme-brulee", "tarte-citron", ["cafe-gourmand", 1.5]]),
      step("dej-cafe", "Café", 2, ["expresso", "the"]),
    ],
    createdAt,
  },
  {
    id: "menu-burger",
    name: "Menu burger",
    description: "Burger, frites et boisson",
    price: 21,
    image: picture("burger", "#f1e2cb", "#6b3a26"),
    active: true,
    vatRate: 10,
    categoryId: "burgers",
    order: 1,
    steps: [
      step("mb-burger", "Burger", 0, ["burger-comptoir", "burger-poulet", "burger-vegetal", ["burger-bleu", 1]]),
      step("mb-garniture", "Accompagnement", 1, ["frites", "salade-verte", "legumes"]),
      step("mb-boisson", "Boisson", 2, ["cola", "limonade", "eau-plate", ["blanche", 1.5]]),
    ],
    createdAt,
  },
  {
    id: longId("burgers-a-deux"),
    name: "Burgers à deux",
    description: "Deux burgers et de quoi grignoter",
    price: 34,
    image: picture("burger", "#dbe2ec", "#8a4632", "#f0a04b"),
    active: true,
    vatRate: 10,
    categoryId: "burgers",
    order: 2,
    steps: [
      step("bd-burgers", "Deux burgers", 0, ["burger-comptoir", "burger-poulet", "burger-vegetal"], 2),
      step("bd-partage", "À partager", 1, [longId("potatoes"), "salade-verte"]),
    ],
    createdAt,
  },
];

/**
 * Fills a deal from the blank one, lets it stack, and applies `fields` last, so a caller can still
 * switch stacking off. The blank is spread after `id` and must not carry an id, or it would
 * replace the one given. The type insists on name, kind and groups, but not on the figures that go
 * with a kind: a price for FIXED_PRICE, quantities and a percentage for BUY_X_GET_Y, a percentage
 * for PERCENT. Leaving one out compiles and keeps the blank's value.
 */
export const formula = (
  id: string,
  createdAt: string,
  order: number,
  fields: Partial<FormulaRecord> & Pick<FormulaRecord, "name" | "kind" | "groups">,
): FormulaRecord => ({
  id,
  ...BLANK_FORMULA,
  stackable: true,
  order,
  createdAt,
  ...fields,
});

/**
 * Describes which articles can fill one place of a deal, by product, by category or both. Naming
 * the category, as the beers do, takes in a product added there later; a list of products has to
 * be extended by hand. `quantity` is always 1 here: the three beers to buy are counted by
 * `buyQuantity` on the deal. In the children's menu one article of each part costs at least 7.9 +
 * 2 + 3 = 12.9 separately, against 10.9. TRIGGER and TARGET separate what opens a deal from what
 * it makes cheaper: crêpes, then an expresso at half of 2.2.
 */
const part = (
  role: "COMPONENT" | "TRIGGER" | "TARGET",
  name: string,
  productIds: string[],
  categoryIds: string[] = [],
) => ({ role, name, quantity: 1, productIds, categoryIds });

/**
 * One deal of each kind. They hold at every hour, so that a demonstration gives the same total in the morning and at
 * night.
 */
export const formulasOf = (createdAt: string): FormulaRecord[] => [
  formula("menu-enfant", createdAt, 0, {
    name: "Menu enfant",
    description: "Un plat, une boisson et une glace",
    image: picture("ice", "#f6e3c5", "#f29ab0"),
    kind: "FIXED_PRICE",
    price: 10.9,
    categoryId: "enfants",
    groups: [
      part("COMPONENT", "Plat", ["steak-enfant", "pates-enfant"]),
      part("COMPONENT", "Boisson", ["sirop-enfant"]),
      part("COMPONENT", "Glace", ["glace-enfant"]),
    ],
  }),
  formula("tournee", createdAt, 1, {
    name: "La tournée",
    kind: "BUY_X_GET_Y",
    buyQuantity: 3,
    getQuantity: 1,
    getPercent: 100,
    groups: [part("COMPONENT", "Bières", [], ["bieres"])],
  }),
  formula("crepes-cafe", createdAt, 2, {
    name: "Crêpes et café",
    kind: "PERCENT",
    percent: 50,
    groups: [part("TRIGGER", "Crêpes", ["crepes"]), part("TARGET", "Expresso", ["expresso"])],
  }),
];

/**
 * The creation date is left out of the type, so whoever stores these has to add it. "voisins" is
 * quoted by rows of `CUSTOMERS`, and renaming it here would leave those customers pointing at
 * nothing. With scope ALL both lists stay empty; with SELECTION they say what is covered, here
 * four categories and no single products. These are named one by one below "plats", so "poissons"
 * is not among them. Half off a "bavette" at 19.9 would be 9.95. In the customer rows, a null
 * holds the group's place when a postal code follows.
 */
export const GROUP_DISCOUNTS: ReadonlyArray<Omit<CustomerGroupRecord, "createdAt">> = [
  {
    id: "voisins",
    name: "Commerçants du marché",
    discountPercent: 10,
    scope: "ALL",
    categoryIds: [],
    productIds: [],
    stackable: true,
    active: true,
  },
  {
    id: "equipe",
    name: "Repas du personnel",
    discountPercent: 50,
    scope: "SELECTION",
    categoryIds: ["viandes", "vegetarien", "salades", "chauds"],
    productIds: [],
    stackable: false,
    active: true,
  },
];

/**
 * Those who come most often stand first. Numbers of the ranges kept for fiction; without a postal code an address is
 * next door.
 */
export const CUSTOMERS: ReadonlyArray<
  readonly [
    id: string,
    name: string,
    phone: string,
    email: string | null,
    address: string | null,
    group?: string | null,
    postalCode?: string,
    city?: string,
  ]
> = [
  ["camille-roux", "Camille Roux", "06 39 98 01 12", "camille.roux@example.com", "14 rue des Tables-Claudiennes"],
  ["nadia-benali", "Nadia Benali", "06 39 98 02 45", "nadia.benali@example.com", "3 place Sathonay"],
  ["paul-marchand", "Paul Marchand", "06 39 98 03 78", null, null, "voisins"],
  ["ines-ferreira", "Inès Ferreira", "06 39 98 04 21", "ines.ferreira@example.com", "27 quai Saint-Vincent"],
  ["fromagerie-duval", "Fromagerie Duval", "04 65 71 10 30", "contact@duval.example.com", "Halles, étal 12", "voisins"],
  ["thomas-girard", "Thomas Girard", "06 39 98 05 64", null, "8 rue Sergent-Blandan"],
  ["yuki-tanaka", "Yuki Tanaka", "06 39 98 06 09", "yuki.tanaka@example.com", null],
  ["marguerite-vial", "Marguerite Vial", "04 65 71 22 08", null, "5 montée de la Grande-Côte"],
  ["samuel-okoye", "Samuel Okoye", "06 39 98 07 33", "samuel.okoye@example.com", null],
  ["atelier-lumiere", "Atelier Lumière", "04 65 71 48 16", "bonjour@lumiere.example.com", "19 rue Burdeau"],
  ["helene-costa", "Hélène Costa", "06 39 98 10 15", "helene.costa@example.com", "41 rue de Brest", null, "69002"],
  ["karim-haddad", "Karim Haddad", "06 39 98 11 26", "karim.haddad@example.com", "7 cours Lafayette", null, "69003"],
  ["lucie-bonnet", "Lucie Bonnet", "06 39 98 12 37", null, "18 rue du Mail", null, "69004"],
  [
    "antoine-lefort",
    "Antoine Lefort",
    "06 39 98 13 48",
    "antoine.lefort@example.com",
    "2 place du Gros-Caillou",
    null,
    "69004",
  ],
  ["sofia-marini", "Sofia Marini", "06 39 98 14 59", "sofia.marini@example.com", "33 avenue de Saxe", null, "69006"],
  [
    "boulangerie-perrin",
    "Boulangerie Perrin",
    "04 65 71 60 22",
    "fournil@perrin.example.com",
    "Halles, étal 4",
    "voisins",
  ],
  ["mehdi-amrani", "Mehdi Amrani", "06 39 98 15 60", null, "120 rue de Marseille", null, "69007"],
  ["claudine-roche", "Claudine Roche", "04 65 71 62 47", null, "9 montée du Gourguillon", null, "69005"],
  [
    "julien-faure",
    "Julien Faure",
    "06 39 98 16 71",
    "julien.faure@example.com",
    "54 cours Émile-Zola",
    null,
    "69100",
    "Villeurbanne",
  ],
  [
    "amelie-noel",
    "Amélie Noël",
    "06 39 98 17 82",
    "amelie.noel@example.com",
    "6 rue Pasteur",
    null,
    "69300",
    "Caluire-et-Cuire",
  ],
  ["david-klein", "David Klein", "06 39 98 18 93", "david.klein@example.com", "15 rue de Marseille", null, "69007"],
  ["rosa-delgado", "Rosa Delgado", "06 39 98 19 04", null, "77 grande rue de Vaise", null, "69009"],
];
