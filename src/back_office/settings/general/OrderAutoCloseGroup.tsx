import { useState } from "react";
import { getClient } from "@/core/http/client";
import { usePermissions } from "@/core/permissions/usePermissions";
import { tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import { CollapsibleSettingsRow, SettingsLoader, SettingsSection, useSettingsDraft } from "@/ui/settings";
import { useUnsavedGuard } from "@/ui/unsaved";
import { type Message, MessageLine } from "./MessageLine";

interface OrderAutoClose {
  orderAutoCloseHours: number;
}

const PATH = "/api/admin/settings/order-auto-close";
const MAX_HOURS = 168;

const fetchOrderAutoClose = async () =>
  (await getClient().get<{ orderAutoClose: OrderAutoClose }>(PATH)).data.orderAutoClose;
const saveOrderAutoClose = async ({ orderAutoCloseHours }: OrderAutoClose) =>
  (await getClient().put<{ orderAutoClose: OrderAutoClose }>(PATH, { orderAutoCloseHours })).data.orderAutoClose;

/** An empty field is 0: nothing is closed. */
export function validateAutoCloseHours(text: string): number | undefined {
  const hours = Number(text);
  return Number.isInteger(hours) && hours >= 0 && hours <= MAX_HOURS ? hours : undefined;
}

const autoCloseSavedMessage = (hours: number) =>
  hours === 0
    ? tr("Cloture automatique desactivee.")
    : tr("Cloture automatique apres {{p0}}h enregistree.", { p0: hours });

/** After how long a forgotten order leaves the list of active ones. */
export function OrderAutoCloseGroup() {
  const { can } = usePermissions();
  const [typed, setTyped] = useState<string>();
  const [message, setMessage] = useState<Message>();
  const draft = useSettingsDraft<OrderAutoClose>("order-auto-close", {
    load: fetchOrderAutoClose,
    save: saveOrderAutoClose,
    onRefused: () => setMessage({ kind: "error", text: tr("Impossible d'enregistrer la cloture automatique.") }),
  });

  const save = async (text: string): Promise<boolean> => {
    const orderAutoCloseHours = validateAutoCloseHours(text);

    if (orderAutoCloseHours === undefined) {
      setMessage({
        kind: "error",
        text: tr("Le delai doit etre un nombre entier entre 0 et {{p0}} heures.", { p0: MAX_HOURS }),
      });
      return false;
    }

    setMessage(undefined);
    if (!(await draft.apply({ orderAutoCloseHours }))) return false;

    setTyped(undefined);
    setMessage({ kind: "success", text: autoCloseSavedMessage(orderAutoCloseHours) });
    return true;
  };

  useUnsavedGuard(
    typed !== undefined && typed !== String(draft.values?.orderAutoCloseHours),
    () => save(typed ?? ""),
    () => setTyped(undefined),
  );

  return (
    <SettingsLoader
      of={draft}
      title={tr("Fonctionnement")}
      failure={tr("Reglage de cloture automatique indisponible.")}
    >
      {({ orderAutoCloseHours }) => {
        const text = typed ?? String(orderAutoCloseHours);
        const label = tr("Delai avant cloture");

        return (
          <SettingsSection
            title={tr("Fonctionnement")}
            footer={`${tr("Les commandes actives oubliees passent dans l'historique avec le libelle")} "${tr("Cloturee automatiquement")}".`}
          >
            <CollapsibleSettingsRow label={tr("Cloture automatique des commandes")} value={`${text} h`}>
              <div className="flex flex-col gap-3">
                <p className={ds.text.sectionTitle}>{label}</p>
                <div className="flex flex-wrap items-center gap-3">
                  <input
                    aria-label={label}
                    inputMode="decimal"
                    disabled={!can("access_settings")}
                    value={text}
                    onChange={(event) => {
                      setTyped(event.target.value.replace(/\D/g, "").slice(0, 3));
                      setMessage(undefined);
                    }}
                    className={cn(ds.input, "h-12 w-24 text-center text-lg tabular-nums")}
                  />
                  <span className="text-muted">{tr("heures")}</span>
                  <POSButton disabled={draft.isSaving || !can("access_settings")} onClick={() => void save(text)}>
                    {draft.isSaving ? tr("Enregistrement...") : tr("Enregistrer")}
                  </POSButton>
                </div>
                <p className="text-[13px] text-muted">{tr("24h par defaut. Mets 0 pour desactiver.")}</p>
                <MessageLine message={message} />
              </div>
            </CollapsibleSettingsRow>
          </SettingsSection>
        );
      }}
    </SettingsLoader>
  );
}
