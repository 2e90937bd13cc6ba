import { Copy } from "lucide-react";
import { type ReactNode, useEffect, useState } from "react";
import { DEFAULT_MENU_SETTINGS, useMenuVatSettings } from "@/back_office/shared/catalogue/menuSettings";
import {
  type AdminCategory,
  type AdminOptionGroup,
  type AdminProduct,
  formatCreatedAt,
} from "@/back_office/shared/catalogue/records";
import { PanelTabs } from "@/back_office/shared/PanelTabs";
import { SidePanel } from "@/back_office/shared/SidePanel";
import type { StockRecord } from "@/back_office/shared/stock/records";
import { translatedLanguages, TranslationFields } from "@/back_office/shared/TranslationFields";
import { useClosingSave } from "@/back_office/shared/useClosingSave";
import { tr } from "@/i18n";
import { cn, ds, POSButton } from "@/ui/kit";
import { DietTab } from "./DietTab";
import { InfoTab } from "./InfoTab";
import { PricingTab } from "./PricingTab";
import {
  buildPayload,
  productEdit,
  type ProductTab,
  type ProductTabProps,
  REQUIRED_PRODUCT_FIELDS,
  validateProductForm,
} from "./productForm";
import { ProductOptionsTab } from "./ProductOptionsTab";
import { ProductStockTab } from "./ProductStockTab";
import type { ProductSave } from "./saveProduct";
import { useProductForm } from "./useProductForm";

export interface ItemSidePanelProps {
  /** None for a new product. */
  product: AdminProduct | undefined;
  /** Every one of the restaurant. */
  products: readonly AdminProduct[];
  categories: readonly AdminCategory[];
  optionGroups: readonly AdminOptionGroup[];
  isSaving: boolean;
  /** Tells whether the product was saved. */
  onSave: (save: ProductSave) => Promise<boolean>;
  onClose: () => void;
  onDuplicate?: (product: AdminProduct) => void;
  onStockUpdated?: (productId: string, stock: StockRecord) => void;
  defaultCategoryId?: string;
}

/** The editor of one product. Another product begins it anew; a fresh record of the same one leaves the edits alone. */
export function ItemSidePanel(props: ItemSidePanelProps) {
  const settings = useMenuVatSettings();
  const { product, defaultCategoryId = "" } = props;

  return (
    <ProductEditor
      key={product ? `product:${product.id}` : `new:${defaultCategoryId}`}
      {...props}
      settings={settings}
    />
  );
}

const Badge = ({ children }: { children: ReactNode }) => (
  <span className="rounded-full bg-action/12 px-1.5 text-xs text-action-text tabular-nums">{children}</span>
);
const MissingMark = () => (
  <span role="img" aria-label={tr("Champ obligatoire manquant")} className="size-2 rounded-full bg-error-solid" />
);

function ProductEditor({
  product,
  products,
  categories,
  optionGroups,
  isSaving,
  onSave,
  onClose,
  onDuplicate,
  onStockUpdated,
  defaultCategoryId = "",
  settings = DEFAULT_MENU_SETTINGS,
}: ItemSidePanelProps & { settings?: typeof DEFAULT_MENU_SETTINGS | undefined }) {
  const { form, set, loaded, isDirty, noteSaved } = useProductForm({
    product,
    products,
    categories,
    defaultCategoryId,
    settings,
  });
  const [tab, setTab] = useState<ProductTab>("info");
  /** Where the last refused save leads: each one does so anew. */
  const [refused, setRefused] = useState<{ input: string }>();
  const [isUploading, setUploading] = useState(false);
  useEffect(() => {
    if (refused) document.getElementById(refused.input)?.focus();
  }, [refused]);

  const missing = refused ? validateProductForm(form) : [];

  const write = async (): Promise<boolean> => {
    if (isUploading || isSaving) return false;
    const first = REQUIRED_PRODUCT_FIELDS.find(({ field }) => validateProductForm(form).includes(field));

    if (first) {
      setRefused({ input: first.input });
      setTab(first.tab);
      return false;
    }

    return onSave({ product, fields: product ? productEdit(form, loaded) : buildPayload(form) });
  };

  const save = useClosingSave({ isDirty, write, onSaved: noteSaved, onClose });

  const tabProps: ProductTabProps = { form, set, missing };
  const attachedCount = form.optionGroupIds.filter((id) => optionGroups.some((group) => group.id === id)).length;
  const languageCount = translatedLanguages(form.translations).length;
  const hasDiet = form.allergens.length > 0 || form.isVegetarian || form.isVegan || form.isGlutenFree || form.isSpicy;
  const tabs: Array<{ id: ProductTab; label: string; badge?: ReactNode }> = [
    {
      id: "info",
      label: tr("Infos"),
      badge: (missing.includes("name") || missing.includes("categoryId")) && <MissingMark />,
    },
    {
      id: "pricing",
      label: tr("Prix"),
      badge: (missing.includes("price") || missing.includes("takeawayPrice")) && <MissingMark />,
    },
    { id: "options", label: tr("Options"), badge: attachedCount > 0 && <Badge>{attachedCount}</Badge> },
    { id: "diet", label: tr("Allergènes"), badge: hasDiet && <Badge>1</Badge> },
    ...(product ? [{ id: "stock" as const, label: tr("Stock") }] : []),
    { id: "translations", label: tr("Traductions"), badge: languageCount > 0 && <Badge>{languageCount}</Badge> },
  ];

  const label = (uploading: string, existing: string, fresh: string) => {
    if (isUploading) return uploading;
    if (isSaving) return tr("Enregistrement...");
    return product ? existing : fresh;
  };

  const createdAt = formatCreatedAt(product?.createdAt);

  return (
    <SidePanel
      title={product?.name || tr("Nouveau produit")}
      subtitle={createdAt && `${tr("Créé le")} ${createdAt}`}
      onClose={onClose}
      shown={tab}
      actions={
        <>
          {product && (
            <span
              title={tr("Article visible (gere depuis Articles)")}
              className={cn(ds.badge.base, ds.badge.success, "max-sm:hidden")}
            >
              {tr("Visible")}
            </span>
          )}
          {product && onDuplicate && (
            <button
              type="button"
              title={tr("Dupliquer")}
              aria-label={tr("Dupliquer")}
              disabled={isSaving}
              onClick={() => onDuplicate(product)}
              className={ds.iconButton}
            >
              <Copy aria-hidden size={18} />
            </button>
          )}
          <POSButton
            variant="action"
            size="sm"
            disabled={isUploading || isSaving}
            onClick={() => void save()}
            className="px-4"
          >
            {label(tr("Upload image..."), tr("Enregistrer"), tr("Creer"))}
          </POSButton>
        </>
      }
      tabs={<PanelTabs label={tr("Article")} tabs={tabs} active={tab} onChange={setTab} />}
      footer={
        <POSButton disabled={isUploading || isSaving} onClick={() => void save()} className="w-full">
          {label(tr("Upload image en cours..."), tr("Enregistrer les modifications"), tr("Creer l'article"))}
        </POSButton>
      }
    >
      {tab === "info" && (
        <InfoTab {...tabProps} isNew={!product} categories={categories} onUploadingChange={setUploading} />
      )}
      {/* Hidden and not taken away: prices in menus and the stock are saved by themselves, and what was typed is still
          to be. */}
      <div hidden={tab !== "pricing"}>
        <PricingTab {...tabProps} productId={product?.id} vatRates={settings.vatRates} />
      </div>
      {tab === "options" && <ProductOptionsTab {...tabProps} optionGroups={optionGroups} />}
      {tab === "diet" && <DietTab {...tabProps} />}
      <div hidden={tab !== "stock"}>
        <ProductStockTab productId={product?.id} stock={product?.stock} onStockUpdated={onStockUpdated} />
      </div>
      {tab === "translations" && (
        <TranslationFields
          value={form.translations}
          onChange={(translations) => set("translations", translations)}
          name={form.name}
          description={form.description}
          note={tr(
            "Le francais est sauvegarde dans les champs principaux (onglet Info). Ici tu ajoutes des traductions pour les autres langues. Les champs vides reviennent au francais.",
          )}
          placeholders={{ name: tr("Nom traduit"), description: tr("Description traduite") }}
        />
      )}
    </SidePanel>
  );
}
