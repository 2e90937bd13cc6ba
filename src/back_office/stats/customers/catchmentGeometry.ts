import type { PostalCodeZone } from "../data/statsService";

export const CATCHMENT_MAP = { width: 640, height: 440, x: 320, y: 220, radius: 180 } as const;
const KM_A_DEGREE = 111.32;

export interface Disc {
  code: string;
  x: number;
  y: number;
  radius: number;
}

/** The rings around the restaurant, in kilometres, and where each postal code lies among them. */
export function placeZones(
  origin: { lat: number; lng: number },
  zones: readonly PostalCodeZone[],
): { rings: number[]; discs: Disc[] } {
  const { x, y, radius } = CATCHMENT_MAP;
  const furthest = Math.max(3, ...zones.map(({ distanceKm }) => distanceKm ?? 0));
  const scaleKm = Math.ceil(furthest / 3) * 3;
  const perKm = radius / scaleKm;
  const most = Math.max(1, ...zones.map(({ customers }) => customers));
  const discs = zones.flatMap(({ code, lat, lng, customers }) =>
    lat === null || lng === null
      ? []
      : [
          {
            code,
            x: x + (lng - origin.lng) * KM_A_DEGREE * Math.cos((origin.lat * Math.PI) / 180) * perKm,
            y: y - (lat - origin.lat) * KM_A_DEGREE * perKm,
            radius: 10 + 16 * Math.sqrt(customers / most),
          },
        ],
  );

  return { rings: [scaleKm / 3, (2 * scaleKm) / 3, scaleKm], discs };
}
