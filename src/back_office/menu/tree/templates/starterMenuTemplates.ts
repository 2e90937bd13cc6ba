import {
  BedDouble,
  Beef,
  ChefHat,
  Coffee,
  Croissant,
  type LucideIcon,
  Sandwich,
  ShoppingBasket,
  Truck,
  Utensils,
} from "lucide-react";
import { tr } from "@/i18n";

interface TemplateProduct {
  name: string;
  price: number;
  description?: string;
  /** Taxed otherwise than food, see `alcoholRateOf`. */
  isAlcohol?: true;
}

export interface StarterMenuTemplate {
  id: string;
  name: () => string;
  description: () => string;
  icon: LucideIcon;
  /** What the restaurant gets, in the language of its menu. */
  categories: ReadonlyArray<{ name: string; products: readonly TemplateProduct[] }>;
}

const product = (name: string, price: number, description?: string): TemplateProduct => ({
  name,
  price,
  ...(description ? { description } : {}),
});

const alcohol = (name: string, price: number): TemplateProduct => ({ ...product(name, price), isAlcohol: true });

/** Menus to start from. */
export const STARTER_MENU_TEMPLATES: readonly StarterMenuTemplate[] = [
  {
    id: "fast-food",
    name: () => tr("Fast-food"),
    description: () => tr("Burgers, tacos, accompagnements et boissons"),
    icon: Beef,
    categories: [
      {
        name: "Burgers",
        products: [
          product("Burger classique", 8.9, "Steak haché, cheddar, salade, tomate, oignon"),
          product("Cheeseburger double", 10.9, "Deux steaks hachés, double cheddar, cornichons"),
          product("Burger poulet croustillant", 9.9, "Filet de poulet pané, salade, mayonnaise"),
          product("Burger végétarien", 9.5, "Galette de légumes, cheddar, salade, tomate"),
        ],
      },
      {
        name: "Tacos",
        products: [
          product("Tacos M", 7.5, "Une viande au choix"),
          product("Tacos L", 9.5, "Deux viandes au choix"),
          product("Tacos XL", 11.5, "Trois viandes au choix"),
        ],
      },
      {
        name: "Accompagnements",
        products: [product("Frites", 3.5), product("Nuggets (6 pièces)", 5), product("Oignons frits", 4)],
      },
      {
        name: "Boissons",
        products: [product("Cola 33 cl", 2.5), product("Limonade 33 cl", 2.5), product("Eau minérale 50 cl", 1.8)],
      },
    ],
  },
  {
    id: "restaurant",
    name: () => tr("Restaurant"),
    description: () => tr("Entrees, plats, desserts et boissons"),
    icon: Utensils,
    categories: [
      {
        name: "Entrées",
        products: [
          product("Salade de chèvre chaud", 9.5),
          product("Soupe à l'oignon", 8),
          product("Terrine de campagne", 8.5),
        ],
      },
      {
        name: "Plats",
        products: [
          product("Entrecôte frites", 24),
          product("Pavé de saumon", 21),
          product("Confit de canard", 22),
          product("Risotto aux champignons", 17),
        ],
      },
      {
        name: "Desserts",
        products: [product("Crème brûlée", 7.5), product("Mousse au chocolat", 7), product("Tarte du jour", 7)],
      },
      {
        name: "Boissons",
        products: [
          alcohol("Verre de vin rouge", 5),
          alcohol("Verre de vin blanc", 5),
          product("Eau gazeuse 1 l", 4.5),
          product("Café", 2.2),
        ],
      },
    ],
  },
  {
    id: "snack",
    name: () => tr("Snack"),
    description: () => tr("Sandwichs, salades et boissons"),
    icon: Sandwich,
    categories: [
      {
        name: "Sandwichs",
        products: [product("Jambon-beurre", 4.5), product("Poulet crudités", 5.5), product("Thon mayonnaise", 5.5)],
      },
      {
        name: "Salades",
        products: [product("Salade César", 8.5), product("Salade niçoise", 8.5)],
      },
      {
        name: "Boissons",
        products: [product("Soda 33 cl", 2.2), product("Eau minérale 50 cl", 1.5)],
      },
    ],
  },
  {
    id: "food-truck",
    name: () => tr("Food Truck"),
    description: () => tr("Specialites et boissons"),
    icon: Truck,
    categories: [
      {
        name: "Spécialités",
        products: [
          product("Burger du camion", 10.5),
          product("Bagel saumon", 9),
          product("Wrap poulet", 8.5),
          product("Frites maison", 4),
        ],
      },
      {
        name: "Boissons",
        products: [product("Limonade artisanale", 3.5), product("Eau minérale 50 cl", 1.5)],
      },
    ],
  },
  {
    id: "bakery",
    name: () => tr("Boulangerie"),
    description: () => tr("Pains, viennoiseries et patisseries"),
    icon: Croissant,
    categories: [
      {
        name: "Pains",
        products: [product("Baguette tradition", 1.3), product("Pain de campagne", 3.2), product("Pain complet", 3.5)],
      },
      {
        name: "Viennoiseries",
        products: [product("Croissant", 1.2), product("Pain au chocolat", 1.3), product("Chausson aux pommes", 1.9)],
      },
      {
        name: "Pâtisseries",
        products: [
          product("Éclair au chocolat", 2.9),
          product("Tartelette aux fraises", 3.9),
          product("Mille-feuille", 3.6),
        ],
      },
    ],
  },
  {
    id: "retail",
    name: () => tr("Commerce"),
    description: () => tr("Epicerie, fromages et boissons"),
    icon: ShoppingBasket,
    categories: [
      {
        name: "Épicerie",
        products: [
          product("Huile d'olive 50 cl", 9.5),
          product("Miel de fleurs 250 g", 6.9),
          product("Confiture de fraises", 4.5),
          product("Olives vertes (100 g)", 2.4),
        ],
      },
      {
        name: "Fromages",
        products: [product("Comté (100 g)", 2.9), product("Chèvre frais", 3.8), product("Brie (100 g)", 1.9)],
      },
      {
        name: "Boissons",
        products: [product("Jus de pomme 1 l", 3.9), alcohol("Vin rouge 75 cl", 8.9)],
      },
    ],
  },
  {
    id: "bar-cafe",
    name: () => tr("Bar / Café"),
    description: () => tr("Boissons chaudes, softs, alcools et petite restauration"),
    icon: Coffee,
    categories: [
      {
        name: "Boissons chaudes",
        products: [product("Expresso", 1.8), product("Café crème", 3.2), product("Chocolat chaud", 3.8)],
      },
      {
        name: "Bar",
        products: [alcohol("Bière pression 25 cl", 3.8), alcohol("Verre de vin", 4.5), alcohol("Kir", 5)],
      },
      {
        name: "Softs",
        products: [product("Cola 33 cl", 3.5), product("Jus d'orange pressé", 4.5), product("Diabolo menthe", 2.9)],
      },
      {
        name: "Petite restauration",
        products: [product("Croque-monsieur", 7.5), product("Planche mixte", 14)],
      },
    ],
  },
  {
    id: "dark-kitchen",
    name: () => tr("Dark Kitchen"),
    description: () => tr("Menu optimise livraison, formules et boissons"),
    icon: ChefHat,
    categories: [
      {
        name: "Formules livraison",
        products: [
          product("Formule burger, frites et boisson", 14.9),
          product("Formule bol poulet et boisson", 13.9),
          product("Formule famille (4 personnes)", 35),
        ],
      },
      {
        name: "Accompagnements",
        products: [product("Frites", 3.9), product("Salade de chou", 3.5)],
      },
      {
        name: "Boissons",
        products: [product("Cola 33 cl", 2.5), product("Eau minérale 50 cl", 2)],
      },
    ],
  },
  {
    id: "hotel-room-service",
    name: () => tr("Hôtel / Room Service"),
    description: () => tr("Petit-dejeuner, plats et boissons en chambre"),
    icon: BedDouble,
    categories: [
      {
        name: "Petit-déjeuner",
        products: [
          product("Petit-déjeuner continental", 14),
          product("Petit-déjeuner complet", 19),
          product("Corbeille de viennoiseries", 8),
        ],
      },
      {
        name: "Plats",
        products: [product("Club sandwich", 16), product("Salade César", 15), product("Pâtes du jour", 17)],
      },
      {
        name: "Boissons",
        products: [product("Café ou thé", 4), product("Jus de fruits", 5), alcohol("Demi-bouteille de vin", 18)],
      },
    ],
  },
];
