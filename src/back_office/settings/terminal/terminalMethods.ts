import { tr } from "@/i18n";
import type { OfferedTpeProvider, TpeProviderType } from "@/payments/terminal/tpeConfig";

export type SumupMode = "android_payment_switch" | "cloud";
type Support = "ready" | "partial" | "planned" | "external";
type Family = "cloud" | "sdk" | "gateway" | "external";

/** One way to take cards. */
export interface TerminalMethod {
  id: string;
  provider: TpeProviderType;
  sumupMode?: SumupMode;
  family: Family;
  /** Listed only where the server has it. */
  localOnly?: boolean;
  title: string;
  subtitle: string;
  support: Support;
  requirements: readonly string[];
  notes: string;
}

export const TPE_FAMILIES = (): ReadonlyArray<{ id: Family; title: string }> => [
  { id: "cloud", title: tr("Cloud officiel") },
  { id: "sdk", title: tr("Android / SDK") },
  { id: "gateway", title: tr("Banque / passerelle") },
  { id: "external", title: tr("Externe") },
];

export const TPE_SUPPORT_LABELS = (): Readonly<
  Record<Support, { label: string; tone: "success" | "warning" | "neutral" }>
> => ({
  ready: { label: tr("Fonctionne bien"), tone: "success" },
  external: { label: tr("Disponible"), tone: "success" },
  partial: { label: tr("Version limitee"), tone: "warning" },
  planned: { label: tr("Bientot disponible"), tone: "neutral" },
});

/** Asked for when shown, so that the texts follow the language. */
export const TPE_METHODS = (): readonly TerminalMethod[] => [
  {
    id: "simulator",
    provider: "simulator",
    family: "external",
    localOnly: true,
    title: tr("TPE simulé (local)"),
    subtitle: tr("Pour les essais sans terminal : paiement accepté après 2 s, refusé si le montant finit par ,66."),
    support: "ready",
    requirements: [tr("Serveur local lancé avec TPE_SIMULATOR=true")],
    notes: tr("N’existe jamais en production."),
  },
  {
    id: "manual",
    provider: "manual",
    family: "external",
    title: tr("TPE externe / manuel"),
    subtitle: tr("Le caissier encaisse sur le terminal bancaire puis confirme dans VARNO."),
    support: "external",
    requirements: [tr("Aucun compte API"), tr("Confirmation manuelle du paiement")],
    notes: tr("Solution de secours compatible avec tous les TPE, sans pilotage automatique."),
  },
  {
    id: "stripe-server",
    provider: "stripe",
    family: "cloud",
    title: tr("Stripe Terminal"),
    subtitle: tr("Paiement piloté par le backend sur lecteur Stripe connecté."),
    support: "ready",
    requirements: [tr("Secret key Stripe"), tr("Location ID"), tr("Reader ID / Terminal ID")],
    notes: tr("Adapté aux smart readers Stripe. Le lecteur doit être enregistré et en ligne."),
  },
  {
    id: "sumup-cloud",
    provider: "sumup",
    sumupMode: "cloud",
    family: "cloud",
    title: tr("SumUp Solo Cloud API"),
    subtitle: tr("La caisse envoie le montant au Solo via le cloud SumUp."),
    support: "ready",
    requirements: [tr("API key SumUp"), tr("Merchant code"), tr("Reader ID Solo"), tr("Affiliate Key")],
    notes: tr("Meilleur choix SumUp pour web, desktop et tablette sans dépendre du Bluetooth."),
  },
  {
    id: "sumup-android",
    provider: "sumup",
    sumupMode: "android_payment_switch",
    family: "sdk",
    title: tr("SumUp Android Payment Switch"),
    subtitle: tr("VARNO ouvre l'application SumUp installée sur la tablette Android."),
    support: "partial",
    requirements: [
      tr("APK Android VARNO"),
      tr("App SumUp installée"),
      tr("Lecteur appairé dans SumUp"),
      tr("Affiliate Key"),
    ],
    notes: tr("Fonctionne comme bascule vers SumUp. Le retour est vérifié avec la référence de commande."),
  },
  {
    id: "adyen-cloud",
    provider: "adyen",
    family: "cloud",
    title: tr("Adyen Cloud Device API"),
    subtitle: tr("Pilotage cloud des terminaux Adyen par merchant account et device ID."),
    support: "planned",
    requirements: [tr("API key Cloud Device API"), tr("Merchant Account"), tr("POIID / device ID"), tr("Sale ID")],
    notes: tr("Pas encore utilisable en service : garde un autre moyen d'encaisser les cartes."),
  },
  {
    id: "zettle-sdk",
    provider: "zettle",
    family: "sdk",
    title: tr("Zettle / PayPal SDK"),
    subtitle: tr("Encaissement carte via SDK mobile Zettle dans une app Android/iOS."),
    support: "planned",
    requirements: [tr("Client ID"), tr("Client Secret"), tr("SDK mobile officiel"), tr("Validation terrain")],
    notes: tr("VARNO ne pilote pas encore de lecteur Zettle : garde un autre moyen d'encaisser les cartes."),
  },
  {
    id: "worldline-cloud",
    provider: "worldline",
    family: "gateway",
    title: tr("Worldline / Ingenico"),
    subtitle: tr("Connexion via API cloud Worldline, TIM ou middleware bancaire."),
    support: "partial",
    requirements: [
      tr("Contrat intégrateur"),
      tr("Base URL passerelle ou Cloud API"),
      tr("Token / clé API"),
      tr("Webhooks si cloud"),
    ],
    notes: tr("Passe par une passerelle REST compatible, pas par un driver bancaire universel."),
  },
  {
    id: "generic-gateway",
    provider: "generic",
    family: "gateway",
    title: tr("Passerelle REST personnalisée"),
    subtitle: tr("Pour Nepting, banque, intégrateur local ou middleware certifié."),
    support: "partial",
    requirements: [
      tr("Endpoint /payment"),
      tr("Endpoint /refund"),
      tr("Endpoint /health"),
      tr("Format compatible VARNO"),
    ],
    notes: tr("À utiliser quand le fournisseur expose déjà une API serveur ou locale autour du TPE."),
  },
];

export function findTerminalMethod(provider: TpeProviderType, sumupMode: SumupMode): TerminalMethod {
  const methods = TPE_METHODS();
  const found =
    methods.find((method) => method.provider === provider && (method.sumupMode ?? sumupMode) === sumupMode) ??
    methods[0];

  if (!found) throw new Error("There is no terminal method");
  return found;
}

/** Whether this server can take a card that way. A card keyed in by hand needs nobody. */
export function isMethodOffered(
  { provider, sumupMode }: TerminalMethod,
  offered: readonly OfferedTpeProvider[],
): boolean {
  if (provider === "manual") return true;
  const hasMode = ({ modes }: OfferedTpeProvider) => !modes || !sumupMode || modes.includes(sumupMode);
  return offered.some((each) => each.type === provider && hasMode(each));
}
