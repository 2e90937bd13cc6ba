/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const coreTexts = {
  "Une modification hors-ligne est peut-être déjà enregistrée : vérifiez-la dans les modifications refusées.":
    "An offline change may be saved already: check it among the refused changes.",
  "Peut-être déjà enregistrée : vérifiez avant de la renvoyer.":
    "It may be saved already: check before sending it again.",
  "Le serveur n'a pas répondu : vérifiez le résultat avant de recommencer.":
    "The server did not answer: check the result before you try again.",
  "Quelqu'un qui en a le droit peut continuer avec son code.":
    "Somebody who has the right can continue with their PIN.",
  "J'ai vérifié": "I have checked",
  "Le fichier de données du serveur est abîmé : prévenez la personne qui s'en occupe, avant que des ventes ne soient perdues.":
    "The server's data file is damaged: tell whoever looks after it, before sales are lost.",
  "Coffre securise indisponible : la session sera redemandee au redemarrage.":
    "Secure storage unavailable: you will be asked to sign in again after a restart.",
  "Delai depasse : verifiez le resultat avant de recommencer": "Timed out: check the result before trying again",
  "Session serveur a verifier. La caisse reste ouverte en mode hors ligne.":
    "Server session to be checked. The register stays open in offline mode.",
  "Session expirée : terminez ou videz le panier, puis reconnectez-vous.":
    "Session expired: finish or empty the cart, then sign in again.",
  "Serveur sature (trop de requetes). Nouvel essai automatique dans quelques secondes.":
    "Server busy (too many requests). Trying again in a few seconds.",
  "Commande prete": "Order ready",
  "Commande {{p0}} prete a servir": "Order {{p0}} ready to serve",
  "Mise a jour disponible": "Update available",
  "Version {{p0}} disponible. Ouvrez VARNO pour l installer.": "Version {{p0}} is available. Open VARNO to install it.",
  "Mise a jour VARNO": "VARNO update",
  "La version {{p0}} est prete a installer.": "Version {{p0}} is ready to install.",
  "Stockage de la caisse plein : les ventes hors-ligne ne sont pas sauvegardees. Ne fermez pas l'application et reconnectez le reseau.":
    "Register storage full: offline sales are not being saved. Do not close the application, and reconnect the network.",
  "Une vente hors-ligne a ete refusee par le serveur. Elle reste conservee sur cette caisse, sans suppression : contactez le support avant de vider les donnees de l'application.":
    "The server refused an offline sale. It stays on this register and is not deleted: contact support before you clear the application's data.",
  "{{p0}} commande(s) hors-ligne pas encore synchronisee(s) — la file d'attente est conservee jusqu'a la prochaine connexion.":
    "{{p0}} offline {{p0|order|orders}} not synchronised yet — kept until the next sign-in.",
  "PostgreSQL connecte": "PostgreSQL connected",
  "Une modification hors-ligne n'a pas pu etre synchronisee et a ete retiree de la file d'attente.":
    "An offline change could not be synchronised and was taken out of the queue.",
  "Le serveur n'a pas répondu.": "The server did not answer.",
  "Stockage local indisponible": "Local storage unavailable",
  Restaurant: "Restaurant",
  "Impossible de charger la configuration du restaurant.": "The restaurant's settings could not be loaded.",
  "À préparer": "To prepare",
  Encaissé: "Paid",
  "À encaisser": "To collect",
  "En attente de paiement": "Awaiting payment",
  "Payée - À préparer": "Paid - To prepare",
  "En préparation": "Preparing",
  Prêt: "Ready",
  "Prêt à servir": "Ready to serve",
  "Encaissé / Terminé": "Paid / Completed",
  Annulé: "Cancelled",
  Especes: "Cash",
  Carte: "Card",
  Terminal: "Terminal",
  "Ticket resto": "Meal voucher",
  Avoir: "Credit note",
  Autre: "Other",
  Patron: "Owner",
  Manager: "Manager",
  Caissier: "Cashier",
  "Mode formation : cette action enregistrerait une vraie vente (table, encaissement d'une commande). Quitte la formation pour l'utiliser.":
    "Training mode: this would record a real sale (table, payment of an order). Leave training mode to use it.",
  "Vente et encaissement": "Sales and payment",
  Encaisser: "Collect payment",
  "Appliquer une remise": "Apply a discount",
  "Offrir un article": "Give an item for free",
  "Article libre (prix saisi)": "Open item (typed price)",
  "Mettre en impayé / payer plus tard": "Leave unpaid / pay later",
  "Annuler un article envoyé": "Cancel an item already sent",
  "Annuler une commande": "Cancel an order",
  "Modifier une commande payée": "Change a paid order",
  Rembourser: "Refund",
  "Créer un avoir": "Issue a credit note",
  "Réimprimer un ticket": "Reprint a receipt",
  Tables: "Tables",
  "Gérer les tables (transférer, fusionner)": "Manage tables (transfer, merge)",
  "Modifier le plan de salle": "Edit the floor plan",
  Caisse: "Register",
  "Ouvrir le tiroir-caisse": "Open the cash drawer",
  "Entrées et sorties d’espèces": "Cash in and cash out",
  "Clôturer la caisse (ticket Z)": "Close the register (Z receipt)",
  "Rapports X / Z": "X / Z reports",
  "Exports fiscaux (FEC, archives)": "Tax exports (FEC, archives)",
  "Carte et stock": "Menu and stock",
  "Gérer le menu (articles, options, formules)": "Manage the menu (items, options, combos)",
  "Offres, codes promo, ventes additionnelles": "Offers, promo codes, add-on sales",
  "Gérer le stock": "Manage stock",
  Clients: "Customers",
  "Voir les clients": "See customers",
  "Créer et modifier les clients": "Create and edit customers",
  "Données personnelles clients (export, suppression)": "Customers' personal data (export, deletion)",
  "Programme de fidélité": "Loyalty program",
  "Groupes clients": "Customer groups",
  Réservations: "Reservations",
  "Campagnes e-mail / SMS": "Email / SMS campaigns",
  Suivi: "Tracking",
  "Voir les statistiques": "See statistics",
  "Historique des commandes": "Order history",
  "Journal d’activité": "Activity log",
  Équipe: "Team",
  "Gérer les employés": "Manage employees",
  "Gérer les rôles et droits": "Manage roles and rights",
  "Réglages et appareils": "Settings and devices",
  "Accéder aux réglages": "Open the settings",
  "Imprimantes et impression": "Printers and printing",
  "Terminal de paiement (TPE)": "Payment terminal",
  "Appareils et bornes": "Devices and kiosks",
  "Apparence de la borne": "Kiosk appearance",
  "Livraison (zones, livreurs)": "Delivery (zones, drivers)",
  "Intégrations et clés API": "Integrations and API keys",
  "Article divers": "Open item",
  "Reponse commande invalide: {{p0}}": "Invalid order answer: {{p0}}",
  "Reponse liste de commandes invalide: {{p0}}": "Invalid order list answer: {{p0}}",
  "{{n}} point": "{{n}} point",
  "{{n}} points": "{{n}} points",
  point: "point",
  points: "points",
  "Solde fidélité : {{p0}}": "Loyalty balance: {{p0}}",
  "+{{p0}} {{p1}} fidélité — solde {{p2}}": "+{{p0}} loyalty {{p1}} — balance {{p2}}",
  "récompense disponible : {{p0}}": "reward available: {{p0}}",
  "{{n}} récompense disponible en caisse": "{{n}} reward available at the register",
  "{{n}} récompenses disponibles en caisse": "{{n}} rewards available at the register",
  "{{p0}} · encore {{p1}} avant vos {{p2}} offertes": "{{p0}} · {{p1}} to go until your free {{p2}}",
  "votre {{p0}}": "your {{p0}}",
  "votre récompense": "your reward",
  "Carte complète : {{p0}} est offert à votre prochaine commande (en caisse)":
    "Card complete: {{p0}} is free with your next order (at the register)",
  "{{p0}}/{{p1}} tampons — encore {{p2}} avant {{p3}} offert":
    "{{p0}}/{{p1}} stamps — {{p2}} to go until {{p3}} is free",
  "Modification de commande impossible hors-ligne : reconnectez avant de valider":
    "Orders cannot be edited offline: reconnect before confirming",
  "Carte integree indisponible hors-ligne : encaissez en especes, ticket restaurant ou TPE autonome (paiement comptoir)":
    "The integrated card terminal is unavailable offline: take cash, a meal voucher or use a standalone terminal (counter payment)",
  "Avoir utilisable seulement en ligne : reconnectez ou changez de moyen de paiement":
    "Credit notes can only be used online: reconnect or choose another payment method",
  "Points fidelite utilisables seulement en ligne : retirez-les ou reconnectez":
    "Loyalty points can only be used online: remove them or reconnect",
  "Remise de groupe client verifiee par le serveur : reconnectez avant de valider":
    "Customer group discounts are checked by the server: reconnect before confirming",
  "Livraison indisponible hors-ligne : reconnectez avant de valider":
    "Delivery is unavailable offline: reconnect before confirming",
  "Paiement partage hors-ligne : seulement especes, ticket restaurant et paiement comptoir":
    "Split payment offline: only cash, meal vouchers and counter payment",
  "TPE integre non configure. Utilisez TPE externe ou configurez un terminal.":
    "No integrated payment terminal is set up. Use an external terminal or set one up.",
  "Une seule part carte par encaissement : regroupez les parts carte ou encaissez chaque carte en TPE autonome (paiement comptoir)":
    "Only one card part per payment: combine the card parts or take each card on a standalone terminal (counter payment)",
  "Total recalcule par le serveur : {{p0}} {{p1}} au lieu de {{p2}} {{p3}} affiches. Rien n'a ete encaisse. Commande #{{p4}} conservee en attente de paiement : encaissez-la depuis la liste des commandes.":
    "Total recalculated by the server: {{p0}} {{p1}} instead of the {{p2}} {{p3}} shown. Nothing was charged. Order #{{p4}} is kept awaiting payment: collect it from the order list.",
  "Le total est maintenant de {{p0}} au lieu de {{p1}}. Rien n'a été encaissé : annoncez-le au client, puis encaissez.":
    "The total is now {{p0}} instead of {{p1}}. Nothing was charged: tell the customer, then take the payment.",
  "Vente {{p0}} (commande #{{p1}}) : les prix avaient changé quand elle est arrivée au serveur. Le client avait payé {{p2}} : {{p3}} sont comptés en remise.":
    "Sale {{p0}} (order #{{p1}}): prices had changed when it reached the server. The customer had paid {{p2}}: {{p3}} are counted as a discount.",
  "Vente {{p0}} (commande #{{p1}}) : les prix avaient changé quand elle est arrivée au serveur. Le client avait payé {{p2}} : {{p3}} y sont comptés en plus.":
    "Sale {{p0}} (order #{{p1}}): prices had changed when it reached the server. The customer had paid {{p2}}: {{p3}} are counted on top.",
  "Prix payé à la vente": "Price paid at the sale",
  "Vente {{p0}} (commande #{{p1}}) : les prix avaient changé quand elle est arrivée au serveur. Le client a payé {{p2}}, elle y coûte {{p3}} : la caisse aura cet écart à la clôture.":
    "Sale {{p0}} (order #{{p1}}): prices had changed when it reached the server. The customer paid {{p2}}, it costs {{p3}} there: the drawer will differ by that at the closing.",
  "Les prix avaient changé quand ces ventes sont arrivées au serveur. Les clients avaient payé les anciens, et la différence y est comptée : {{p0}}.":
    "Prices had changed when these sales reached the server. The customers had paid the former ones, and the difference is counted there: {{p0}}.",
  "Les prix avaient changé quand ces ventes sont arrivées au serveur : la caisse aura cet écart à la clôture. {{p0}}.":
    "Prices had changed when these sales reached the server: the drawer will differ by that at the closing. {{p0}}.",
  "{{p0}} au lieu de {{p1}}": "{{p0}} instead of {{p1}}",
  "Vente {{p0}} : le client a déjà payé {{p1}}": "Sale {{p0}}: the customer has already paid {{p1}}",
  "Erreur lors de la commande, veuillez reessayer": "The order failed, please try again",
  "verifiez l imprimante configuree": "check the configured printer",
  "Menu indisponible (hors-ligne sans cache)": "Menu unavailable (offline, nothing stored)",
  "Rupture temporaire": "Temporarily out of stock",
  Rupture: "Out of stock",
  Indisponible: "Unavailable",
  Disponible: "Available",
  "Erreur export fiscal: {{p0}}": "Fiscal export failed: {{p0}}",
  "Erreur export FEC": "FEC export failed",
  "Format non supporte. Utilisez JPEG, PNG, WebP, GIF, AVIF ou HEIC.":
    "Unsupported format. Use JPEG, PNG, WebP, GIF, AVIF or HEIC.",
  "Fichier trop lourd (max 20 MB).": "File too large (max 20 MB).",
  "Cette photo HEIC/HEIF n'a pas pu etre convertie pour le recadrage. Reessayez en JPEG/PNG.":
    "This HEIC/HEIF photo could not be converted for cropping. Try again with a JPEG or PNG.",
  "Erreur lors de l'upload": "The upload failed",
  "Politique de confidentialite": "Privacy policy",
  "Conditions Generales de Vente": "Terms of sale",
  "Centre d'aide": "Help centre",
} as const satisfies Record<string, string>;
