import type { RestaurantInfo } from "@/core/session/user";
import { tr } from "@/i18n";

/** What the ticket settings edit of the restaurant. */
export type RestaurantInfoForm = Pick<RestaurantInfo, "name" | "address" | "phone" | "siret" | "tvaNumber">;

export const restaurantInfoForm = (info: RestaurantInfo | null | undefined): RestaurantInfoForm => ({
  name: info?.name ?? "",
  address: info?.address ?? "",
  phone: info?.phone ?? "",
  siret: info?.siret ?? null,
  tvaNumber: info?.tvaNumber ?? null,
});

const MAX_LOGO_BYTES = 4 * 1024 * 1024;

/** Why a file cannot become the receipt's logo; null when it can. */
export function logoFileProblem(file: Pick<File, "type" | "size"> | null | undefined): string | null {
  if (!file) return null;
  if (!file.type.startsWith("image/")) return tr("Format image non supporte.");
  return file.size > MAX_LOGO_BYTES ? tr("Image trop lourde. Maximum 4 Mo.") : null;
}
