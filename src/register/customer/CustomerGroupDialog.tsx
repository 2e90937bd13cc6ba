/*
 * Lists the active customer groups and puts the one tapped into the cart, or takes the current one
 * off. Each action writes to the cart store and then closes the dialog. The current group is read
 * from the cart and not from the list, so the button that removes it does not depend on the groups
 * having been read.
 */
import { Check } from "lucide-react";
import { useStore } from "zustand";
import type { CustomerGroup } from "@/customers/records";
import { tr } from "@/i18n";
import { customerGroupScopeLabel } from "@/pricing/groupDiscount";
import { ModalShell } from "@/ui/dialogs";
import { cn, EmptyState, POSButton } from "@/ui/kit";
import { CartStore } from "../cart/CartStore";
import { servedCart } from "../cart/serving";
import { chosen } from "../cart/soldCart";

export interface CustomerGroupDialogProps {
  /** Undefined while they could not be read: the cart's own can still be taken off. */
  groups: readonly CustomerGroup[] | undefined;
  onClose: () => void;
}

/**
 * Gives for example "-10 %", then what the discount applies to, then a note if it cannot be
 * combined with others.
 */
const describe = (group: CustomerGroup): string =>
  `-${group.discountPercent} % · ${customerGroupScopeLabel(group)}${group.stackable ? "" : tr(" · non cumulable")}`;

/** Gives the cart a group's discount by hand. */
export function CustomerGroupDialog({ groups, onClose }: CustomerGroupDialogProps) {
  const current = useStore(CartStore, (cart) => servedCart(cart).customerGroup);
  const { setCustomerGroup } = CartStore.getState();
  // Stays undefined while the groups are not read, and the dialog body is then blank: the message
  // that there are none needs a list that was read and has no active group.
  const active = groups?.filter((group) => group.active);

  return (
    <ModalShell
      title={tr("Groupe client")}
      onClose={onClose}
      maxWidth="max-w-md"
      footer={
        current && (
          <POSButton
            variant="secondary"
            className="w-full text-error"
            onClick={() => {
              setCustomerGroup(null);
              onClose();
            }}
          >
            {tr("Retirer le groupe")}
          </POSButton>
        )
      }
    >
      {active?.length === 0 ? (
        <EmptyState compact title={tr("Aucun groupe. Creez-en dans Reglages > Groupes clients.")} />
      ) : (
        <div className="flex flex-col gap-2">
          {active?.map((group) => {
            // Compared by id, as the cart holds a copy with a source added and not the object of
            // the list.
            const isCurrent = group.id === current?.id;

            return (
              <button
                key={group.id}
                type="button"
                aria-pressed={isCurrent}
                onClick={() => {
                  // The source decides what useCustomerGroupSync does later: it takes off a group
                  // marked "customer" when the customer no longer matches, but leaves a manual one
                  // until the customer brings an active group of their own.
                  setCustomerGroup(chosen({ ...group, source: "manual" }));
                  onClose();
                }}
                className={cn(
                  "focus-halo flex min-h-16 items-center gap-3 rounded-md border-2 px-4 py-2 text-start transition-colors",
                  isCurrent ? "border-action-text bg-action/10" : "border-border can-hover:bg-surface-2",
                )}
              >
                <span className="min-w-0 flex-1">
                  <span className="block text-lg font-semibold">{group.name}</span>
                  <span className="block text-sm text-muted">{describe(group)}</span>
                </span>
                {isCurrent && <Check aria-hidden size={22} className="shrink-0 text-action-text" />}
              </button>
            );
          })}
        </div>
      )}
    </ModalShell>
  );
}
