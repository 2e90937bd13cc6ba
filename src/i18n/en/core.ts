/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const coreTexts = {
  "Coffre securise indisponible : la session sera redemandee au redemarrage.": "Secure storage unavailable: you will be asked to sign in again after a restart.",
  "Delai depasse : verifiez le resultat avant de recommencer": "Timed out: check the result before trying again",
  "Session serveur a verifier. La caisse reste ouverte en mode hors ligne.": "Server session to be checked. The register stays open in offline mode.",
  "Session expirée : terminez ou videz le panier, puis reconnectez-vous.": "Session expired: finish or empty the cart, then sign in again.",
  "Serveur sature (trop de requetes). Nouvel essai automatique dans quelques secondes.": "Server busy (too many requests). Trying again in a few seconds.",
  "Commande prete": "Order ready",
  "Commande {{p0}} prete a servir": "Order {{p0}} ready to serve",
  "Mise a jour disponible": "Update available",
  "Version {{p0}} disponible. Ouvrez VARNO pour l installer.": "Version {{p0}} is available. Open VARNO to install it.",
  "Mise a jour VARNO": "VARNO update",
  "La version {{p0}} est prete a installer.": "Version {{p0}} is ready to install.",
} as const satisfies Record<string, string>;
