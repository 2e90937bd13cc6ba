import { getClient } from "@/core/http/client";
import { failedAnswer } from "@/core/http/failures";
import { asRecord } from "@/core/lib/json";

/** The id of the product with this barcode; null when the restaurant sells none. */
export async function lookupBarcodeProduct(code: string): Promise<string | null> {
  try {
    const { data } = await getClient().get(`/api/admin/stock/barcode/${encodeURIComponent(code)}`);
    const { id } = asRecord(asRecord(data).product);
    return typeof id === "string" ? id : null;
  } catch (error) {
    if (failedAnswer(error).status === 404) return null;
    throw error;
  }
}
