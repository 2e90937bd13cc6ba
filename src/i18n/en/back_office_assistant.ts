export const assistantTexts = {
  "Action appliquée": "Done",
  "Action inconnue de cette caisse": "This till does not know this action",
  "Application…": "Applying…",
  Appliqué: "Applied",
  "Assistant IA indisponible pour le moment. Reessayez plus tard.":
    "The AI assistant is not available at the moment. Try again later.",
  "Assistant VARNO": "VARNO assistant",
  "Ce code promo existe déjà.": "This promo code exists already.",
  "Cette action n'est pas reconnue par la caisse : elle n'a pas été appliquée.":
    "The till does not know this action: nothing was changed.",
  "Code promo introuvable": "Promo code not found",
  "Code promo valable jusqu'au {{p0}}": "Promo code valid until {{p0}}",
  "Dicter un message": "Dictate a message",
  "Erreur assistant IA": "AI assistant error",
  "Erreur lors de l'application de l'action": "The action could not be applied",
  "Fermer l'assistant": "Close the assistant",
  "L'assistant IA est désactivé dans les réglages.": "The AI assistant is switched off in the settings.",
  "L'assistant change un prix de {{p0}} % au plus, et il est de {{p1}} : modifie-le dans le menu.":
    "The assistant changes a price by {{p0}}% at most, and it is {{p1}} now: change it in the menu.",
  "L'assistant réfléchit": "The assistant is thinking",
  "La catégorie s'appellera {{p0}}": "The category will be called {{p0}}",
  "Le code promo ne sera plus accepté": "The promo code will no longer be accepted",
  "Le prix a change depuis la proposition (actuellement {{p0}}) — variation trop importante, veuillez reessayer.":
    "The price has changed since this was proposed (now {{p0}}): the change is too large, please try again.",
  "Le produit ne sera plus en vente": "The product will no longer be on sale",
  "Le produit sera en vente": "The product will be on sale",
  "Mouvement de stock : {{p0}}": "Stock movement: {{p0}}",
  "Nouveau code promo {{p0}} : {{p1}}": "New promo code {{p0}}: {{p1}}",
  "Nouveau groupe d'options {{p0}}": "New option group {{p0}}",
  "Nouveau prix : {{p0}}": "New price: {{p0}}",
  "Nouveau produit {{p0}} à {{p1}}": "New product {{p0}} at {{p1}}",
  "Introuvable dans cet établissement": "Not found in this restaurant",
  "Nouvelle catégorie {{p0}}": "New category {{p0}}",
  "Nouvelle offre {{p0}} : {{p1}}": "New offer {{p0}}: {{p1}}",
  "Nouvelle offre {{p0}} sur toute la carte : {{p1}}": "New offer {{p0}} on the whole menu: {{p1}}",
  "Nouvelle option {{p0}} à {{p1}}": "New option {{p0}} at {{p1}}",
  "Nouvelle suggestion {{p0}}": "New suggestion {{p0}}",
  "Ouvrir l'assistant VARNO IA": "Open the VARNO AI assistant",
  "Posez une question sur votre stock, ex : « Quels produits sont proches de la rupture ? »":
    "Ask about your stock, e.g. “Which products are about to run out?”",
  "Posez une question sur vos commandes passées, ex : « Combien de commandes hier midi ? »":
    "Ask about past orders, e.g. “How many orders yesterday at lunch?”",
  "Posez une question sur vos statistiques, ex : « Quels sont mes produits les plus vendus ce mois ? »":
    "Ask about your statistics, e.g. “What sold best this month?”",
  "Posez une question sur votre menu, ex : « Quels produits se vendent le moins ? »":
    "Ask about your menu, e.g. “Which products sell least?”",
  "Posez une question sur vos clients, ex : « Qui sont mes meilleurs clients ce mois-ci ? »":
    "Ask about your customers, e.g. “Who are my best customers this month?”",
  "Posez une question sur vos moyens de paiement, ex : « Quelle part du CA est payée en carte ? »":
    "Ask about your means of payment, e.g. “What share of revenue is paid by card?”",
  "Posez une question sur vos ventes, ex : « Comment se sont passées mes ventes cette semaine ? »":
    "Ask about your sales, e.g. “How did sales go this week?”",
  "Produit introuvable — il a peut-etre ete supprime depuis la proposition.":
    "Product not found: it may have been deleted since this was proposed.",
  "Tout appliquer ({{p0}})": "Apply all ({{p0}})",
  "Trop de questions posees a l'assistant IA. Reessayez dans quelques minutes.":
    "Too many questions for the AI assistant. Try again in a few minutes.",
  "Une remise ne dépasse pas 100 %.": "A discount is 100% at most.",
  "VARNO Assistant IA": "VARNO AI assistant",
  "Votre question...": "Your question...",
  "ecran d'accueil de la caisse": "home screen of the till",
  "ecran d'edition du menu": "menu editor",
  "ecran d'historique des commandes": "order history",
  "ecran de gestion du stock": "stock screen",
  "ecran de prise de commande manuelle": "register",
  "ecran des clients et de la fidélité": "customers and loyalty",
  "ecran des paramètres": "settings",
  "ecran des rapports de caisse": "cash reports",
  "ecran des statistiques": "statistics",
  "{{p0}} actions appliquées": "{{p0}} actions applied",
  "{{p0}} sur {{p1}} appliquées, {{p2}} en erreur": "{{p0}} of {{p1}} applied, {{p2}} failed",
};
