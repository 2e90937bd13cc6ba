import { CornerDownRight } from "lucide-react";
import type { AdminCategory, AdminProduct } from "@/back_office/shared/catalogue/records";
import { tr } from "@/i18n";
import { DialogBody, DialogFrame, DialogHeader } from "@/ui/dialogs";
import { cn, ds } from "@/ui/kit";
import { categoryOptions, indent } from "../../shared/catalogue/categoryOptions";

interface MoveToCategoryDialogProps {
  product: AdminProduct;
  categories: readonly AdminCategory[];
  onMove: (categoryId: string) => void;
  onClose: () => void;
}

export function MoveToCategoryDialog({ product, categories, onMove, onClose }: MoveToCategoryDialogProps) {
  return (
    <DialogFrame label={tr("Choisir la categorie de destination")} maxWidth="max-w-sm" onDismiss={onClose}>
      <DialogHeader onClose={onClose}>
        <div className="min-w-0 flex-1">
          <h2 className={ds.text.dialogTitle}>{tr("Deplacer vers")}</h2>
          <p className="truncate text-sm text-muted">{product.name}</p>
        </div>
      </DialogHeader>
      <DialogBody className="p-2">
        {categoryOptions(categories).map(({ id, name, depth }) => {
          const isCurrent = id === product.categoryId;

          return (
            <button
              key={id}
              type="button"
              disabled={isCurrent}
              style={indent(depth)}
              onClick={() => {
                onMove(id);
                onClose();
              }}
              className={cn(
                "focus-halo flex min-h-11 w-full items-center gap-2 rounded-sm pe-3 text-start text-sm can-hover:bg-surface-2 disabled:opacity-50",
                depth === 0 && "font-semibold",
              )}
            >
              {depth > 0 && <CornerDownRight aria-hidden size={14} className="shrink-0 text-light" />}
              <span className="min-w-0 flex-1 break-words">{name}</span>
              {isCurrent && <span className="text-xs text-muted">{tr("actuelle")}</span>}
            </button>
          );
        })}
      </DialogBody>
    </DialogFrame>
  );
}
