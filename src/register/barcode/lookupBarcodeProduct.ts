import axios from "axios";
import { getClient } from "@/core/http/client";
import { asRecord } from "@/core/lib/json";

/** The id of the product with this barcode; null when the restaurant sells none. */
export async function lookupBarcodeProduct(code: string): Promise<string | null> {
  try {
    const { data } = await getClient().get(`/api/admin/stock/barcode/${encodeURIComponent(code)}`);
    const { id } = asRecord(asRecord(data).product);
    return typeof id === "string" ? id : null;
  } catch (error) {
    if (axios.isAxiosError(error) && error.response?.status === 404) return null;
    throw error;
  }
}
