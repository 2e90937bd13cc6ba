import type { AdminCategory } from "@/back_office/shared/catalogue/records";
import { missingFrame, Field } from "@/back_office/shared/Field";
import { tr } from "@/i18n";
import { ImageUpload } from "@/ui/image";
import { cn, ds, ToggleSwitch } from "@/ui/kit";
import { AdditionalCategoriesPicker } from "./AdditionalCategoriesPicker";
import { CategoryCombobox } from "./CategoryCombobox";
import type { ProductTabProps } from "./productForm";

const VISIBILITY_CHANNELS = [
  { field: "visibleOnKiosk", label: () => tr("Borne") },
  { field: "visibleOnline", label: () => tr("Menu en ligne (Brivon)") },
] as const;

interface InfoTabProps extends ProductTabProps {
  isNew: boolean;
  categories: readonly AdminCategory[];
  onUploadingChange: (isUploading: boolean) => void;
}

export function InfoTab({ form, set, missing, isNew, categories, onUploadingChange }: InfoTabProps) {
  return (
    <div className="flex flex-col gap-4">
      <ImageUpload
        value={form.image}
        onChange={(url) => set("image", url ?? "")}
        onUploadingChange={onUploadingChange}
      />
      <Field
        label={tr("Nom *")}
        htmlFor="product-name"
        error={missing.includes("name") && tr("Le nom est obligatoire")}
      >
        <input
          id="product-name"
          autoFocus={isNew && form.name === ""}
          value={form.name}
          onChange={(event) => set("name", event.target.value)}
          placeholder={tr("Ex: Burger Classic...")}
          className={cn(ds.form.input, missing.includes("name") && missingFrame)}
        />
      </Field>
      <Field label={tr("Description")} htmlFor="product-description">
        <textarea
          id="product-description"
          rows={2}
          value={form.description}
          onChange={(event) => set("description", event.target.value)}
          placeholder={tr("Description du produit...")}
          className={cn(ds.textarea, "min-h-16 w-full")}
        />
      </Field>
      <Field
        label={tr("Catégorie *")}
        htmlFor="product-category"
        error={missing.includes("categoryId") && tr("Choisissez une catégorie")}
      >
        <CategoryCombobox
          id="product-category"
          value={form.categoryId}
          categories={categories}
          onChange={(id) => set("categoryId", id)}
          isInvalid={missing.includes("categoryId")}
        />
      </Field>
      <AdditionalCategoriesPicker
        form={form}
        onChange={(ids) => set("additionalCategoryIds", ids)}
        categories={categories}
      />
      <section aria-label={tr("Où ce produit apparaît")} className="rounded-md border border-border">
        <div className="border-b border-border px-3 py-2">
          <p className={ds.text.sectionTitle}>{tr("Où ce produit apparaît")}</p>
          <p className="text-sm text-muted">{tr("Masqué, il reste vendable en caisse.")}</p>
        </div>
        <p className="flex min-h-12 items-center justify-between gap-3 px-3 text-sm">
          {tr("Caisse")}
          <span className="text-muted">{tr("Toujours visible")}</span>
        </p>
        {VISIBILITY_CHANNELS.map(({ field, label }) => (
          <div key={field} className="flex min-h-12 items-center justify-between gap-3 px-3 text-sm">
            <span>{label()}</span>
            <ToggleSwitch
              size="sm"
              label={label()}
              checked={form[field]}
              onChange={(isVisible) => set(field, isVisible)}
            />
          </div>
        ))}
      </section>
    </div>
  );
}
