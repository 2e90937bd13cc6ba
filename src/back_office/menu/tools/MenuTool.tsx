import { useEffect, useState } from "react";
import { fetchCategories } from "@/back_office/shared/catalogue/categories";
import { fetchAdminProducts } from "@/back_office/shared/catalogue/products";
import { type AdminCategory, type AdminProduct, everyCategory } from "@/back_office/shared/catalogue/records";
import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { BulkPhotoModal } from "../../shared/photos/BulkPhotoModal";
import { CsvImportModal } from "./csv/CsvImportModal";
import { CatalogImportModal } from "./json/CatalogImportModal";
import { BulkTranslateModal } from "./translation/BulkTranslateModal";

export type MenuToolName = "photos" | "translation" | "csv" | "catalogue";

export interface MenuToolProps {
  name: MenuToolName;
  onClose: () => void;
  /** The catalogue is no longer what the tabs show. */
  onChanged: () => void;
}

/** A tool for the whole catalogue at once. Those that need its lists open when these have been read. */
export function MenuTool(props: MenuToolProps) {
  const { name, onClose, onChanged } = props;
  if (name === "csv") return <CsvImportModal onClose={onClose} onDone={onChanged} />;
  if (name === "catalogue") return <CatalogImportModal onClose={onClose} onDone={onChanged} />;
  return <ListTool {...props} />;
}

function ListTool({ name, onClose, onChanged }: MenuToolProps) {
  const [lists, setLists] = useState<{ products: AdminProduct[]; categories: AdminCategory[] }>();
  useEffect(() => {
    let isGone = false;
    Promise.all([fetchAdminProducts(), fetchCategories()]).then(
      ([products, categories]) => void (isGone || setLists({ products, categories: everyCategory(categories) })),
      (error: unknown) => {
        reportError("MenuPage:catch", error);
        toast(tr("Erreur chargement menu"), "error");
        if (!isGone) onClose();
      },
    );

    return () => {
      isGone = true;
    };
    // Read once: the lists must not change under the work that is being done with them.
    // oxlint-disable-next-line react/exhaustive-deps
  }, []);
  if (!lists) return null;
  if (name === "translation") return <BulkTranslateModal {...lists} onClose={onClose} onCompleted={onChanged} />;
  return <BulkPhotoModal products={lists.products} onClose={onClose} onCompleted={onChanged} />;
}
