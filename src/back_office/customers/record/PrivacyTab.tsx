import { useState } from "react";
import { useCustomerApiClient, useCustomerNotify } from "@/customers/client/customerApiClient";
import { setCustomerConsent } from "@/customers/customerService";
import { customerTranslate } from "@/customers/i18n";
import type { Customer } from "@/customers/records";
import { refusalText } from "@/customers/refusalText";
import { ds, Panel, POSButton } from "@/ui/kit";
import { customerDay } from "../dates";
import { usePrivacy } from "../usePrivacy";

interface PrivacyTabProps {
  customer: Customer;
  canManagePrivacy: boolean;
  onChanged: (customer: Customer) => void;
  onAnonymized: () => void;
}

/** What the customer agreed to, and what they may ask for. */
export function PrivacyTab({ customer, canManagePrivacy, onChanged, onAnonymized }: PrivacyTabProps) {
  const privacy = usePrivacy(onAnonymized);

  return (
    <div className="grid grid-cols-1 items-start gap-4 lg:grid-cols-2">
      <ConsentCard customer={customer} onChanged={onChanged} />
      {canManagePrivacy && (
        <Panel as="section" className="flex flex-col items-start gap-3">
          <h2 className={ds.text.sectionTitle}>{customerTranslate("Donnees personnelles")}</h2>
          <POSButton
            variant="secondary"
            disabled={privacy.exporting !== null}
            onClick={() => privacy.exportData(customer)}
          >
            {privacy.exporting === null
              ? customerTranslate("Exporter les donnees (Article 15)")
              : customerTranslate("Export...")}
          </POSButton>
          {!customer.anonymizedAt && (
            <POSButton variant="danger" onClick={() => privacy.anonymize(customer)} className="h-auto min-h-12 py-2">
              {customerTranslate("Anonymiser (Article 17 — droit a l'effacement)")}
            </POSButton>
          )}
        </Panel>
      )}
      {privacy.dialog}
    </div>
  );
}

function ConsentCard({
  customer: { id, consentGiven, consentDate, anonymizedAt },
  onChanged,
}: Pick<PrivacyTabProps, "customer" | "onChanged">) {
  const client = useCustomerApiClient();
  const notify = useCustomerNotify();
  const [isSaving, setSaving] = useState(false);

  const toggle = async () => {
    setSaving(true);

    try {
      const saved = await setCustomerConsent(client, id, !consentGiven);
      notify(
        saved.consentGiven ? customerTranslate("Consentement enregistre") : customerTranslate("Consentement retire"),
        "success",
      );
      onChanged(saved);
    } catch (failure) {
      notify(refusalText(failure, customerTranslate("Erreur lors de la mise a jour du consentement")), "error");
    } finally {
      setSaving(false);
    }
  };

  const state = () => {
    if (!consentGiven) return customerTranslate("Pas de consentement enregistre");

    return consentDate
      ? customerTranslate("Consentement RGPD donne le {{p0}}", { p0: customerDay(consentDate) })
      : customerTranslate("Consentement RGPD donne");
  };

  const action = () => {
    if (isSaving) return consentGiven ? customerTranslate("Mise a jour...") : customerTranslate("Enregistrement...");

    return consentGiven
      ? customerTranslate("Retirer le consentement RGPD")
      : customerTranslate("Enregistrer le consentement RGPD");
  };

  return (
    <Panel as="section" className="flex flex-col items-start gap-3">
      <h2 className={ds.text.sectionTitle}>{customerTranslate("Consentement")}</h2>
      <p>{state()}</p>
      {!anonymizedAt && (
        <POSButton variant="secondary" disabled={isSaving} onClick={() => void toggle()}>
          {action()}
        </POSButton>
      )}
    </Panel>
  );
}
