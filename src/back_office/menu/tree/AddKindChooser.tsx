import { Folder, FolderTree, type LucideIcon, Package, SlidersHorizontal, UtensilsCrossed } from "lucide-react";
import { type CreateKind, menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { tr } from "@/i18n";
import { ModalShell } from "@/ui/dialogs";
import { CREATE_PLACES, tabsOf } from "../menuTabs";

const kinds = (): ReadonlyArray<{ kind: CreateKind; label: string; icon: LucideIcon }> => [
  { kind: "menu", label: tr("Menu"), icon: UtensilsCrossed },
  { kind: "category", label: tr("Categorie"), icon: Folder },
  { kind: "subcategory", label: tr("Sous-categorie"), icon: FolderTree },
  { kind: "article", label: tr("Article"), icon: Package },
  { kind: "customization", label: tr("Personnalisation"), icon: SlidersHorizontal },
];

/** What to add. Each kind has its own place in the menu page. */
export function AddKindChooser({ onClose }: { onClose: () => void }) {
  const choose = (kind: CreateKind) => {
    onClose();
    menuAdminUiStore.getState().requestCreate(kind);
  };

  return (
    <ModalShell title={tr("Ajouter")} onClose={onClose} maxWidth="max-w-sm">
      <div className="flex flex-col gap-2">
        {kinds()
          .filter(({ kind }) => tabsOf(CREATE_PLACES[kind].section).length > 0)
          .map(({ kind, label, icon: Icon }) => (
            <button
              key={kind}
              type="button"
              onClick={() => choose(kind)}
              className="focus-halo flex h-14 items-center gap-3 rounded-md border border-border px-4 font-semibold can-hover:bg-surface-2"
            >
              <Icon aria-hidden size={20} className="text-muted" />
              {label}
            </button>
          ))}
      </div>
    </ModalShell>
  );
}
