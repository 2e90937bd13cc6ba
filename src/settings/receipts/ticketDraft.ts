import type { RestaurantInfo } from "@/core/session/user";
import { tr } from "@/i18n";
import type { ReceiptCustomization } from "./layouts";

/** What the ticket settings edit of the restaurant. */
export type RestaurantInfoForm = Pick<RestaurantInfo, "name" | "address" | "phone" | "siret" | "tvaNumber">;

export const restaurantInfoForm = (info: RestaurantInfo | null | undefined): RestaurantInfoForm => ({
  name: info?.name ?? "",
  address: info?.address ?? "",
  phone: info?.phone ?? "",
  siret: info?.siret ?? null,
  tvaNumber: info?.tvaNumber ?? null,
});

export function mergeRestaurantInfo(form: RestaurantInfoForm, patch: Partial<RestaurantInfoForm>): RestaurantInfoForm {
  const merged = { ...form, ...patch };
  if ("siret" in patch) merged.siret = patch.siret?.trim() || null;
  if ("tvaNumber" in patch) merged.tvaNumber = patch.tvaNumber?.trim() || null;
  return merged;
}

export const mergeReceiptDraft = (layout: ReceiptCustomization, patch: Partial<ReceiptCustomization>): ReceiptCustomization => ({ ...layout, ...patch });

const MAX_LOGO_BYTES = 4 * 1024 * 1024;

/** Why a file cannot become the receipt's logo; null when it can. */
export function logoFileProblem(file: Pick<File, "type" | "size"> | null | undefined): string | null {
  if (!file) return null;
  if (!file.type.startsWith("image/")) return tr("Format image non supporte.");
  return file.size > MAX_LOGO_BYTES ? tr("Image trop lourde. Maximum 4 Mo.") : null;
}
