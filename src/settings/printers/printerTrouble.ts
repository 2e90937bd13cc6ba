import { readPrinterAddress } from "@/core/platform/printerAddress";
import { readablePrinterText } from "@/core/platform/printerText";
import { tr } from "@/i18n";

export const PRINTING_UNAVAILABLE_IN_BROWSER =
  "Impression indisponible dans le navigateur web. Utilise l'application caisse installee sur l'ordinateur ou la tablette pour connecter et tester une imprimante.";

export interface PrinterTrouble {
  /** A known connection problem: its message is all that anybody needs. */
  expected: boolean;
  message: string;
}

const isUnreachable = (text: string) => /EHOSTUNREACH|No route to host|ENETUNREACH/i.test(text);
const isRefused = (text: string) => /ECONNREFUSED|Connection refused/i.test(text);
const isConnectionFailure = (text: string) =>
  isUnreachable(text) || isRefused(text) || /ETIMEDOUT|timed out|Timeout|failed to connect/i.test(text);

const hostOf = (path: string) => /^tcp:\/\/([^:/]+)(?::\d+)?$/i.exec(readPrinterAddress(path).address.trim())?.[1];

/** The first three numbers of an address, which a restaurant's devices share. */
const networkOf = (host: string) => /^(\d+\.\d+\.\d+)\.\d+$/.exec(host)?.[1];

/** Says in a person's words why a printer does not answer, and what to look at. */
export function explainPrinterError(path: string, error: unknown): PrinterTrouble {
  const text = error instanceof Error ? error.message : String(error ?? "");
  if (!isConnectionFailure(text))
    return { expected: false, message: readablePrinterText(text) || "Test imprimante impossible" };

  const host = hostOf(path);
  const own = /from \/(\d+\.\d+\.\d+\.\d+)/.exec(text)?.[1];

  const explain = () => {
    if (!host)
      return tr(
        "Imprimante injoignable. Verifie le branchement, l'appairage Bluetooth/USB ou la connexion au reseau local.",
      );

    if (isUnreachable(text) && own && networkOf(host) !== networkOf(own)) {
      return tr(
        'L\'imprimante {{p0}} n\'est pas jointe depuis la caisse ({{p1}}). Les deux appareils doivent etre sur le meme reseau Wi-Fi, et ce reseau doit autoriser les appareils a se joindre entre eux (pas de "Wi-Fi invite" ou "isolation client" cote routeur).',
        { p0: host, p1: own },
      );
    }

    if (isUnreachable(text))
      return tr(
        "L'imprimante {{p0}} n'est pas jointe depuis cette caisse. Verifie que les deux appareils sont sur le meme reseau Wi-Fi et que le routeur n'isole pas les appareils entre eux.",
        { p0: host },
      );
    if (isRefused(text))
      return tr(
        "L'imprimante {{p0}} repond mais refuse la connexion. Verifie dans ses reglages que le mode impression reseau (ESC/POS) est bien active.",
        { p0: host },
      );

    return tr(
      "Impossible de joindre l'imprimante {{p0}}. Verifie qu'elle est allumee, connectee au Wi-Fi, et que son adresse n'a pas change.",
      { p0: host },
    );
  };

  return { expected: true, message: explain() };
}
