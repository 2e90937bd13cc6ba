import { Megaphone, Plus } from "lucide-react";
import { useState } from "react";
import { useStore } from "zustand";
import { useCatalogueLists } from "@/back_office/shared/catalogue/useCatalogueLists";
import { menuAdminUiStore } from "@/back_office/shared/menuAdminUiStore";
import { useAdminConfirm } from "@/back_office/shared/useAdminConfirm";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds, EmptyState, PageBody, POSButton } from "@/ui/kit";
import { LoadedList } from "@/ui/page/LoadedList";
import { useLoaded } from "@/ui/page/useLoaded";
import { guardedNavigate } from "@/ui/unsaved";
import { CatalogueReady } from "../shared/CatalogueReady";
import { OfferEditorPanel } from "./OfferEditorPanel";
import { filterOffers, offerEmptyState } from "./offerList";
import { OfferRow } from "./OfferRow";
import { deleteOffer, fetchOffers, type Offer, updateOffer } from "./offers";

/** The promotions of the restaurant, with the editor of one beside them. */
export function OffersTab() {
  const offers = useLoaded("offers", fetchOffers);
  const lists = useCatalogueLists(tr("Erreur de chargement"));
  const { products, categories } = lists;
  const isReady = lists.status === "ready";
  const search = useStore(menuAdminUiStore, (state) => state.search);
  const { confirm, dialog } = useAdminConfirm();
  const [target, setTarget] = useState<{ offer?: Offer; turn: number }>();
  const [isBusy, setBusy] = useState(false);
  const open = (offer?: Offer) =>
    guardedNavigate(() => setTarget((current) => ({ ...(offer ? { offer } : {}), turn: (current?.turn ?? 0) + 1 })));

  const run = async (work: () => Promise<void>, success?: string) => {
    setBusy(true);

    try {
      await work();
      if (success) toast(success, "success");
    } catch {
      toast(tr("Erreur"), "error");
    } finally {
      setBusy(false);
      offers.reload();
    }
  };

  const remove = async ({ id, name }: Offer) => {
    if (!(await confirm(tr("Supprimer cette offre ?"), name, "danger"))) return;
    if (target?.offer?.id === id) setTarget(undefined);
    await run(() => deleteOffer(id), tr("Offre supprimee"));
  };

  const shown = offers.value && filterOffers(offers.value, products, categories, search);

  return (
    <>
      <PageBody>
        <div className="flex flex-wrap items-center justify-between gap-2">
          <h2 className={cn(ds.text.dialogTitle, "flex items-center gap-2")}>
            <Megaphone aria-hidden size={20} />
            {tr("Offres & plats du jour")} {shown && <span className="text-muted tabular-nums">({shown.length})</span>}
          </h2>
          <POSButton variant="action" size="sm" disabled={!isReady} onClick={() => open()} className="px-4">
            <Plus aria-hidden size={18} />
            {tr("Nouvelle offre")}
          </POSButton>
        </div>
        <CatalogueReady lists={lists}>
          <LoadedList
            of={{ ...offers, value: shown }}
            empty={<EmptyState icon={<Megaphone size={40} />} {...offerEmptyState(search)} />}
          >
            {(list) => (
              <ul className="flex flex-col gap-2">
                {list.map((offer) => (
                  <OfferRow
                    key={offer.id}
                    offer={offer}
                    products={products}
                    categories={categories}
                    isOpen={target?.offer?.id === offer.id}
                    isBusy={isBusy}
                    onToggle={() => void run(() => updateOffer(offer.id, { active: !offer.active }))}
                    onEdit={() => open(offer)}
                    onDelete={() => void remove(offer)}
                  />
                ))}
              </ul>
            )}
          </LoadedList>
        </CatalogueReady>
      </PageBody>
      {target && (
        <OfferEditorPanel
          key={target.turn}
          offer={target.offer}
          products={products}
          categories={categories}
          onClose={() => setTarget(undefined)}
          onSaved={() => {
            setTarget(undefined);
            offers.reload();
          }}
        />
      )}
      {dialog}
    </>
  );
}
