/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const floorTexts = {
  "{{n}} pers.": "{{n}} {{n|guest|guests}}",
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
  "couvert{{p0}}": "cover{{p0}}",
  "Editer le plan": "Edit the plan",
  "Snap actif (20px)": "Snap on (20px)",
  "Snap desactive": "Snap off",
  "{{p0}} occupees": "{{p0}} occupied",
  "{{p0}} occupee": "{{p0}} occupied",
  "{{p0}} additions demandées": "{{p0}} bills requested",
  "{{p0}} addition demandée": "{{p0}} bill requested",
  "{{n}} table": "{{n}} table",
  "{{n}} tables": "{{n}} tables",
  "Supprimer definitivement cette salle ? Cette action est irreversible.":
    "Delete this room for good? This cannot be undone.",
  "Supprimer definitivement cette salle ? La 1 table qu'elle contient sera supprimee avec elle. Cette action est irreversible.":
    "Delete this room for good? The 1 table in it will be deleted with it. This cannot be undone.",
  "Supprimer definitivement cette salle ? Les {{p0}} tables qu'elle contient seront supprimees avec elle. Cette action est irreversible.":
    "Delete this room for good? The {{p0}} tables in it will be deleted with it. This cannot be undone.",
  "Addition demandée par le serveur": "Bill requested by the waiter",
  "Table servie par l'app serveur": "Table served with the waiters' app",
  Serveur: "Waiter",
  "Commande à régler": "Order to pay",
} as const satisfies Record<string, string>;
