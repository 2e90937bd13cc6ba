export const stockTexts: Readonly<Record<string, string>> = {
  "En stock": "In stock",
  "Stock bas": "Low stock",
  "Trier par {{p0}}": "Sort by {{p0}}",
  "{{p0}} trie croissant": "{{p0}} sorted ascending",
  "{{p0}} trie decroissant": "{{p0}} sorted descending",
};
