import { ChefHat, Plus } from "lucide-react";
import { useState } from "react";
import {
  createDailySpecial,
  type DailySpecial,
  deleteDailySpecial,
  fetchDailySpecials,
  updateDailySpecial,
} from "@/back_office/shared/catalogue/dailySpecials";
import { useCatalogueLists } from "@/back_office/shared/catalogue/useCatalogueLists";
import { useAdminConfirm } from "@/back_office/shared/useAdminConfirm";
import { reportError } from "@/core/errors/reportError";
import { withStart } from "@/core/lib/edits";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { todayKey } from "@/ui/date";
import { cn, ds, EmptyState, PageBody, POSButton } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import { useLoaded } from "@/ui/page/useLoaded";
import { CatalogueReady } from "../shared/CatalogueReady";
import { DailySpecialCalendar } from "./DailySpecialCalendar";
import { DailySpecialEditor } from "./DailySpecialEditor";
import {
  buildDailySpecialPayload,
  dailySpecialToForm,
  type DailySpecialForm,
  emptyDailySpecialForm,
  specialDisplayName,
} from "./dailySpecialForm";
import { RecurringSpecialsPanel } from "./RecurringSpecialsPanel";

interface Target {
  special?: DailySpecial;
  form: DailySpecialForm;
}

/** The dishes that are put forward on a day. */
export function DailySpecialsTab() {
  const specials = useLoaded("specials", fetchDailySpecials);
  const lists = useCatalogueLists(tr("Erreur de chargement"));
  const { products, categories, menus } = lists;
  const isReady = lists.status === "ready";
  const { confirm, dialog } = useAdminConfirm();
  const [month, setMonth] = useState(() => todayKey().slice(0, 7));
  const [target, setTarget] = useState<Target>();

  const save = async (form: DailySpecialForm) => {
    const body = buildDailySpecialPayload(form);
    const edited = target?.special?.id;
    if (target && edited)
      await updateDailySpecial(edited, withStart(body, buildDailySpecialPayload(target.form)), async () => {
        const now = (await fetchDailySpecials()).find(({ id }) => id === edited);
        return now && buildDailySpecialPayload(dailySpecialToForm(now));
      });
    else await createDailySpecial(body);
    setTarget(undefined);
    specials.reload();
  };

  const remove = async ({ id }: DailySpecial) => {
    if (!(await confirm(tr("Supprimer le plat du jour"), tr("Cette action est definitive."), "danger"))) return;
    setTarget(undefined);

    try {
      await deleteDailySpecial(id);
    } catch (error) {
      reportError("DailySpecialsTab:catch", error);
      toast(tr("Suppression impossible"), "error");
    }

    specials.reload();
  };

  const create = (day?: string) => setTarget({ form: emptyDailySpecialForm(day) });
  const edit = (special: DailySpecial) => setTarget({ special, form: dailySpecialToForm(special) });
  const nameOf = (special: DailySpecial) => specialDisplayName(special, products);
  const count = specials.value?.length ?? 0;

  return (
    <PageBody>
      <div className="flex flex-wrap items-center justify-between gap-2">
        <h2 className={cn(ds.text.dialogTitle, "flex items-center gap-2")}>
          <ChefHat aria-hidden size={20} />
          {specials.value
            ? tr("{{p0}} plat{{p1}} du jour", { p0: count, p1: count > 1 ? "s" : "" })
            : tr("Plats du jour")}
        </h2>
        <POSButton variant="action" size="sm" disabled={!isReady} onClick={() => create()} className="px-4">
          <Plus aria-hidden size={18} />
          {tr("Nouveau plat du jour")}
        </POSButton>
      </div>
      <CatalogueReady lists={lists}>
        <LoadedList
          of={specials}
          empty={
            <EmptyState
              icon={<ChefHat size={40} />}
              title={tr("Aucun plat du jour")}
              description={tr("Mettez en avant un plat sur une date ou un jour recurrent")}
            />
          }
        >
          {(list) => (
            <div className="grid gap-3 lg:grid-cols-3">
              <div className="min-w-0 lg:col-span-2">
                <DailySpecialCalendar
                  specials={list}
                  nameOf={nameOf}
                  month={month}
                  onMonth={setMonth}
                  onCreate={create}
                  onEdit={edit}
                />
              </div>
              <RecurringSpecialsPanel
                specials={list}
                nameOf={nameOf}
                onEdit={edit}
                onDelete={(special) => void remove(special)}
              />
            </div>
          )}
        </LoadedList>
      </CatalogueReady>
      {target && (
        <DailySpecialEditor
          initialForm={target.form}
          isNew={!target.special}
          products={products}
          categories={categories}
          menus={menus}
          onSave={save}
          onDelete={() => target.special && void remove(target.special)}
          onClose={() => setTarget(undefined)}
        />
      )}
      {dialog}
    </PageBody>
  );
}
