/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const settingsTexts = {
  "Synchronisation reglages impossible ({{p0}})": "The settings could not be synchronised ({{p0}})",
  "Sauvegarde locale effectuee": "Saved on this device",
  "Synchronise serveur": "Saved on the server",
  "Synchronisation serveur impossible": "The server could not be reached for saving",
  "Nouveau poste": "New station",
  "Terminal intégré et terminal externe.": "Built-in terminal and external terminal.",
  "Ouvre le tiroir-caisse et calcule le rendu.": "Opens the cash drawer and works out the change.",
  "Titres-restaurant": "Meal vouchers",
  "Encaissement par titres, seul ou en paiement mixte.": "Payment by vouchers, alone or as part of a split payment.",
  Avoirs: "Credit notes",
  "Bouton « Avoir » dans le panier.": '"Credit note" button in the cart.',
  "Bouton information (i)": "Information button (i)",
  "Ouvre la fiche du produit depuis la tuile.": "Opens the product's details from its tile.",
  "Pictogramme allergènes": "Allergen sign",
  "Un triangle signale les produits contenant des allergènes.": "A triangle marks the products that contain allergens.",
  "Mention « Options »": '"Options" label',
  "Indique les produits qui proposent des choix.": "Shows which products offer choices.",
  "Photos dans le panier": "Photos in the cart",
  "Miniature du produit devant chaque ligne.": "A small product photo before each line.",
  "Options sous chaque ligne": "Options under each line",
  "Détail des choix (taille, sauce…) sous le nom.": "The choices (size, sauce…) under the name.",
  "Commandes servies dans le restaurant.": "Orders served in the restaurant.",
  "Commandes à retirer.": "Orders to be picked up.",
  Comptoir: "Counter",
  "Vente directe : propose Sur place et À emporter.": "Direct sale: offers Dine-in and Takeaway.",
  "Commandes livrées (nécessite le module Plateformes de livraison).":
    "Delivered orders (needs the Delivery platforms module).",
  "Partage de l'addition": "Splitting the bill",
  "Permet de diviser le paiement entre plusieurs clients.": "Lets several customers share the payment.",
  "Menus avec étapes de choix.": "Menus with steps to choose from.",
  "Suggestions de vente": "Sales suggestions",
  "Propose des produits complémentaires à l'ajout au panier.":
    "Offers products that go with what is added to the cart.",
  "Total, panier et fidélité affichés côté client. Pour les écrans du restaurant : la caisse ne change pas.":
    "Total, cart and loyalty shown to the customer. For the restaurant's screens: the till does not change.",
  "Gestion des réservations de table.": "Table reservations.",
  "Plan de salle, QR table, addition.": "Floor plan, table QR, bill.",
  "File client": "Customer queue",
  "Numéros prêts et rappel client. Pour les écrans de retrait : la caisse ne change pas.":
    "Ready numbers and customer calls. For the pick-up screens: the till does not change.",
  "Cuisine (KDS)": "Kitchen (KDS)",
  "Écrans cuisine et préparation.": "Kitchen and preparation screens.",
  Bornes: "Kiosks",
  "Commande en libre-service. Pour les bornes : la caisse ne change pas.":
    "Self-service ordering. For the kiosks: the till does not change.",
  "Plateformes de livraison": "Delivery platforms",
  "Uber Eats, Deliveroo et autres plateformes.": "Uber Eats, Deliveroo and other platforms.",
  "Sans limite": "No limit",
  "lp0 ou /dev/usb/lp0": "lp0 or /dev/usb/lp0",
  "Ticket client ({{p0}})": "Customer receipt ({{p0}})",
  "Non configuree": "Not set up",
  "Format image non supporte.": "This image format is not supported.",
  "Image trop lourde. Maximum 4 Mo.": "The image is too large. 4 MB at most.",
  "Impression indisponible dans le navigateur web. Utilise l'application caisse installee sur l'ordinateur ou la tablette pour connecter et tester une imprimante.":
    "A web browser cannot print here. Use the register app installed on the computer or the tablet to connect and test a printer.",
  "Imprimante injoignable. Verifie le branchement, l'appairage Bluetooth/USB ou la connexion au reseau local.":
    "No answer from the printer. Check its cable, its Bluetooth/USB pairing or its connection to the local network.",
  "L'imprimante {{p0}} n'est pas jointe depuis cette caisse. Verifie que les deux appareils sont sur le meme reseau Wi-Fi et que le routeur n'isole pas les appareils entre eux.":
    "This register cannot reach the printer {{p0}}. Check that both devices are on the same Wi-Fi network and that the router does not keep devices apart.",
  "L'imprimante {{p0}} repond mais refuse la connexion. Verifie dans ses reglages que le mode impression reseau (ESC/POS) est bien active.":
    "The printer {{p0}} answers but refuses the connection. Check in its settings that network printing (ESC/POS) is on.",
  "Impossible de joindre l'imprimante {{p0}}. Verifie qu'elle est allumee, connectee au Wi-Fi, et que son adresse n'a pas change.":
    "No answer from the printer {{p0}}. Check that it is switched on, connected to the Wi-Fi, and that its address has not changed.",
  "6 mois": "6 months",
  "2 ans": "2 years",
} as const satisfies Record<string, string>;
