/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const tablesTexts = {
  Bar: "Bar",
  Porte: "Door",
  Texte: "Text",
  "Sans téléphone : pas de fidélité": "No phone: no loyalty points",
  "reprise de la caisse par {{p0}}": "taken over from the register by {{p0}}",
  "reprise en caisse par {{p0}}": "taken over at the register by {{p0}}",
  "reprise par {{p0}}": "taken over by {{p0}}",
  " — par {{p0}}": " — by {{p0}}",
  " (avant : {{p0}})": " (before: {{p0}})",
  "mise en impayé ({{p0}})": "put aside as unpaid ({{p0}})",
  "article annulé : {{p0}}": "item cancelled: {{p0}}",
  "table changée : {{p0}} → {{p1}}": "table changed: {{p0}} → {{p1}}",
  "tables fusionnées : {{p0}} → {{p1}}": "tables merged: {{p0}} → {{p1}}",
  "remise {{p0}}": "discount {{p0}}",
  "{{p0}} modifié": "{{p0}} changed",
  "modifications envoyées : {{p0}}": "changes sent: {{p0}}",
  "table annulée": "table cancelled",
  "article déplacé → {{p0}}": "item moved → {{p0}}",
  "Erreur de saisie": "Typing mistake",
  "Client a changé d’avis": "The guest changed their mind",
  "Produit indisponible": "Product not available",
  "Retour cuisine / qualité": "Sent back / quality",
  offert: "free",
  "Pas de reçu imprimé (option désactivée)": "No receipt printed (turned off)",
  "Impression du reçu en cours…": "Printing the receipt…",
  "Reçu imprimé": "Receipt printed",
  "Reçu non imprimé : imprimante en erreur": "Receipt not printed: printer error",
  "Le plan de salle n'a pas été enregistré sur le serveur.": "The floor plan was not saved on the server.",
  "Plus assez de place sur cet appareil : l'image de la salle ne sera pas gardée.":
    "Not enough space left on this device: the room's image will not be kept.",
  "{{p0}} × {{p1}} annulé": "{{p0}} × {{p1}} cancelled",
  "Article introuvable dans les commandes de la table : annulez-le depuis l’historique.":
    "Item not found in the table's orders: cancel it from the history.",
  "{{p0}} était déjà annulé au serveur : retiré de la table.":
    "{{p0}} was already cancelled on the server: removed from the table.",
  "Annulation refusée par le serveur : l’article reste sur la table.":
    "The server refused the cancellation: the item stays on the table.",
  "Article introuvable dans les commandes de la table : remise impossible.":
    "Item not found in the table's orders: no discount possible.",
  "Les remises sont réservées au patron ou au manager.": "Discounts are reserved for the owner or the manager.",
  "Remise refusée par le serveur.": "The server refused the discount.",
  "Article introuvable dans les commandes de la table.": "Item not found in the table's orders.",
  "Le serveur n’a pas répondu : le transfert de {{p0}} sera terminé avant l’encaissement.":
    "The server did not answer: the transfer of {{p0}} will be completed before payment.",
  "Le serveur n’a pas répondu à l’annulation de {{p0}} : envoie d’abord les modifications.":
    "The server did not answer about the cancellation of {{p0}}: send the changes first.",
  "Transfert à vérifier": "Transfer to be checked",
  "{{p0}} a quitté cette table, mais n’a pas pu être ajouté à {{p1}} : cherche-le dans la liste des commandes pour l’encaisser.":
    "{{p0}} has left this table but could not be added to {{p1}}: look for it in the list of orders to collect it.",
  "Un premier transfert de {{p0}} vient d’être terminé : vérifie la table.":
    "An earlier transfer of {{p0}} has just been completed: check the table.",
  "Transfert refusé par le serveur : l’article reste sur cette table.":
    "The server refused the transfer: the item stays on this table.",
  "{{p0}} × {{p1}} transféré sur {{p2}}": "{{p0}} × {{p1}} moved to {{p2}}",
  "{{p0}} article(s) transféré(s) sur {{p1}}": "{{p0}} {{p0|item|items}} moved to {{p1}}",
  retirée: "removed",
  "Remise non transmise à l’app serveurs : elle sera appliquée à l’encaissement":
    "Discount not passed on to the waiters' app: it will be applied at payment",
  Espèces: "Cash",
  "Carte (TPE externe)": "Card (external terminal)",
  "Ticket resto": "Meal voucher",
  " · {{p0}} couverts": " · {{p0}} covers",
  "{{p0}} commande{{p1}}{{p2}}": "{{p0}} {{p0|order|orders}}{{p2}}",
  "Solde de points insuffisant : rien n’a été encaissé. Retirez les points puis réessayez.":
    "Not enough points: nothing was charged. Remove the points and try again.",
  "Points supérieurs à ce que la personne paie : rien n’a été encaissé.":
    "The points are worth more than this person pays: nothing was charged.",
  "Programme fidélité désactivé : rien n’a été encaissé. Retirez le client fidélité.":
    "Loyalty program turned off: nothing was charged. Remove the loyalty customer.",
  "Produit offert absent des articles de la personne : rien n’a été encaissé.":
    "The free product is not among this person's items: nothing was charged.",
  "Remise fidélité recalculée par le serveur : rien n’a été encaissé. Choisissez à nouveau les points.":
    "The server worked out another loyalty discount: nothing was charged. Choose the points again.",
  "Ces points ont peut-être été retirés quand même : vérifiez le solde du client avant de recommencer.":
    "These points may have been taken all the same: check the customer's balance before trying again.",
  "Fidélité non enregistrée : cette personne ne cumulera pas de points sur sa part.":
    "Loyalty not recorded: this person will collect no points for their share.",
  "Serveur injoignable : points fidélité non utilisés, rien n’a été encaissé.":
    "Server out of reach: no loyalty points used, nothing was charged.",
  "Retiré depuis l’app serveurs": "Removed in the waiters' app",
  "Annulé depuis l’app serveurs": "Cancelled in the waiters' app",
  "Table {{p0}} → {{p1}} (app serveurs)": "Table {{p0}} → {{p1}} (waiters' app)",
  "{{p0}} : article annulé depuis l’app serveurs, retiré de la table":
    "{{p0}}: item cancelled in the waiters' app, removed from the table",
  "{{p0}} : commande du serveur ajoutée à la table": "{{p0}}: waiter's order added to the table",
  "{{p0}} : tout a été annulé, table libérée": "{{p0}}: everything was cancelled, the table is free",
  "Commande annulée": "Order cancelled",
  "Autre caisse": "Other till",
  "{{p0}} : une part a été encaissée sur une autre caisse": "{{p0}}: a part was collected on another till",
  "{{p0}} : encaissée sur une autre caisse. Ce qui a été reçu ici compte dans ce règlement ; rendez-le si tout a été payé là-bas.":
    "{{p0}}: collected on another till. What was received here is part of that payment; give it back if everything was paid there.",
  "{{p0}} : déjà encaissée ailleurs, rien n’a été encaissé ici":
    "{{p0}}: already paid elsewhere, nothing was collected here",
  "{{p0}} : le reste a été payé sur une autre caisse.": "{{p0}}: the rest was paid on another till.",
  "{{p0}} : une partie a été payée sur une autre caisse, il reste {{p1}}.":
    "{{p0}}: a part was paid at another till, {{p1}} is still due.",
  "{{p0}} : payée aussi sur une autre caisse. Rends {{p1}} aux clients.":
    "{{p0}}: paid on another till as well. Give the guests {{p1}} back.",
  "{{p0}} : payée aussi sur une autre caisse. Rends {{p1}} aux clients si cet argent n’y a pas été compté.":
    "{{p0}}: paid on another till as well. Give the guests {{p1}} back if that money was not counted there.",
  "Encaisse cette table ici : les autres caisses ne voient pas l’avoir.":
    "Collect this table here: other tills do not see the credit note.",
  "Les {{p0}} de pourboire sont à {{p1}} : aucun rapport ne les compte.":
    "The tip of {{p0}} belongs to {{p1}}: no report counts it.",
  "l’équipe": "the team",
  "{{p0}} (depuis le TPE externe)": "{{p0}} (from the external payment terminal)",
  "{{p0}} (dont {{p1}} depuis le TPE externe)": "{{p0}} ({{p1}} of it from the external payment terminal)",
  "{{p0}} : {{p1}} retiré de la table. Rends {{p2}} aux clients.":
    "{{p0}}: {{p1}} taken off the table. Give the guests {{p2}} back.",
  "{{p0}} : {{p1}} déjà payé, puis retiré de la table. Le reste à payer a baissé d’autant.":
    "{{p0}}: {{p1}} paid already, then taken off the table. There is that much less left to pay.",
  "{{p0}} : payée sur une autre caisse avant l’envoi de tes modifications ({{p1}}). La cuisine ne les a pas, et les clients ont payé sans elles.":
    "{{p0}}: paid on another till before your changes were sent ({{p1}}). The kitchen does not have them, and the guests paid without them.",
  "l’autre caisse": "the other till",
  "Ouverte sur l’autre caisse": "Open on the other till",
  "{{p0}} est en cours d’encaissement sur cette caisse : la table de l’autre caisse arrive ensuite.":
    "{{p0}} is being collected on this till: the table of the other till comes afterwards.",
  "Serveur injoignable : la table reste sur l’autre caisse.": "Server unreachable: the table stays on the other till.",
  "Ouvrir la table {{p0}}": "Open table {{p0}}",
  "Reprendre la table {{p0}}": "Take over table {{p0}}",
  "À encaisser à la table": "To be collected at the table",
  "{{p0}} : la table continue sur {{p1}}": "{{p0}}: the table goes on at {{p1}}",
  "{{p0}} : la table continue sur {{p1}}, avec les {{p2}} reçus ici":
    "{{p0}}: the table goes on at {{p1}}, with the {{p2}} received here",
  "Cette table continue sur l’autre caisse : rien n’a été encaissé ici.":
    "This table goes on at the other till: nothing was collected here.",
  "Modifié depuis une autre caisse": "Changed from another till",
  "{{p0}} : commande modifiée depuis une autre caisse": "{{p0}}: order changed from another till",
  "{{p0}} : un collègue l’a modifié entre-temps. Vérifie la table, puis recommence si besoin.":
    "{{p0}}: a colleague changed it meanwhile. Check the table, then do it again if needed.",
} as const satisfies Record<string, string>;
