import { tr } from "@/i18n";

interface Scan {
  networkPrinterCount: number;
  networks: readonly string[];
  deep: boolean;
  target: string;
}

/** What to do when a search finds nothing on the network; null when it did. */
export function scanNoticeText({ networkPrinterCount, networks, deep, target }: Scan): string | null {
  if (networkPrinterCount > 0) return null;

  if (target.trim()) {
    return tr(
      "Rien ne répond à {{p0}} sur les ports 9100 et 9200. Vérifie l'adresse (page de test de l'imprimante : FEED appuyé à l'allumage) et que cet ordinateur est sur le même réseau.",
      { p0: target.trim() },
    );
  }

  const where = { p0: networks.join(", ") || tr("ce réseau") };

  return deep
    ? tr(
        "Aucune imprimante réseau trouvée sur {{p0}}, ni sur les réseaux voisins et les plages courantes. Connecte cet ordinateur au même réseau que l'imprimante (câble ou Wi-Fi principal), ou saisis son adresse.",
        where,
      )
    : tr(
        "Aucune imprimante réseau trouvée sur {{p0}}. Si elle est branchée en câble sur un autre réseau, essaie le scan approfondi, connecte cet ordinateur au même réseau, ou saisis son adresse.",
        where,
      );
}
