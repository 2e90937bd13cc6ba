import { Plus, X } from "lucide-react";
import { useState } from "react";
import { OPTION_TYPE_ICONS, OPTION_TYPE_LABELS } from "@/back_office/shared/catalogue/optionTypes";
import type { AdminOptionGroup } from "@/back_office/shared/catalogue/records";
import { matchesSearch } from "@/back_office/shared/catalogue/search";
import { SortableItem, SortableList } from "@/back_office/shared/SortableList";
import { tr } from "@/i18n";
import { cn, ds, SearchInput } from "@/ui/kit";
import type { ProductTabProps } from "./productForm";

function GroupSummary({ group }: { group: AdminOptionGroup }) {
  const Icon = OPTION_TYPE_ICONS[group.type];

  return (
    <span className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2 gap-y-1 py-2 text-start text-sm">
      <span className="min-w-0 break-words font-semibold">{group.name}</span>
      <span className={cn(ds.badge.base, ds.badge.neutral, "py-0.5")}>
        {Icon && <Icon aria-hidden size={12} />}
        {(OPTION_TYPE_LABELS[group.type] ?? OPTION_TYPE_LABELS.MULTIPLE)()}
      </span>
      {group.minSelect > 0 && (
        <span className={cn(ds.badge.base, ds.badge.warning, "py-0.5")}>{tr("Obligatoire")}</span>
      )}
      <span className="text-xs text-muted">{tr("{{p0}} choix", { p0: group.items.length })}</span>
    </span>
  );
}

export function ProductOptionsTab({
  form,
  set,
  optionGroups,
}: ProductTabProps & { optionGroups: readonly AdminOptionGroup[] }) {
  const [search, setSearch] = useState("");
  const byId = new Map(optionGroups.map((group) => [group.id, group]));
  const attached = form.optionGroupIds.flatMap((id) => byId.get(id) ?? []);
  const free = optionGroups.filter(({ id }) => !form.optionGroupIds.includes(id));
  const found = free.filter((group) =>
    matchesSearch(
      [group.name, OPTION_TYPE_LABELS[group.type]?.() ?? group.type, ...group.items.map(({ name }) => name)],
      search,
    ),
  );

  const emptyText = () => {
    if (optionGroups.length === 0)
      return tr("Aucun groupe d'options dans ce restaurant. Cree-en depuis l'onglet Personnalisations.");
    return search.trim() ? tr("Aucun groupe trouve") : tr("Tous les groupes sont deja lies a cet article");
  };

  return (
    <div className="flex flex-col gap-6">
      <section aria-label={tr("Deja attachees a cet article")}>
        <h3 className={cn(ds.text.sectionTitle, "mb-2")}>
          {tr("Deja attachees a cet article")} <span className="text-muted tabular-nums">{attached.length}</span>
        </h3>
        {attached.length === 0 && (
          <p className="text-sm text-muted">{tr("Aucune personnalisation attachee a cet article.")}</p>
        )}
        <SortableList
          items={attached}
          onReorder={(groups) =>
            set(
              "optionGroupIds",
              groups.map(({ id }) => id),
            )
          }
          className="flex flex-col gap-2"
          renderItem={(group, index) => (
            <SortableItem id={group.id} className="rounded-md border border-border bg-surface">
              <div className="flex min-h-12 items-center gap-2">
                <span className="w-5 text-center text-xs text-muted tabular-nums">{index + 1}</span>
                <GroupSummary group={group} />
                <button
                  type="button"
                  title={tr("Retirer de cet article")}
                  aria-label={`${tr("Retirer")} ${group.name}`}
                  onClick={() =>
                    set(
                      "optionGroupIds",
                      form.optionGroupIds.filter((id) => id !== group.id),
                    )
                  }
                  className={ds.iconButton}
                >
                  <X aria-hidden size={18} />
                </button>
              </div>
            </SortableItem>
          )}
        />
      </section>
      <section aria-label={tr("Groupes disponibles")}>
        <h3 className={cn(ds.text.sectionTitle, "mb-2")}>
          {tr("Groupes disponibles")}{" "}
          {free.length > 0 && <span className="text-muted tabular-nums">{found.length}</span>}
        </h3>
        <SearchInput
          value={search}
          onChange={setSearch}
          onClear={() => setSearch("")}
          placeholder={tr("Rechercher un groupe...")}
          containerClassName="mb-2"
        />
        {found.length === 0 && <p className="text-sm text-muted">{emptyText()}</p>}
        <div className="flex flex-col gap-2">
          {found.map((group) => (
            <button
              key={group.id}
              type="button"
              onClick={() => {
                set("optionGroupIds", [...form.optionGroupIds, group.id]);
                setSearch("");
              }}
              className="focus-halo flex min-h-12 items-center gap-3 rounded-md border border-border px-3 can-hover:bg-surface-2"
            >
              <Plus aria-hidden size={16} className="shrink-0 text-action-text" />
              <GroupSummary group={group} />
            </button>
          ))}
        </div>
      </section>
    </div>
  );
}
