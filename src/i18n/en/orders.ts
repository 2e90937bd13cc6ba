/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const ordersTexts = {
  "Envoyé en cuisine": "Sent to the kitchen",
  "Commande servie": "Order served",
  "Commande prête": "Order ready",
  "Erreur lors du rejet": "The payment could not be rejected",
  "Paiement rejete — commande annulee": "Payment rejected — order cancelled",
  "Erreur lors de l'annulation": "The order could not be cancelled",
  "Commande annulée": "Order cancelled",
  "Erreur lors de la mise à jour": "The update failed",
  "Commande finalisee — retour interdit (NF525)": "Order finalised — it cannot go back (NF525)",
  "Retour a \"En preparation\"": "Back to \"Preparing\"",
  "Erreur retour statut": "The order could not be moved back",
  "Erreur lors de l'envoi en cuisine": "Sending to the kitchen failed",
  "Article envoyé en cuisine": "Item sent to the kitchen",
  "Article envoyé en cuisine — synchronisation en attente": "Item sent to the kitchen — waiting to synchronise",
  "Bon cuisine non imprime pour {{p0}} : {{p1}}": "Kitchen ticket not printed for {{p0}}: {{p1}}",
} as const satisfies Record<string, string>;
