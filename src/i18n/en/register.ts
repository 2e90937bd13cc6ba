/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const registerTexts = {
  "Toute la carte": "Whole menu",
  "{{p0}} produit{{p1}}": "{{p0}} product{{p1}}",
  "Prix menu": "Menu price",
  "A emporter": "Takeaway",
  Menus: "Menus",
  "Sans {{p0}}": "No {{p0}}",
  "Patron uniquement": "Owner only",
  "Patron et manager": "Owner and manager",
  "Tous les employés": "All staff",
  "Aucun scan détecté": "No scan detected",
  "Dernier scan {{p0}}": "Last scan {{p0}}",
  "Aucune categorie disponible": "No category available",
  'Aucun resultat pour "{{p0}}"': 'No result for "{{p0}}"',
  "Erreur de chargement du menu": "The menu could not be loaded",
  "Solde de points fidélité insuffisant : utilisation des points retirée, vente non encaissée. Vérifiez le solde puis réessayez.":
    "Not enough loyalty points: the points were removed and the sale was not collected. Check the balance and try again.",
  "Remise fidélité supérieure au total de la commande : utilisation des points retirée, vente non encaissée. Réessayez.":
    "The loyalty discount exceeds the order total: the points were removed and the sale was not collected. Try again.",
  "Programme fidélité désactivé : utilisation des points retirée, vente non encaissée. Réessayez sans les points.":
    "The loyalty program is off: the points were removed and the sale was not collected. Try again without points.",
  "Programme de visites modifié entre-temps : récompense retirée, vente non encaissée. Reproposez la récompense puis réessayez.":
    "The stamp card has changed meanwhile: the reward was removed and the sale was not collected. Offer the reward again and retry.",
  "Récompense fidélité modifiée ou retirée du catalogue entre-temps : récompense retirée, vente non encaissée. Choisissez-la à nouveau puis réessayez.":
    "The loyalty reward has changed or left the catalog meanwhile: it was removed and the sale was not collected. Choose it again and retry.",
  "Produit offert absent de la commande (ou inclus dans un menu) : récompense retirée, vente non encaissée. Ajoutez-le seul puis réessayez.":
    "The free product is not in the order (or is part of a menu): the reward was removed and the sale was not collected. Add it on its own and retry.",
  "Le catalogue apparaitra ici des qu'il sera disponible.": "The catalog will appear here as soon as it is available.",
  "Retour au catalogue": "Back to the catalog",
  "Modification commande #": "Editing order #",
  "Annuler la modification": "Cancel the edit",
  "Enregistrer sans encaisser": "Save without collecting payment",
  "Options de certains articles non retrouvees dans le catalogue actuel — quantite/suppression uniquement pour ces articles":
    "Options of some items are no longer in the catalog — only their quantity can change, or they can be removed",
  "{{p0}} en rupture de stock": "{{p0}} is out of stock",
  "Code-barres inconnu : {{p0}}": "Unknown barcode: {{p0}}",
  "{{p0}} est indisponible": "{{p0}} is unavailable",
  "Lecture du code-barres impossible": "The barcode could not be read",
} as const satisfies Record<string, string>;
