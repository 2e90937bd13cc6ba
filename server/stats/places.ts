/** Where the postal codes around the demo restaurants lie. A code that is not here has no place on the map. */
const PLACES: Readonly<Record<string, readonly [city: string, lat: number, lng: number]>> = {
  "69001": ["Lyon", 45.7699, 4.8292],
  "69002": ["Lyon", 45.7538, 4.8272],
  "69003": ["Lyon", 45.7565, 4.8652],
  "69004": ["Lyon", 45.7787, 4.8264],
  "69005": ["Lyon", 45.7566, 4.8012],
  "69006": ["Lyon", 45.7708, 4.8519],
  "69007": ["Lyon", 45.7338, 4.8407],
  "69008": ["Lyon", 45.7353, 4.8707],
  "69009": ["Lyon", 45.7814, 4.8075],
  "69100": ["Villeurbanne", 45.7719, 4.8902],
  "69300": ["Caluire-et-Cuire", 45.7957, 4.8426],
};

export interface Place {
  city: string;
  lat: number;
  lng: number;
}

/**
 * A postal code missing from `PLACES` falls back to an empty list, whose three parts are
 * undefined, so the answer is null.
 */
export function placeOf(postalCode: string): Place | null {
  const [city, lat, lng] = PLACES[postalCode] ?? [];
  return city === undefined || lat === undefined || lng === undefined ? null : { city, lat, lng };
}

const KM_A_DEGREE = 111.32;

/**
 * Treats the ground as flat: a degree of longitude is shortened by the cosine of `a`'s latitude.
 * From 69001 to 69002 that is 1.79 km north and 0.16 km east, so 1.8 after rounding to a tenth.
 */
export function distanceKm(a: Place, b: Place): number {
  const north = (a.lat - b.lat) * KM_A_DEGREE;
  const east = (a.lng - b.lng) * KM_A_DEGREE * Math.cos((a.lat * Math.PI) / 180);
  return Math.round(Math.hypot(north, east) * 10) / 10;
}
