import { Pencil, Plus, Trash2, UsersRound } from "lucide-react";
import { useState } from "react";
import { failedAnswer } from "@/core/http/failures";
import { withStart } from "@/core/lib/edits";
import { useCustomerApiClient, useCustomerNotify } from "@/customers/client/customerApiClient";
import { CustomerConfirmDialog } from "@/customers/CustomerConfirmDialog";
import {
  createCustomerGroup,
  deleteCustomerGroup,
  listCustomerGroups,
  listMenuCategories,
  updateCustomerGroup,
} from "@/customers/customerService";
import { customerTranslate } from "@/customers/i18n";
import type { CustomerGroup } from "@/customers/records";
import { refusalText } from "@/customers/refusalText";
import { cn, ds, EmptyState, POSButton } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import { useLoaded } from "@/ui/page/useLoaded";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { CustomerGroupEditorDialog } from "./CustomerGroupEditorDialog";
import { type CustomerGroupInput, describeGroupScope } from "./groupForm";

function saveFailureText(error: unknown): string {
  const { status } = failedAnswer(error);
  if (status === 409) return customerTranslate("Un groupe porte deja ce nom");

  return status === 403
    ? customerTranslate("Reserve aux gerants")
    : customerTranslate("Erreur lors de l'enregistrement");
}

/** The groups of customers that get a percentage off at the till. */
export function CustomerGroupsManager() {
  const client = useCustomerApiClient();
  const notify = useCustomerNotify();
  const groups = useLoaded("customer-groups", () => listCustomerGroups(client));
  const catalogue = useLoaded("menu-categories", () => listMenuCategories(client));
  const [edited, setEdited] = useState<CustomerGroup | "new" | null>(null);
  const [doomed, setDoomed] = useState<CustomerGroup | null>(null);
  const [isBusy, setBusy] = useState(false);

  const save = async (input: CustomerGroupInput): Promise<boolean> => {
    setBusy(true);

    try {
      await (edited === "new" || !edited
        ? createCustomerGroup(client, input)
        : updateCustomerGroup(client, edited.id, withStart(input, edited)));
      notify(customerTranslate("Groupe enregistre"), "success");
      setEdited(null);
      groups.reload();
      return true;
    } catch (error) {
      notify(saveFailureText(error), "error");
      return false;
    } finally {
      setBusy(false);
    }
  };

  const remove = async ({ id }: CustomerGroup) => {
    setBusy(true);

    try {
      await deleteCustomerGroup(client, id);
      notify(customerTranslate("Groupe supprime"), "success");
    } catch (error) {
      notify(refusalText(error, customerTranslate("Erreur lors de la suppression")), "error");
    } finally {
      setBusy(false);
      setDoomed(null);
      // Also after a failure: the answer alone may have been lost.
      groups.reload();
    }
  };

  return (
    <div className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center justify-between gap-3">
        <p className="min-w-0 flex-1 basis-72 text-sm text-muted">
          {customerTranslate(
            "Remise automatique en caisse pour les clients d'un groupe (fiche client) ou choisie au panier. Jamais sur la borne.",
          )}
        </p>
        <POSButton variant="action" onClick={() => setEdited("new")}>
          <Plus aria-hidden size={18} />
          {customerTranslate("Nouveau groupe")}
        </POSButton>
      </div>
      {groups.isLoading && !groups.value ? (
        <PlaceholderRows count={2} />
      ) : (
        <LoadedList
          of={groups}
          failure={customerTranslate("Impossible de charger les groupes")}
          empty={
            <EmptyState
              icon={<UsersRound size={28} />}
              title={customerTranslate("Aucun groupe. Exemple : Police -10 % sur toute la carte.")}
              className="rounded-lg border border-dashed border-border"
            />
          }
        >
          {(entries) => (
            <ul className="divide-y divide-border rounded-lg border border-border bg-surface">
              {entries.map((group) => (
                <GroupRow
                  key={group.id}
                  group={group}
                  onEdit={() => setEdited(group)}
                  onDelete={() => setDoomed(group)}
                />
              ))}
            </ul>
          )}
        </LoadedList>
      )}
      {edited && (
        <CustomerGroupEditorDialog
          group={edited === "new" ? null : edited}
          catalogue={catalogue}
          isSaving={isBusy}
          onSave={save}
          onClose={() => setEdited(null)}
        />
      )}
      <CustomerConfirmDialog
        isOpen={doomed !== null}
        title={customerTranslate("Supprimer le groupe")}
        message={customerTranslate(
          "Supprimer « {{p0}} » ? Les clients rattaches n'auront plus de remise. Les commandes passees ne changent pas.",
          { p0: doomed?.name ?? "" },
        )}
        confirmText={customerTranslate("Supprimer")}
        variant="danger"
        isPending={isBusy}
        onConfirm={() => doomed && void remove(doomed)}
        onCancel={() => setDoomed(null)}
      />
    </div>
  );
}

function GroupRow({ group, onEdit, onDelete }: { group: CustomerGroup; onEdit: () => void; onDelete: () => void }) {
  const { name, discountPercent, stackable, active, customerCount = 0 } = group;
  const edit = customerTranslate("Modifier {{p0}}", { p0: name });
  const remove = customerTranslate("Supprimer {{p0}}", { p0: name });

  return (
    <li className="flex items-center gap-1 py-2 ps-4 pe-2">
      <div className="min-w-0 flex-1">
        <p className="font-semibold wrap-break-word">
          {name} <span className="whitespace-nowrap text-action-text">−{discountPercent} %</span>
          {!active && <span className="text-sm font-normal text-muted"> {customerTranslate("(inactif)")}</span>}
        </p>
        <p className="text-sm text-muted">
          {[
            describeGroupScope(group),
            stackable ? customerTranslate("cumulable") : customerTranslate("non cumulable"),
            customerTranslate("{{p0}} client(s)", { p0: customerCount }),
          ].join(" · ")}
        </p>
      </div>
      <button type="button" aria-label={edit} title={edit} onClick={onEdit} className={ds.iconButton}>
        <Pencil aria-hidden size={18} />
      </button>
      <button
        type="button"
        aria-label={remove}
        title={remove}
        onClick={onDelete}
        className={cn(ds.iconButton, "can-hover:text-error")}
      >
        <Trash2 aria-hidden size={18} />
      </button>
    </li>
  );
}
