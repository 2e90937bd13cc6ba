import { useCustomerApiClient } from "@/customers/client/customerApiClient";
import { customerTranslate } from "@/customers/i18n";
import { lookupLoyaltyAccount, listLoyaltyTransactions, seeLoyaltyBalance } from "@/customers/loyaltyService";
import type { Customer } from "@/customers/records";
import { ErrorRetry } from "@/ui/kit";
import { loadFailureText } from "@/ui/page/loadFailureText";
import { useLoaded } from "@/ui/page/useLoaded";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { LoyaltyAccountPanel } from "./LoyaltyAccountPanel";

interface LoyaltyTabProps {
  customer: Customer;
  restaurantId: string;
  canAdjust: boolean;
}

/** The balance that belongs to the customer's number. */
export function LoyaltyTab({ customer: { name, phone }, restaurantId, canAdjust }: LoyaltyTabProps) {
  const client = useCustomerApiClient();
  const account = useLoaded(`account ${phone}`, async () => {
    const found = phone ? await lookupLoyaltyAccount(client, restaurantId, phone) : null;
    if (found?.id) seeLoyaltyBalance(found);
    return found;
  });
  const accountId = account.value?.id;
  const transactions = useLoaded(`transactions ${accountId}`, async () =>
    accountId ? listLoyaltyTransactions(client, accountId) : [],
  );

  if (!phone)
    return (
      <p className="text-muted">
        {customerTranslate("Ce client n'a pas de numero de telephone renseigne — la fidelite est liee au telephone.")}
      </p>
    );
  if (account.value === undefined)
    return account.error ? (
      <ErrorRetry message={loadFailureText(account.error)} onRetry={account.reload} />
    ) : (
      <PlaceholderRows count={3} />
    );
  if (!account.value?.id)
    return <p className="text-muted">{customerTranslate("Aucun compte fidelite pour ce client.")}</p>;

  return (
    <LoyaltyAccountPanel
      account={account.value}
      transactions={transactions}
      accountLabel={name || phone}
      canAdjust={canAdjust}
      onAdjusted={(result) => {
        account.change((current) => current && { ...current, ...result.account });
        transactions.change((entries) => [result.transaction, ...entries]);
      }}
      onAdjustClosed={() => {
        account.reload();
        transactions.reload();
      }}
    />
  );
}
