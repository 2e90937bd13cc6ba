/*
 * Turns the list of sections into the grouped navigation of the sidebar and narrows it to what a
 * query finds. The groups hold only ids, which are looked up in the sections passed in, so a
 * section that the caller left out cannot appear here. A query is compared with the label, the
 * description and the extra keywords of each section.
 */
import { textFinder } from "@/core/lib/text";
import { tr } from "@/i18n";
import type { SettingsEntry, SettingsSectionId } from "./sections";

/**
 * An empty title means a group without a heading; the order of the ids is the order on screen.
 */
interface NavGroup {
  title: string;
  ids: readonly SettingsSectionId[];
}

/**
 * A function, so that the titles are translated at each call and follow the language. A section
 * listed in no group, as "groupes" is, stays out of both the navigation and the search, even when
 * the person may see it.
 */
export const SETTINGS_NAV_GROUPS = (): readonly NavGroup[] => [
  { title: "", ids: ["caisse", "appareils", "impression", "zones", "suivi"] },
  { title: tr("Modules"), ids: ["ventes", "menu", "fidelite", "statistiques", "equipe", "borne", "tables"] },
  { title: tr("Intégrations"), ids: ["integrations", "livraison", "paiement", "comptabilite", "reservation"] },
  { title: "", ids: ["systeme", "aide"] },
];

/** Reached from other sections, and found by whoever looks for them. */
const SEARCH_ONLY: NavGroup = { title: "", ids: ["etablissement", "langue"] };

/** Words that people type and that stand on no label. */
export const SETTINGS_SEARCH_KEYWORDS: Readonly<Partial<Record<SettingsSectionId, string>>> = {
  caisse:
    "tiroir clavier thème apparence mode sombre clair son poste affichage tuiles écran client pourboire formation",
  etablissement: "siret tva adresse horaires ouverture fermeture coordonnées nom devise monnaie fuseau horaire",
  appareils: "imprimante tpe terminal borne kds écran réseau matériel",
  impression: "ticket reçu numérotation logo pied de page bon cuisine étiquette tiroir",
  suivi: "kds cds cuisine écran retard alerte son salle commande prête",
  zones: "cuisine bar desserts routage poste imprimante bon",
  ventes: "modes de service sur place emporter livraison marge remise",
  menu: "tva taux produit prix catalogue allergènes",
  fidelite: "points tampons récompenses cashback groupe police vtc remise clients",
  statistiques: "rapport e-mail marge alertes ia assistant",
  equipe: "employé caissier pin mot de passe rôles droits",
  borne: "borne kiosk attract écran veille",
  tables: "plan qr salle réservation",
  integrations: "uber eats deliveroo just eat plateformes comptabilité",
  paiement: "tpe stripe carte sumup terminal espèces ticket restaurant",
  livraison: "uber eats deliveroo livreur zones frais",
  reservation: "thefork zenchef google réserver réservation salle",
  comptabilite: "fec export période clôture z fiscal nf525",
  systeme: "sauvegarde version diagnostic données",
  aide: "assistant documentation support à propos",
  langue: "français anglais arabe espagnol traduction",
};

/** The navigation: groups of the sections that match, without the groups that are left empty. */
export function searchSettingsSections(
  sections: readonly SettingsEntry[],
  query: string,
): Array<{ title: string; items: SettingsEntry[] }> {
  // The tests hold it to ignoring outer spaces, case and accents: " SIRET " finds "siret", and
  // "recu" finds "reçu".
  const isFound = textFinder(query.trim());
  // The keywords go through tr as one whole text per section, so in another language the
  // translated list is searched instead of the French one.
  const matches = ({ id, label, description }: SettingsEntry) =>
    isFound(`${label} ${description} ${tr(SETTINGS_SEARCH_KEYWORDS[id] ?? "")}`);
  // The search-only group joins for a query that is more than spaces; plain navigation leaves it
  // out.
  const groups = query.trim() ? [...SETTINGS_NAV_GROUPS(), SEARCH_ONLY] : SETTINGS_NAV_GROUPS();

  // Walking the ids rather than the sections lets the group decide the order. An id that is absent
  // or does not match adds nothing, and a group left with no items is dropped: "uber" keeps only
  // the group with integrations and livraison.
  return groups
    .map(({ title, ids }) => ({
      title,
      items: ids.flatMap((id) => sections.filter((section) => section.id === id && matches(section))),
    }))
    .filter(({ items }) => items.length > 0);
}
