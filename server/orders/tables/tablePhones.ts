import { asList, asRecord, asText, isRecord } from "@/core/lib/json";
import { phoneDigits } from "../../model";

type Fields = Record<string, unknown>;

/**
 * The phone numbers of guests in a table as tills keep it: its customer's, and those of everybody who has paid a part
 * with points.
 */

const customerOf = (session: Fields): Fields | undefined => (isRecord(session.customer) ? session.customer : undefined);

export const phoneIn = (session: Fields): string | undefined => asText(customerOf(session)?.phone);

/** Somebody without a name is called by their number. */
function unnamed({ phone, name, ...rest }: Fields): Fields {
  if (name === undefined) return rest;
  const isNumber = typeof name === "string" && typeof phone === "string" && phoneDigits(name) === phoneDigits(phone);
  return { ...rest, name: isNumber ? "Client" : name };
}

/**
 * The table without its guests' phone numbers. The key of a loyalty share contains the number, so the share is then
 * known by its id alone.
 */
export function withoutPhones(session: Fields): Fields {
  const customer = customerOf(session);
  const { loyaltyShares, payments, guestPart, session: more } = session;

  return {
    ...session,
    ...(customer ? { customer: unnamed(customer) } : {}),
    ...(loyaltyShares
      ? {
          loyaltyShares: asList(loyaltyShares)
            .map(asRecord)
            .map((share) => ({ ...unnamed(share), phone: "", shareKey: share.id })),
        }
      : {}),
    ...(payments
      ? {
          payments: asList(payments)
            .map(asRecord)
            .map((entry) =>
              isRecord(entry.loyalty) ? { ...entry, loyalty: { ...unnamed(entry.loyalty), phone: "" } } : entry,
            ),
        }
      : {}),
    // Points go by the number: without it nobody can use them.
    ...(isRecord(guestPart) ? { guestPart: { ...guestPart, payer: null, redeem: null } } : {}),
    // What a till did at a table after it had lost it (`rest`) contains a part of such a table.
    ...(isRecord(more) ? { session: withoutPhones(more) } : {}),
  };
}

/** The customer with their number again, for who may see it. */
export function withPhone(session: Fields, phone: string | undefined): Fields {
  const customer = customerOf(session);
  return customer && phone && !customer.phone ? { ...session, customer: { ...customer, phone } } : session;
}
