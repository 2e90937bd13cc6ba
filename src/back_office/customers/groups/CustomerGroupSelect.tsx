import { UsersRound } from "lucide-react";
import { useId, useState } from "react";
import { useCustomerApiClient, useCustomerNotify } from "@/customers/client/customerApiClient";
import { listCustomerGroups, updateCustomer } from "@/customers/customerService";
import { customerTranslate } from "@/customers/i18n";
import type { Customer } from "@/customers/records";
import { refusalText } from "@/customers/refusalText";
import { cn, ds, ErrorRetry } from "@/ui/kit";
import { loadFailureText } from "@/ui/page/loadFailureText";
import { useLoaded } from "@/ui/page/useLoaded";

/** The group that a customer belongs to. Inactive groups are offered to nobody, but a customer's own shows. */
export function CustomerGroupSelect({
  customer,
  onUpdated,
}: {
  customer: Customer;
  onUpdated: (customer: Customer) => void;
}) {
  const client = useCustomerApiClient();
  const notify = useCustomerNotify();
  const field = useId();
  const [isSaving, setSaving] = useState(false);
  const groups = useLoaded("customer-groups", () => listCustomerGroups(client));
  const own = customer.customerGroupId;
  const known = groups.value ?? [];
  const offered = known.filter(({ id, active }) => active || id === own);
  if (groups.error && !groups.value && !own)
    return <ErrorRetry message={loadFailureText(groups.error)} onRetry={groups.reload} isRetrying={groups.isLoading} />;
  if (known.length === 0 && !own) return null;

  const choose = async (customerGroupId: string | null) => {
    setSaving(true);

    try {
      onUpdated(await updateCustomer(client, customer.id, { customerGroupId }));
      notify(
        customerGroupId ? customerTranslate("Groupe client enregistre") : customerTranslate("Client retire du groupe"),
        "success",
      );
    } catch (failure) {
      notify(refusalText(failure, customerTranslate("Erreur lors de l'enregistrement du groupe")), "error");
    } finally {
      setSaving(false);
    }
  };

  return (
    <div className="flex items-center gap-3">
      <UsersRound aria-hidden size={18} className="shrink-0 text-muted" />
      <label htmlFor={field} className="text-sm text-muted">
        {customerTranslate("Groupe")}
      </label>
      <select
        id={field}
        value={own ?? ""}
        disabled={isSaving}
        onChange={({ target }) => void choose(target.value || null)}
        className={cn(ds.select, "min-w-0 flex-1")}
      >
        <option value="">{customerTranslate("Aucun")}</option>
        {/* The list of groups may be on its way, or could not be read: the customer's own is known by name. */}
        {own && !offered.some(({ id }) => id === own) && (
          <option value={own}>{customer.customerGroup?.name ?? own}</option>
        )}
        {offered.map(({ id, name, discountPercent, active }) => (
          <option key={id} value={id}>
            {`${name} (-${discountPercent} %)${active ? "" : customerTranslate(" — inactif")}`}
          </option>
        ))}
      </select>
    </div>
  );
}
