/** French text → English text. Same placeholders, same spaces at both ends, € left in place. */
export const printingTexts = {
  "Aucune imprimante connectee": "No printer connected",
  "Aucune imprimante n'est configuree pour cette caisse. Lance une detection automatique pour trouver les imprimantes disponibles, puis choisis leur role.": "No printer is set up for this register. Run an automatic search to find the available printers, then choose their role.",
  "Detection automatique": "Automatic search",
  "Detection en cours...": "Searching...",
  "Aucune imprimante trouvee lors de la detection.": "The search found no printer.",
  "La detection des imprimantes a echoue.": "The printer search failed.",
  "Aucune imprimante detectee. Verifie les branchements ou le reseau, puis relance la detection.": "No printer found. Check the cables or the network, then search again.",
  "Imprimante caisse / ticket client": "Register printer / customer receipt",
  "Imprimante cuisine": "Kitchen printer",
  "Ne plus me le rappeler": "Don't remind me again",
  Passer: "Skip",
} as const satisfies Record<string, string>;
