import { PUBLISHER } from "@/core/product/legal";
import { tr } from "@/i18n";

/** What the help screen says. Everything is read when shown, so that it follows the language. */
export const shortcuts = (): ReadonlyArray<{ key: string; action: string }> => [
  { key: "F12", action: tr("Ouvrir le paiement") },
  { key: "F1", action: tr("Payer en especes") },
  { key: "F2", action: tr("Payer par carte") },
  { key: "F3", action: tr("Payer par terminal") },
  { key: "F4", action: tr("Paiement mixte") },
  { key: "F5", action: tr("Ticket restaurant") },
  { key: "F8", action: tr("Vider le panier") },
  { key: tr("Echap"), action: tr("Fermer la fenetre active") },
];

export const questions = (): ReadonlyArray<{ question: string; answer: string }> => [
  {
    question: tr("Comment configurer les imprimantes de tickets et de cuisine ?"),
    answer: tr(
      "Dans Réglages, ouvrez Tickets & impression, puis Imprimantes : « Rechercher les imprimantes » trouve celles du réseau et celles branchées à la caisse. Choisissez celle des tickets et imprimez un ticket test. Dans Zones de préparation, choisissez où sort le bon de chaque plat. Une imprimante réseau s'écrit avec son adresse et son port, par exemple tcp://192.168.1.50:9100.",
    ),
  },
  {
    question: tr("Comment imprimer depuis une tablette ?"),
    answer: tr(
      "Dans un navigateur, la caisse ouvre la fenêtre d'impression de l'appareil : choisissez-y votre imprimante. Les bons de cuisine s'impriment depuis le poste où la caisse est installée.",
    ),
  },
  {
    question: tr("Comment rembourser un client ou créer un avoir ?"),
    answer: tr(
      "Ouvrez l'Historique et touchez la commande. Cochez les articles concernés, ou aucun pour toute la commande, puis touchez « Rembourser la commande » ou « Emettre un avoir ». Le ticket d'origine reste conservé.",
    ),
  },
  {
    question: tr("Comment clôturer la caisse ?"),
    answer: tr(
      "Touchez « Cloture » en haut de l'écran, comptez le tiroir et saisissez le montant. La clôture Z arrête les ventes de la caisse et affiche son rapport, que vous pouvez imprimer ; elle ne peut pas être annulée.",
    ),
  },
  {
    question: tr("Comment importer le menu depuis un fichier CSV ?"),
    answer: tr(
      "Ouvrez Menu, puis « CSV ». Le fichier contient une ligne par article, avec les colonnes categorie, nom, description, prix et tva. Un aperçu vous montre ce qui sera créé avant de valider.",
    ),
  },
  {
    question: tr("A quoi sert le mode formation ?"),
    answer: tr(
      "Il permet de s'entraîner sans enregistrer de vraie vente. Activez-le dans Réglages, sous Général ; « FORMATION » s'affiche en haut de l'écran tant qu'il est actif.",
    ),
  },
  {
    question: tr("Ou trouver le QR code du click and collect ?"),
    answer: tr(
      "Ouvrez Réglages, puis Tables & QR, et touchez « Click & Collect ». Téléchargez le code à poser au comptoir ou en vitrine.",
    ),
  },
];

export const ticketKinds = (): ReadonlyArray<{ label: string; description: string }> => [
  { label: tr("Detail"), description: tr("Ticket complet avec articles, TVA, total — pour le client") },
  { label: tr("Simplifie"), description: tr("Preuve de paiement rapide — total + mode de paiement") },
  { label: tr("Bon cuisine"), description: tr("Articles + notes pour la cuisine — pas de prix") },
  { label: tr("Addition"), description: tr("Resume de la table — pour presenter au client") },
];

export const fiscalCompliance = (): string =>
  tr(
    "Ce logiciel répond aux exigences françaises d'inaltérabilité, de sécurisation, de conservation et d'archivage des données de vente en vue du contrôle de l'administration fiscale (article 286, I-3° bis du Code général des impôts), par une chaîne d'empreintes SHA-256, une numérotation fiscale continue, des clôtures journalières, mensuelles et annuelles et l'export comptable FEC.",
  );

export const legalBlocks = (): ReadonlyArray<{ title: string; body: string; contact?: string }> => [
  {
    title: tr("Editeur"),
    body: tr("VARNO est un logiciel de caisse pour restaurants."),
    contact: PUBLISHER.supportEmail,
  },
  {
    title: tr("Conditions Generales de Vente"),
    body: tr(
      "Le logiciel est fourni par abonnement. L'abonnement donne accès à la caisse, à ses mises à jour et au support pendant sa durée ; les conditions complètes, avec les prix et les modalités de résiliation, sont celles acceptées à la souscription.",
    ),
  },
  {
    title: tr("Politique de confidentialite (RGPD)"),
    body: tr(
      "Les données recueillies par le logiciel (commandes, clients, paiements) sont conservées sur le serveur ou la base de données du restaurant. Rien n'est transmis à l'éditeur, sauf pour une demande d'assistance technique. L'e-mail d'un client sert uniquement à lui envoyer son ticket. Chacun dispose d'un droit d'accès, de rectification et de suppression de ses données. Contact : {{p0}}",
      { p0: PUBLISHER.privacyEmail },
    ),
  },
  {
    title: tr("Conservation des donnees"),
    body: tr(
      "Les données de paiement sont conservées 6 ans, comme l'impose la loi fiscale française (article L102 B du Livre des procédures fiscales). Les commandes archivées ne peuvent être ni modifiées ni supprimées.",
    ),
  },
];
