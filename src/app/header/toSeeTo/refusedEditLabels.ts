import type { KeptMutation } from "@/core/adminQueue/keptMutations";
import { asRecord, asText } from "@/core/lib/json";
import { tr } from "@/i18n";

/** What an edit was about, by the family of its path. The first match counts. */
const SUBJECTS: ReadonlyArray<readonly [RegExp, () => string]> = [
  [/\/cash\//, () => tr("Mouvement de caisse")],
  [/\/(?:kds|orders)\//, () => tr("Commande en cuisine")],
  [/\/floor\//, () => tr("Plan de salle")],
  [/\/reservations/, () => tr("Réservation")],
  [/\/stock/, () => tr("Stock")],
  [/\/categories/, () => tr("Catégorie")],
  [/\/products/, () => tr("Article")],
  [/\/option/, () => tr("Option")],
  [/\/(?:menus|daily-specials)/, () => tr("Menu")],
];

const ACTIONS: Readonly<Record<KeptMutation["method"], () => string>> = {
  post: () => tr("Ajout"),
  put: () => tr("Modification"),
  patch: () => tr("Modification"),
  delete: () => tr("Suppression"),
};

/** An edit in words that whoever made it recognises. */
export function describeRefusedEdit({ method, path, data }: KeptMutation): {
  title: string;
  detail: string | undefined;
} {
  const subject = SUBJECTS.find(([family]) => family.test(path))?.[1]() ?? tr("Réglage");
  const { name, reason, customerName } = asRecord(data);
  return { title: `${subject} · ${ACTIONS[method]()}`, detail: asText(name) || asText(customerName) || asText(reason) };
}
