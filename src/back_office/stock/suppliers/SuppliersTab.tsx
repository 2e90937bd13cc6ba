import { LoaderCircle, Mail, Pencil, Phone, Plus, Trash2, Truck } from "lucide-react";
import { useState } from "react";
import { reportError } from "@/core/errors/reportError";
import { textFinder } from "@/core/lib/text";
import { toast } from "@/core/notify/notifStore";
import { tr, trPlural } from "@/i18n";
import { AdminEmptyState, AdminToolbar, ds, HeadButton, PageBody, SearchInput } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import { useLoaded } from "@/ui/page/useLoaded";
import { PlaceholderRows } from "@/ui/tables/PlaceholderRows";
import { guardedNavigate } from "@/ui/unsaved";
import { byName } from "../stockRows";
import { SupplierPanel } from "./SupplierPanel";
import { deleteSupplier, fetchSuppliers, type Supplier } from "./suppliers";

interface SupplierCardProps {
  supplier: Supplier;
  isDeleting: boolean;
  onEdit: () => void;
  onDelete: () => void;
}

function SupplierCard({ supplier, isDeleting, onEdit, onDelete }: SupplierCardProps) {
  const { name, contactName, email, phone, productCount } = supplier;

  return (
    <li className="flex flex-col gap-2 rounded-lg border border-border bg-surface p-4">
      <div className="flex items-start gap-1">
        <div className="min-w-0 flex-1">
          <h3 className="font-semibold break-words">{name}</h3>
          {contactName && <p className="text-sm text-muted">{contactName}</p>}
        </div>
        <button
          type="button"
          title={tr("Modifier")}
          aria-label={`${tr("Modifier")} ${name}`}
          onClick={onEdit}
          className={ds.iconButton}
        >
          <Pencil aria-hidden size={18} />
        </button>
        <button
          type="button"
          title={tr("Supprimer")}
          aria-label={`${tr("Supprimer")} ${name}`}
          disabled={isDeleting}
          onClick={onDelete}
          className={ds.iconButton}
        >
          {isDeleting ? (
            <LoaderCircle aria-hidden size={18} className="animate-spin" />
          ) : (
            <Trash2 aria-hidden size={18} />
          )}
        </button>
      </div>
      {email && (
        <p className="flex items-center gap-2 text-sm">
          <Mail aria-hidden size={16} className="shrink-0 text-muted" />
          <span className="truncate">{email}</span>
        </p>
      )}
      {phone && (
        <p className="flex items-center gap-2 text-sm tabular-nums">
          <Phone aria-hidden size={16} className="shrink-0 text-muted" />
          {phone}
        </p>
      )}
      <p className="mt-auto text-sm text-muted">{trPlural(productCount, "{{n}} produit", "{{n}} produits")}</p>
    </li>
  );
}

/** Whom the restaurant orders from. */
export function SuppliersTab() {
  const suppliers = useLoaded("suppliers", fetchSuppliers);
  const [search, setSearch] = useState("");
  const [edited, setEdited] = useState<Supplier | "new">();
  const [deletingId, setDeletingId] = useState<string>();
  const isFound = textFinder(search.trim());
  const edit = (next: Supplier | "new") => guardedNavigate(() => setEdited(next));

  const remove = async ({ id }: Supplier) => {
    setDeletingId(id);

    try {
      await deleteSupplier(id);
      suppliers.change((list) => list.filter((supplier) => supplier.id !== id));
      if (edited !== "new" && edited?.id === id) setEdited(undefined);
      toast(tr("Fournisseur supprime"), "success");
    } catch (error) {
      reportError("SuppliersTab:delete", error);
      toast(tr("Erreur lors de la suppression"), "error");
    } finally {
      setDeletingId(undefined);
    }
  };

  return (
    <div className="relative flex min-h-0 min-w-0 flex-1">
      <PageBody>
        <AdminToolbar>
          <SearchInput
            value={search}
            onChange={setSearch}
            onClear={() => setSearch("")}
            placeholder={tr("Rechercher un fournisseur...")}
            aria-label={tr("Rechercher un fournisseur")}
            containerClassName="flex-1"
          />
          <HeadButton icon={Plus} onClick={() => edit("new")}>
            {tr("Nouveau fournisseur")}
          </HeadButton>
        </AdminToolbar>
        <LoadedList
          of={suppliers}
          loading={<PlaceholderRows count={4} />}
          empty={
            <AdminEmptyState
              icon={<Truck size={32} />}
              title={tr("Aucun fournisseur")}
              description={tr("Ajoute un fournisseur pour l'associer a tes produits en reassort.")}
            />
          }
        >
          {(list) => {
            const shown = list.filter(({ name, contactName, email, phone }) =>
              [name, contactName, email, phone].some(isFound),
            );

            return (
              <>
                <p className="text-sm text-muted">
                  {trPlural(list.length, "{{n}} fournisseur enregistré.", "{{n}} fournisseurs enregistrés.")}
                </p>
                {shown.length === 0 && (
                  <p className="py-8 text-center text-muted">{tr("Aucun fournisseur ne correspond à la recherche.")}</p>
                )}
                <ul className="grid gap-3 md:grid-cols-2 xl:grid-cols-3">
                  {shown.map((supplier) => (
                    <SupplierCard
                      key={supplier.id}
                      supplier={supplier}
                      isDeleting={deletingId === supplier.id}
                      onEdit={() => edit(supplier)}
                      onDelete={() => void remove(supplier)}
                    />
                  ))}
                </ul>
              </>
            );
          }}
        </LoadedList>
      </PageBody>
      {edited && (
        <SupplierPanel
          key={edited === "new" ? "new" : edited.id}
          supplier={edited === "new" ? undefined : edited}
          onClose={() => setEdited(undefined)}
          onSaved={(saved) => {
            suppliers.change((list) => [...list.filter(({ id }) => id !== saved.id), saved].sort(byName));
            setEdited(undefined);
          }}
        />
      )}
    </div>
  );
}
