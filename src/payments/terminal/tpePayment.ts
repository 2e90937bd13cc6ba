import * as z from "zod/mini";
import { describeIssues } from "@/core/lib/validation";
import { tr } from "@/i18n";

export interface TpePaymentRequest {
  orderId: string;
  /** The number that people know the order by. */
  orderNumber: string;
  /** In cents. */
  amount: number;
  /** The till's own currency when absent. */
  currency?: string;
  /** Made once for the charge, by a caller that asks about it again after a restart. */
  requestId?: string;
  /** What a change of a paid order costs more. */
  isAdjustment?: boolean;
}

const resultSchema = z.looseObject({
  success: z.boolean(),
  // Of a refused card a server may leave them out. That is no doubt whether it was charged.
  transactionId: z._default(z.nullable(z.string()), null),
  providerPaymentId: z._default(z.nullable(z.string()), null),
  cardBrand: z.optional(z.string()),
  cardLast4: z.optional(z.string()),
  errorMessage: z.optional(z.string()),
});

/** A payment counts as taken only when it succeeded and has one of the two ids. */
export type TpePaymentResult = z.infer<typeof resultSchema>;

export const refusedPayment = (errorMessage: string): TpePaymentResult => ({
  success: false,
  transactionId: null,
  providerPaymentId: null,
  errorMessage,
});

export const transactionOf = ({ success, transactionId, providerPaymentId }: TpePaymentResult): string | undefined =>
  (success && (transactionId || providerPaymentId)) || undefined;

export function parseTpePayment(value: unknown): TpePaymentResult {
  const result = resultSchema.safeParse(value);
  if (!result.success) throw new Error(`${tr("Resultat paiement TPE")} invalide: ${describeIssues(result.error)}`);
  const { errorMessage } = result.data;
  return errorMessage ? { ...result.data, errorMessage: tr(errorMessage) } : result.data;
}
