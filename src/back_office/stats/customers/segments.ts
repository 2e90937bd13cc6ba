import { tr } from "@/i18n";
import { CHART_COLORS } from "../charts/colors";
import type { CustomerSegmentId } from "../data/statsService";

interface CustomerSegment {
  id: CustomerSegmentId;
  name: string;
  caption: string;
  color: string;
  /** Tells the line without its colour. */
  dash: string;
}

export const customerSegments = (): readonly CustomerSegment[] => [
  { id: "new", name: tr("Nouveaux"), caption: tr("1 commande"), color: CHART_COLORS.info, dash: "" },
  { id: "occasional", name: tr("Occasionnels"), caption: tr("2 commandes"), color: CHART_COLORS.warning, dash: "6 4" },
  {
    id: "regular",
    name: tr("Réguliers"),
    caption: tr("3 commandes et plus"),
    color: CHART_COLORS.success,
    dash: "2 3",
  },
];

export const formatKm = (km: number): string => String(km).replace(".", ",");
