import { User, X } from "lucide-react";
import { useEffect, useState } from "react";
import { cn, ds } from "@/ui/kit";
import { lazyComponent } from "@/ui/page/lazyComponent";
import { LazyPage } from "@/ui/page/LazyPage";
import { isValidCustomerPhone } from "../contact";
import { customerTranslate } from "../i18n";
import { type Customer, type CustomerRef, toCustomerRef } from "../records";
import { type CustomerDraft, EMPTY_CUSTOMER_DRAFT } from "./customerDraft";
import { CustomerSearch } from "./CustomerSearch";

/** Most customers are found: the form for a new one comes after the register. */
export const customerCreation = lazyComponent(() =>
  import("./CustomerCreation").then((module) => module.CustomerCreation),
);

export interface CustomerSelectProps {
  customer: CustomerRef | null | undefined;
  /** Called with null when the customer is removed. */
  onChange: (customer: CustomerRef | null) => void;
  size?: "default" | "compact";
  /** Open the search at once. */
  autoOpen?: boolean;
}

/** Attaches a customer to an order: found by name or number, or created on the spot. */
export function CustomerSelect({ customer, onChange, size = "default", autoOpen = false }: CustomerSelectProps) {
  const [face, setFace] = useState<"closed" | "search" | "create">(autoOpen ? "search" : "closed");
  const [text, setText] = useState("");
  const [draft, setDraft] = useState<CustomerDraft>(EMPTY_CUSTOMER_DRAFT);

  // In the first seconds of a page it is not there yet: whoever presses "new customer" types at once.
  useEffect(() => void customerCreation.load(), []);

  const reset = () => {
    setFace("closed");
    setText("");
    setDraft(EMPTY_CUSTOMER_DRAFT);
  };

  const choose = (chosen: Customer) => {
    onChange(toCustomerRef(chosen));
    reset();
  };

  if (customer) return <ChosenCustomer customer={customer} size={size} onRemove={() => onChange(null)} />;

  if (face === "search") {
    const create = (typed: string) => {
      // A number in the place of the name would earn no points, and nobody would find the customer by it.
      setDraft((current) => ({ ...current, ...(isValidCustomerPhone(typed) ? { phone: typed } : { name: typed }) }));
      setFace("create");
    };

    return (
      <CustomerSearch
        text={text}
        onTextChange={setText}
        onPick={choose}
        onCreate={create}
        onClose={autoOpen ? undefined : reset}
        size={size}
      />
    );
  }

  if (face === "create") {
    return (
      <LazyPage
        component={customerCreation}
        props={{
          draft,
          onChange: (changes) => setDraft((current) => ({ ...current, ...changes })),
          onCreated: choose,
          onBack: () => setFace("search"),
          size,
        }}
      />
    );
  }

  return (
    <button
      type="button"
      onClick={() => setFace("search")}
      className={cn(
        ds.button.base,
        ds.button.secondary,
        ds.focusRing,
        "w-full justify-start px-3",
        size === "compact" ? "h-11 text-sm" : "h-12",
      )}
    >
      <User aria-hidden size={18} className="shrink-0 text-muted" />
      {customerTranslate("Attribuer a un client (optionnel)")}
    </button>
  );
}

function ChosenCustomer({
  customer,
  size,
  onRemove,
}: {
  customer: CustomerRef;
  size: "default" | "compact";
  onRemove: () => void;
}) {
  const remove = customerTranslate("Retirer le client");

  return (
    <div
      className={cn(
        "flex items-center gap-3 rounded-md border border-border bg-surface-2 ps-3 pe-1",
        size === "compact" ? "min-h-12" : "min-h-16",
      )}
    >
      <User aria-hidden size={size === "compact" ? 18 : 22} className="shrink-0 text-action-text" />
      <span className="min-w-0 flex-1">
        <span className="block truncate font-semibold text-main">{customer.name}</span>
        {customer.phone && (
          <span dir="ltr" className="block truncate text-sm text-muted tabular-nums rtl:text-end">
            {customer.phone}
          </span>
        )}
      </span>
      <button type="button" aria-label={remove} title={remove} onClick={onRemove} className={ds.iconButton}>
        <X aria-hidden size={18} />
      </button>
    </div>
  );
}
