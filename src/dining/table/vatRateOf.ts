import { catalogStore } from "@/register/catalog/catalogStore";

/** The VAT of a product as the menu has it. */
export const vatRateOf = (productId: string): number | null | undefined =>
  catalogStore.getState().menuItemById.get(productId)?.vatRate;
