import { type ReactElement, useState } from "react";
import { saveOrShareFile } from "@/core/platform/saveOrShareFile";
import { useCustomerApiClient, useCustomerNotify } from "@/customers/client/customerApiClient";
import { CustomerConfirmDialog } from "@/customers/CustomerConfirmDialog";
import { anonymizeCustomer, exportCustomerData } from "@/customers/customerService";
import { customerTranslate } from "@/customers/i18n";
import type { Customer } from "@/customers/records";
import { refusalText } from "@/customers/refusalText";
import { OwedByCustomer } from "./OwedByCustomer";

type Person = Pick<Customer, "id" | "name">;

interface Privacy {
  /** Whose data are being fetched. */
  exporting: string | null;
  exportData: (customer: Person) => void;
  /** Asks first. */
  anonymize: (customer: Person) => void;
  /** The question: the screen places it in its view. */
  dialog: ReactElement;
}

/** What a customer may ask for: everything that is known of them, or to be forgotten. */
export function usePrivacy(onAnonymized: () => void): Privacy {
  const client = useCustomerApiClient();
  const notify = useCustomerNotify();
  const [exporting, setExporting] = useState<string | null>(null);
  const [doomed, setDoomed] = useState<Person | null>(null);
  const [isBusy, setBusy] = useState(false);

  const exportData = async ({ id, name }: Person) => {
    if (exporting !== null) return;
    setExporting(id);

    try {
      await saveOrShareFile(`rgpd-export-${id}.json`, await exportCustomerData(client, id), "application/json");
      notify(customerTranslate("Export RGPD de {{p0}} telecharge", { p0: name }), "success");
    } catch (failure) {
      notify(refusalText(failure, customerTranslate("Erreur export")), "error");
    } finally {
      setExporting(null);
    }
  };

  const anonymize = async ({ id, name }: Person) => {
    if (isBusy) return;
    setBusy(true);

    try {
      await anonymizeCustomer(client, id);
      notify(customerTranslate("Donnees de {{p0}} anonymisees (RGPD)", { p0: name }), "success");
      setDoomed(null);
      onAnonymized();
    } catch (failure) {
      notify(refusalText(failure, customerTranslate("Erreur lors de l'anonymisation")), "error");
    } finally {
      setBusy(false);
    }
  };

  const dialog = (
    <CustomerConfirmDialog
      isOpen={doomed !== null}
      title={customerTranslate("Anonymiser les donnees client")}
      message={
        <>
          {customerTranslate(
            'Les donnees personnelles de "{{p0}}" seront anonymisees (nom, telephone, email, adresse). Les commandes seront conservees sans donnees personnelles. Cette action est irreversible.',
            {
              p0: doomed?.name ?? "",
            },
          )}
          {doomed && <OwedByCustomer customerId={doomed.id} />}
        </>
      }
      confirmText={customerTranslate("Anonymiser (RGPD)")}
      variant="danger"
      isPending={isBusy}
      onConfirm={() => doomed && void anonymize(doomed)}
      onCancel={() => setDoomed(null)}
    />
  );

  return {
    exporting,
    exportData: (customer) => void exportData(customer),
    anonymize: setDoomed,
    dialog,
  };
}
