/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const floorTexts = {
  Maintenant: "Now",
  "Cette salle est vide": "This room is empty",
  "Ajoute une table pour commencer a organiser cette salle.": "Add a table to start laying out this room.",
  "Salle suivante : {{p0}}": "Next room: {{p0}}",
  "Salle précédente : {{p0}}": "Previous room: {{p0}}",
  "Addition demandée": "Bill requested",
  "Occupée longtemps": "Occupied for long",
  Occupée: "Occupied",
  Réservée: "Reserved",
  Libre: "Free",
} as const satisfies Record<string, string>;
