/*
 * Renders the identity and contact rows as controlled inputs over a form held by the parent. It
 * keeps no state: typing sends a patch up through onEdit, and the new text comes back in values.
 */
import { useStore } from "zustand";
import { getTaxIdLabel } from "@/core/business/taxContext";
import { authStore } from "@/core/session/authStore";
import { tr } from "@/i18n";
import { InputRow, type InputRowProps, SettingsRow, SettingsSection } from "@/ui/settings";
import type { RestaurantInfoForm } from "./restaurantIdentity";

interface IdentityGroupsProps {
  values: RestaurantInfoForm;
  onEdit: (patch: Partial<RestaurantInfoForm>) => void;
}

/** Who the restaurant is and how it is reached, as its receipts say. */
export function IdentityGroups({ values, onEdit }: IdentityGroupsProps) {
  // Read from the session and shown as plain text; it is no part of the form, so saving the
  // identity does not send it.
  const email = useStore(authStore, (state) => state.user?.email);
  const taxIdLabel = getTaxIdLabel();
  // An edit patches its own key alone: typing 01 in the phone row gives { phone: "01" }. The
  // extras are spread last, so they can override the defaults above them.
  const field = (name: keyof RestaurantInfoForm, label: string, more: Partial<InputRowProps> = {}) => (
    <InputRow
      label={label}
      value={values[name]}
      autoComplete="off"
      onChange={(event) => onEdit({ [name]: event.target.value })}
      {...more}
    />
  );

  return (
    <>
      <SettingsSection
        title={tr("Identité")}
        footer={tr("Ces informations apparaissent sur les tickets et les documents de la caisse.")}
      >
        {field("name", tr("Nom commercial"), { placeholder: tr("Nom de l'établissement"), className: "w-50" })}
        {field("siret", tr("SIRET"), { placeholder: tr("14 chiffres"), inputMode: "numeric" })}
        {taxIdLabel === "TVA"
          ? field("tvaNumber", tr("TVA intracommunautaire"), { placeholder: "FR00 000000000" })
          : field("tvaNumber", tr("Numéro fiscal ({{p0}})", { p0: taxIdLabel }))}
      </SettingsSection>
      <SettingsSection title={tr("Coordonnées")}>
        {field("address", tr("Adresse"), {
          placeholder: tr("Numéro, rue, code postal, ville"),
          className: "w-72 sm:w-96",
        })}
        {field("phone", tr("Téléphone"), { placeholder: "01 23 45 67 89", type: "tel" })}
        <SettingsRow label={tr("Email du compte")}>{email || "—"}</SettingsRow>
      </SettingsSection>
    </>
  );
}
