import { tr } from "@/i18n";
import { printErrorText } from "@/printing/service/printResult";

export interface PrintErrorDiagnosis {
  message: string;
  category: "unknown" | "missing-printer" | "hardware-unavailable" | "hardware-failure";
  /** Whether printing again may put a second ticket on the counter. */
  retryMayDuplicatePhysicalTicket: boolean;
  explanation: string;
}

const unknownText = () => tr("Erreur impression inconnue");

/** The first that matches decides. */
const CATEGORIES: ReadonlyArray<readonly [category: PrintErrorDiagnosis["category"], pattern: RegExp]> = [
  ["missing-printer", /aucune imprimante|no printer|imprimante .*configuree|printer.*(?:configured|required)/s],
  [
    "hardware-unavailable",
    /indisponible sur cette plateforme|materielle indisponible|not available on this platform|hardware.*unavailable/s,
  ],
  [
    "hardware-failure",
    /impression|printer|print|hardware|timeout|offline|econn|usb|tcp|bluetooth|esc\/pos|bon cuisine|ticket|kitchen/,
  ],
];

const explain = (category: PrintErrorDiagnosis["category"]): string =>
  ({
    "missing-printer": tr("Aucun chemin imprimante exploitable nest configure avant lenvoi hardware."),
    "hardware-unavailable": tr(
      "La plateforme ne peut pas lancer limpression materielle, donc aucun ticket physique nest cense etre sorti.",
    ),
    "hardware-failure": tr(
      "Lenvoi a pu atteindre limprimante avant que le driver ou le transport signale une erreur; un retry peut relancer le meme ticket.",
    ),
    unknown: tr(
      "Lorigine de lerreur nest pas assez precise pour exclure un succes physique deja declenche avant le retry.",
    ),
  })[category];

export function classifyPrintError(error: unknown): PrintErrorDiagnosis {
  const message = printErrorText(error, unknownText()).trim() || unknownText();
  const isUnnamed = message === "Erreur impression inconnue" || message === unknownText();
  const text = message.toLocaleLowerCase("fr");
  const category = (isUnnamed ? undefined : CATEGORIES.find(([, pattern]) => pattern.test(text))?.[0]) ?? "unknown";

  return {
    message,
    category,
    retryMayDuplicatePhysicalTicket: category === "unknown" || category === "hardware-failure",
    explanation: explain(category),
  };
}
