/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const kitchenTexts = {
  "{{p0}} introuvable dans les commandes de la table : annulez-le puis ajoutez-le de nouveau.":
    "{{p0}} not found in the table's orders: cancel it, then add it again.",
  "Modification de {{p0}} refusée par le serveur : elle reste en attente.":
    "The server refused the change of {{p0}}: it is still waiting.",
  "{{p0}} modification(s) envoyée(s) en cuisine": "{{p0}} {{p0|change|changes}} sent to the kitchen",
  "{{p0}} : les modifications partiront en cuisine dès que le serveur répondra":
    "{{p0}}: the changes go to the kitchen as soon as the server answers",
  "modification de {{p0}} non envoyée en cuisine, vérifie la table":
    "change of {{p0}} not sent to the kitchen, check the table",
  "Des modifications d'articles n'ont pas pu être envoyées : la table n'est pas encaissée.":
    "Some changes of items could not be sent: the table was not paid.",
  "Articles « Plus tard » pas encore envoyés en cuisine : envoie-les avant d'encaisser.":
    'Items for "Later" have not gone to the kitchen yet: send them before you take the payment.',
  "la caisse s'est éteinte pendant un envoi en cuisine. Demande à la cuisine, puis renvoie ce qui manque":
    "the till went off while it was sending to the kitchen. Ask the kitchen, then send again what is missing",
  "{{p0}} : modification à annoncer en cuisine": "{{p0}}: tell the kitchen of the change",
  "annulé : {{p0}}": "cancelled: {{p0}}",
  "ajouté : {{p0}}": "added: {{p0}}",
  "un bon plus ancien attend cette imprimante": "an earlier ticket waits for this printer",
  "Commande #{{p0}} : la cuisine n'a rien reçu, cette caisse n'a pas d'imprimante cuisine. Prévenez-la de vive voix.":
    "Order #{{p0}}: the kitchen got nothing, this till has no kitchen printer. Tell the kitchen yourself.",
  "Commande #{{p0}} : la cuisine n'a rien reçu. Imprimez son bon depuis l'historique de la caisse qui a l'imprimante, ou prévenez-la.":
    "Order #{{p0}}: the kitchen got nothing. Print its ticket from the history of the till that has the printer, or tell the kitchen.",
  "La cuisine lit l'écran": "The kitchen reads the screen",
  "Cette caisse ne préviendra plus quand la cuisine n'a rien reçu. Les cuisiniers lisent bien l'écran ?":
    "This till will no longer say when the kitchen got nothing. Do the cooks read the screen?",
  "Oui, ne plus prévenir": "Yes, stop telling me",
  "Cette caisse n'imprime plus pour la cuisine : à changer dans Tickets & impression.":
    "This till no longer prints for the kitchen: change it in Receipts & printing.",
  "à annoncer en cuisine": "tell the kitchen",
  "{{p0}} : la cuisine n'a pas reçu la modification, aucune caisse ne l'imprime. Prévenez-la de vive voix.":
    "{{p0}}: the kitchen did not get the change, no till prints it. Tell the kitchen yourself.",
} as const satisfies Record<string, string>;
