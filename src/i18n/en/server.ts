/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const serverTexts = {
  "Un paiement par carte est en cours pour cette commande sur une autre caisse.":
    "A card payment for this order is under way on another till.",
  "Cette commande est ouverte à une table : encaissez-la là-bas.": "This order is open at a table: collect it there.",
  "Le montant de cette commande a changé entre-temps : rien n'a été encaissé.":
    "The amount of this order has changed meanwhile: nothing was collected.",
  "Un collègue a modifié cette commande entre-temps. Reprenez à partir de ce qu'elle est maintenant.":
    "A colleague has changed this order meanwhile. Go on from what it is now.",
  "Cette session a été ouverte sur une autre caisse. Merci de vous reconnecter.":
    "This session was opened on another till. Please sign in again.",
  "Cette caisse n'a pas encore rendu cette table. Réessayez dans un instant.":
    "This till has not given the table back yet. Try again in a moment.",
  "Cette table n'est plus ouverte sur l'autre caisse.": "This table is no longer open on the other till.",
  "La remise de ce groupe de clients ne se cumule pas avec une autre.":
    "This customer group's discount does not add to another one.",
  "Avec les diapositives qu'un collègue vient d'ajouter, le carrousel en contiendrait plus de 8.":
    "With the slides that a colleague has just added, the carousel would hold more than 8.",
  "TPE simulé": "Simulated terminal",
  "Requête illisible": "Unreadable request",
  "Données invalides": "Invalid data",
  "Seul quelqu'un du même rôle ou d'un rôle au-dessus peut modifier ce compte.":
    "Only somebody of the same role or a higher one can change this account.",
  "Réservé au patron ou au manager.": "For the owner or a manager only.",
  "Vous n'avez pas le droit de faire cette action": "You are not allowed to do this",
  "Session invalide. Merci de vous reconnecter.": "Invalid session. Please sign in again.",
  "Session expirée. Merci de vous reconnecter.": "Session expired. Please sign in again.",
  "Votre session a ete revoquee. Merci de vous reconnecter.": "Your session was revoked. Please sign in again.",
  "Ce compte est désactivé.": "This account is disabled.",
  "Trop d'essais. Patientez quelques minutes avant de recommencer.":
    "Too many tries. Wait a few minutes before trying again.",
  "Erreur du serveur": "Server error",
  "Cette page n'a pas le droit d'appeler le serveur.": "This page is not allowed to call the server.",
  "Cette opération a déjà été enregistrée avec un autre contenu.":
    "This operation was already recorded with other contents.",
  "Le disque du serveur est plein : rien n'a été enregistré. Libérez de la place sur cet ordinateur, puis recommencez.":
    "The server's disk is full: nothing was saved. Free some space on that computer, then try again.",
  "Vous ne pouvez donner que les droits que vous avez vous-même.": "You can only give rights that you hold yourself.",
  "Vous ne pouvez pas vous donner de droits à vous-même.": "You cannot give rights to yourself.",
  "Vous ne pouvez pas changer un rôle au-dessus du vôtre.": "You cannot change a role above your own.",
  "Seul quelqu'un qui a au moins les mêmes droits peut changer ce code.":
    "Only somebody with at least the same rights can change this PIN.",
  "Élément introuvable": "Record not found",
  "Réservation introuvable": "Reservation not found",
  "Membre introuvable": "Member not found",
  "Produit introuvable": "Product not found",
  "Catégorie introuvable": "Category not found",
  "Groupe d'options introuvable": "Option group not found",
  "Option introuvable": "Option not found",
  "Formule introuvable": "Combo not found",
  "Menu introuvable": "Menu not found",
  "Il n'en reste pas assez": "There is not enough left",
  "Fournisseur introuvable": "Supplier not found",
  "Offre introuvable": "Offer not found",
  "Suggestion introuvable": "Suggestion not found",
  "Client introuvable": "Customer not found",
  "Groupe client introuvable": "Customer group not found",
  "Compte fidélité introuvable": "Loyalty account not found",
  "Commande introuvable": "Order not found",
  "Avoir introuvable": "Credit note not found",
  "Salle introuvable": "Room not found",
  "Table introuvable": "Table not found",
  "Si cette adresse a un compte et qu'un serveur email est configuré, un lien vient d'être envoyé.":
    "If this address has an account and an email server is set up, a link has just been sent.",
  "Code PIN incorrect": "Wrong PIN",
  "Mot de passe incorrect": "Wrong password",
  "Cette personne ne peut pas valider ce code.": "This person cannot approve this PIN.",
  "Ce membre ne peut pas se connecter sur cette caisse.": "This member cannot sign in on this register.",
  "Seul le patron peut changer les droits d'un patron.": "Only an owner can change an owner's rights.",
  "Vous ne pouvez pas changer votre propre rôle.": "You cannot change your own role.",
  "Vous ne pouvez pas désactiver ni supprimer votre propre compte.": "You cannot disable or delete your own account.",
  "Cette adresse e-mail est déjà utilisée.": "This email address is already in use.",
  "Un autre appareil utilise déjà cet identifiant.": "Another device already uses this identifier.",
  "Employé introuvable": "Employee not found",
  "Appareil introuvable": "Device not found",
  "Bon cuisine introuvable": "Kitchen ticket not found",
  "Session de caisse introuvable": "Cash session not found",
  "Clôture introuvable": "Closing not found",
  "Image introuvable": "Image not found",
  "Une session de caisse est déjà ouverte sur cet appareil": "A cash session is already open on this device",
  "La période choisie est plus longue que le niveau du Z": "The chosen period is longer than the level of the Z report",
  "Ce Z se fige sur toute sa période, du premier au dernier jour : choisissez à nouveau son niveau":
    "This Z report is frozen over its whole period, from the first day to the last: choose its level again",
  "Aucun Z de session à figer sur cette période": "There is no session Z report to freeze in this period",
  "Période invalide": "Invalid period",
  "Choisissez le mois à clôturer.": "Choose the month to close.",
  "Choisissez l'année à clôturer.": "Choose the year to close.",
  "Cette journée n'est pas terminée : son Z se fige après minuit.":
    "This day is not over: its Z can be frozen after midnight.",
  "Ce mois n'est pas terminé : son Z se fige à partir du premier jour du mois suivant.":
    "This month is not over: its Z can be frozen from the first day of the next month.",
  "Ce trimestre n'est pas terminé : son Z se fige à partir du premier jour du trimestre suivant.":
    "This quarter is not over: its Z can be frozen from the first day of the next quarter.",
  "Cette année n'est pas terminée : son Z se fige à partir du 1er janvier suivant.":
    "This year is not over: its Z can be frozen from 1 January of the next one.",
  "Une caisse ouverte pendant cette période n'est pas clôturée : clôturez-la avant de figer ce Z.":
    "A till that was opened in this period is not closed: close it before you freeze this Z.",
  "Ce mois n'est pas terminé : il se clôture à partir du premier jour du mois suivant.":
    "This month is not over: it can be closed from the first day of the next month.",
  "Cette année n'est pas terminée : elle se clôture à partir du 1er janvier suivant.":
    "This year is not over: it can be closed from 1 January.",
  "Aucune vente à clôturer sur ce mois.": "There are no sales to close in this month.",
  "Aucune vente à clôturer sur cette année.": "There are no sales to close in this year.",
  "Clôturez d'abord tous les mois de cette année.": "Close every month of this year first.",
  "Aucune image reçue": "No image received",
  "Les remises sont réservées au patron ou au manager.": "Discounts are reserved for the owner or the manager.",
  "La commande ne contient aucun article.": "The order has no item.",
  "Cette commande appartient à un autre restaurant.": "This order belongs to another restaurant.",
  "Le montant de cet avoir ne suffit pas.": "This credit note is not large enough.",
  "Cet avoir est expiré": "This credit note has expired",
  "Cet avoir a déjà été utilisé": "This credit note was already used",
  "Un des articles n'est plus dans cette commande.": "One of the items is no longer in this order.",
  "Une commande garde au moins un article : annulez-la ou remboursez-la.":
    "An order keeps at least one item: cancel it or refund it.",
  "Cette commande est annulée.": "This order is cancelled.",
  "Un article « Plus tard » n'est pas encore parti en cuisine : envoyez-le avant de remettre la commande.":
    "An item kept for later has not gone to the kitchen yet: send it before you hand the order over.",
  "Un des articles choisis est déjà remboursé.": "One of the chosen items was already refunded.",
  "Un des articles choisis n'est plus dans cette commande.": "One of the chosen items is no longer in this order.",
  "Il ne reste rien à encaisser sur cette commande.": "There is nothing left to collect on this order.",
  "Le montant ne correspond pas au solde de la commande.": "The amount does not match the balance of the order.",
  "Cette commande est déjà payée : remboursez-la pour l'annuler.":
    "This order is already paid: refund it to cancel it.",
  "Cette commande ne peut pas revenir à une étape précédente.": "This order cannot go back to an earlier step.",
  "La commande ne contient pas autant de cet article.": "The order does not hold that many of this item.",
  "Cette commande est déjà payée : passez par un remboursement ou une modification de commande payée.":
    "This order is already paid: use a refund or a change of a paid order.",
  "Cette commande est déjà encaissée.": "This order is already paid.",
  "Aucun paiement n'est indiqué pour cette commande.": "No payment is given for this order.",
  "Le total des paiements ne correspond pas au montant de la commande.":
    "The payments do not add up to the amount of the order.",
  "Le paiement de cette commande n'est pas encore ouvert.": "The payment of this order is not open yet.",
  "Un acompte a été versé sur cette commande : rendez-le avant de l'annuler.":
    "A deposit was paid on this order: return it before you cancel the order.",
  "Un article de la commande n'existe plus dans la carte.": "An item of the order is no longer on the menu.",
  "Une formule de la commande n'existe plus dans la carte.": "A combo of the order is no longer on the menu.",
  "Une formule de la commande a changé : composez-la à nouveau.": "A combo of the order has changed: compose it again.",
  "Cette commande n'est pas payée ou est déjà remboursée.": "This order is not paid, or was already refunded.",
  "Il n'y a plus rien à rembourser.": "There is nothing left to refund.",
  "Un article de ce nom existe déjà dans cette catégorie.": "An item of this name already exists in this category.",
  "Quelqu'un a changé les étapes de cette formule entre-temps. Enregistrez encore une fois pour les remplacer par les vôtres.":
    "Somebody has changed the steps of this deal meanwhile. Save once more to replace them with yours.",
  "Une catégorie ne peut pas être rangée dans elle-même.": "A category cannot be put inside itself.",
  "L'envoi d'e-mails n'est pas configuré sur ce serveur.": "Sending emails is not set up on this server.",
  "Article introuvable": "Item not found",
  "Plat du jour introuvable": "Daily special not found",
  "Zone de livraison introuvable": "Delivery zone not found",
  "L'avoir dépasse ce que le client a payé.": "The credit note is more than the customer paid.",
  "Une option de ce nom existe déjà dans ce groupe.": "An option of this name already exists in this group.",
  "Cette demande de paiement carte a été abandonnée.": "This card payment request was given up.",
  "Un paiement carte est déjà en cours pour cette commande.": "A card payment is already under way for this order.",
  "La carte a déjà été débitée d'un autre montant pour cette commande : remboursez-le depuis le TPE.":
    "The card was already charged a different amount for this order: refund it from the payment terminal.",
  "Ce serveur ne pilote pas ce terminal de paiement.": "This server does not drive this payment terminal.",
  "Clé d'affiliation manquante": "Affiliate key missing",
  "Paiement refusé par la banque": "Payment refused by the bank",
  "Un client avec ce telephone ou cet email existe deja": "A customer with this phone or email already exists",
  "Un groupe porte deja ce nom": "A group already has this name",
  "Le solde du compte deviendrait négatif.": "The account's balance would become negative.",
  "Le montant doit rester inférieur au reste dû.": "The amount must stay below what is still due.",
  "Cette table a été modifiée sur un autre appareil.": "This table was changed on another device.",
  "Il n'y a pas d'acompte à rendre sur cette commande.": "There is no deposit to return on this order.",
  "La carte a été débitée d'un autre montant que celui de la commande.":
    "The card was charged another amount than that of the order.",
  "Le montant en titres-restaurant dépasse le plafond : réglez le reste par un autre moyen.":
    "The amount in meal vouchers is above the cap: pay the rest another way.",
  "Part fidélité introuvable": "Loyalty share not found",
  "Les points de cette part sont déjà crédités.": "The points of this share are credited already.",
  "Cette vente ne peut pas avoir été faite hors-ligne.": "This sale cannot have been made offline.",
  "Vente hors-ligne datée trop loin en arrière, enregistrée aujourd'hui":
    "Offline sale dated too far back, recorded today",
  "Vente hors-ligne sans le droit": "Offline sale without the right",
  "Prix hors-ligne différent de la carte": "Offline price differs from the menu",
  "Vente hors-ligne envoyée pour un collègue": "Offline sale sent for a colleague",
  "Mouvement de caisse envoyé pour un collègue": "Cash movement sent for a colleague",
  "Ce compte est le seul patron de l'établissement. Nommez d'abord un autre patron dans Équipes.":
    "This account is the restaurant's only owner. Name another owner under Team first.",
  "Addition introuvable": "Bill not found",
  "Cette addition est déjà encaissée.": "This bill is paid already.",
  "Indiquez la table.": "Say which table.",
  "Cette table a une addition ouverte : encaisse-la avant de la supprimer.":
    "This table has an open bill: take its payment before you delete it.",
  "Enregistre d'abord une plateforme de livraison.": "Save a delivery platform first.",
  "Les plateformes de livraison ne sont pas configurées sur ce serveur : aucune commande n'a été créée.":
    "Delivery platforms are not set up on this server: no order was created.",
  "Le total a changé : vérifiez-le avant d'encaisser.": "The total has changed: check it before taking the payment.",
  "Google Drive n'est pas configuré sur ce serveur.": "Google Drive is not set up on this server.",
  "Remise refusée : vous n'avez pas le droit de l'accorder.": "Discount refused: you are not allowed to grant it.",
  "La place prévue pour les photos de ce restaurant est pleine.": "The room for this restaurant's photos is used up.",
  "Le disque du serveur est presque plein : la place qui reste est gardée pour les ventes.":
    "The server's disk is almost full: what is left is kept for the sales.",
  "Ce tableau est trop grand : choisissez une période plus courte.":
    "This spreadsheet is too long: choose a shorter period.",
  "Ce fichier compte plus d'articles qu'une carte n'en peut avoir : importez-le en plusieurs fois.":
    "This file has more items than a menu can have: import it in several parts.",
  "Le mot de passe fait au moins 8 caractères.": "The password has at least 8 characters.",
  "Le prénom est obligatoire.": "The first name is required.",
  "Adresse e-mail invalide.": "Invalid e-mail address.",
} as const satisfies Record<string, string>;
