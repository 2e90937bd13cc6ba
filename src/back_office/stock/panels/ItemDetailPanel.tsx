/*
 * Shows one stock product in a side panel and sends edits to the server. The product is a prop, so
 * a result becomes visible only through the parent, by onProductUpdate. Edits go two ways: save
 * writes fields of the product, while move books a stock movement and reloads the history. Both
 * catch their errors, show a toast and answer true or false, so the sections below can react
 * without a catch of their own. The one-unit buttons put a step in front of move and shift the
 * shown count before the server has answered.
 */
import { ClipboardList, PackageCheck, PackageX } from "lucide-react";
import { useRef, useState } from "react";
import { SidePanel } from "@/back_office/shared/SidePanel";
import { addStockMovement, fetchProductStockMovements } from "@/back_office/shared/stock/movements";
import { backOnSale, OFF_SALE, updateStockQuantity } from "@/back_office/shared/stock/products";
import {
  type NewStockMovement,
  shownStock,
  type StockProduct,
  type StockUpdate,
} from "@/back_office/shared/stock/records";
import { StockBadge } from "@/back_office/shared/stock/StockBadge";
import { reportError } from "@/core/errors/reportError";
import { getAvailabilityStatus } from "@/core/menu/availability";
import { toast } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { cn, ds } from "@/ui/kit";
import { useLoaded } from "@/ui/page/useLoaded";
import { RESTOCKED_TO } from "../stockRows";
import { useStockChanges } from "../useStock";
import { MovementHistory } from "./MovementHistory";
import { PanelSection } from "./PanelSection";
import { ReorderSection } from "./ReorderSection";
import { ShortageSection } from "./ShortageSection";
import { StockCount } from "./StockCount";
import { StockMovementModal } from "./StockMovementModal";

interface ItemDetailPanelProps {
  product: StockProduct;
  onClose: () => void;
  /**
   * Takes a difference and not a new count, so quick taps add up and a failed one is undone by its
   * opposite.
   */
  onQuantityChange: (id: string, difference: number) => void;
  onProductUpdate: (id: string, patch: Partial<StockProduct>) => void;
}

/**
 * Rows added by each press of the button for more. With pages at 3 the request asks for 30 rows at
 * once, not for a third slice of 10, so movements booked meanwhile cannot shift a row between
 * slices.
 */
const HISTORY_PAGE = 10;
const square = cn(ds.button.base, ds.button.secondary, ds.focusRing, "size-12 text-base");

/** The stock of one product: what is left, how it came to that, and what happens when it runs low. */
export function ItemDetailPanel({ product, onClose, onQuantityChange, onProductUpdate }: ItemDetailPanelProps) {
  const { id, quantity, supplierName } = product;
  const [pages, setPages] = useState(1);
  const [isMoving, setMoving] = useState(false);
  // Quick steps still waiting for their answer. It is a ref because move reads it after an await,
  // where state would still hold the number of the render that started the call.
  const taps = useRef(0);
  const changes = useStockChanges();
  // Others sell meanwhile. The count alone would not tell: one that came and one that was sold leave it as it was.
  const history = useLoaded(
    `${id}:${pages}:${quantity}:${changes}`,
    () => fetchProductStockMovements(id, { limit: HISTORY_PAGE * pages }),
    { keepsLast: true },
  );

  // Answers false so that both catch blocks can return it directly as the result of save or move.
  const failed = (error: unknown, message: string) => {
    reportError("ItemDetailPanel", error);
    toast(message, "error");
    return false;
  };

  // Writes fields of the product and takes over what the server answers, not what was sent.
  // Nothing is shown in advance, so a failure needs no undoing.
  const save = async (changes: StockUpdate, done: string): Promise<boolean> => {
    try {
      const { data } = await updateStockQuantity(id, changes);
      onProductUpdate(id, shownStock(data));
      toast(done, "success");
      return true;
    } catch (error) {
      return failed(error, tr("Erreur"));
    }
  };

  // Books a movement and passes on the stock the server reports. With done as null a success stays
  // silent, which the quick steps use because the count itself already shows them.
  const move = async (movement: NewStockMovement, done: string | null, failure: string): Promise<boolean> => {
    try {
      const { stock } = await addStockMovement(id, movement);
      // Of several in a row, only the last answer knows them all.
      if (taps.current <= 1) onProductUpdate(id, shownStock(stock));
      // The key of the history changes with the quantity, but a stocktaking that confirms the
      // present count can leave the quantity alone. The explicit reload brings in that movement
      // too.
      history.reload();
      if (done) toast(done, "success");
      return true;
    } catch (error) {
      return failed(error, failure);
    }
  };

  // Example from a count of 5: two quick +1 taps show 6, then 7. The first answer finds taps at 2
  // and is passed over, as its 6 would make the count jump back. The second finds taps at 1 and is
  // taken over.
  const step = async (type: "IN" | "OUT") => {
    const difference = type === "IN" ? 1 : -1;
    // Raised before the request and lowered only after move has returned, so move still counts its
    // own tap: 1 means that no other is waiting.
    taps.current += 1;
    // The count follows the finger.
    onQuantityChange(id, difference);
    const isSaved = await move(
      { type, quantity: 1, reason: type === "IN" ? tr("Ajout rapide") : tr("Retrait rapide") },
      null,
      tr("Erreur stock"),
    );

    taps.current -= 1;
    // Takes back only the unit of this tap. If one of two taps from 5 fails, the shown 7 becomes 6
    // and the other tap stays counted.
    if (!isSaved) onQuantityChange(id, -difference);
  };

  const status = getAvailabilityStatus({ stock: product });
  const isStopped = status === "temporary_unavailable";
  // Not the opposite of isStopped. With a status that is neither of the two, both are false and
  // the button offers the way back on sale.
  const isOnSale = status === "available";
  const switchTitle = isOnSale ? tr("Mettre en rupture") : tr("Remettre en stock");

  const switchSale = () => {
    if (isOnSale) return save(OFF_SALE, tr("Mis en rupture"));
    // The answer may hold no quantity of its own; the message then names the present one.
    const back = backOnSale(product, RESTOCKED_TO);
    return save(back, tr("Remis en stock ({{p0}})", { p0: back.quantity ?? quantity }));
  };

  // A product that is not counted but on sale gets neither the reorder nor the shortage section.
  // StockCount also drops the buttons handed to it while quantity is null, so quick steps and the
  // detailed movement start only from a counted product.
  return (
    <SidePanel
      title={product.name}
      subtitle={[product.categoryName || tr("Sans categorie"), supplierName].filter(Boolean).join(" · ")}
      actions={<StockBadge stock={product} />}
      onClose={onClose}
    >
      <StockCount
        quantity={quantity}
        lowStockThreshold={product.lowStockThreshold}
        uncountedNote={
          !isStopped &&
          tr(
            "Stock illimite : quantite non suivie, toujours disponible a la vente. Aucune alerte ni mouvement possible.",
          )
        }
        onCount={(count) =>
          move(
            { type: "ADJUSTMENT", quantity: count, reason: tr("Ajustement manuel (inventaire)") },
            tr("Stock mis a jour : {{p0}}", { p0: count }),
            tr("Erreur mise a jour"),
          )
        }
        onThreshold={(lowStockThreshold) => save({ lowStockThreshold }, tr("Seuil mis a jour"))}
        onTrack={() => void save({ quantity: RESTOCKED_TO }, tr("Stock limite active (10)"))}
        onUntrack={() => void save({ quantity: null }, tr("Stock illimite"))}
      >
        <button type="button" disabled={(quantity ?? 0) <= 0} onClick={() => void step("OUT")} className={square}>
          -1
        </button>
        <button type="button" onClick={() => void step("IN")} className={square}>
          +1
        </button>
        <button
          type="button"
          title={tr("Mouvement detaille (livraison, casse, inventaire)")}
          aria-label={tr("Mouvement detaille (livraison, casse, inventaire)")}
          onClick={() => setMoving(true)}
          className={square}
        >
          <ClipboardList aria-hidden size={20} />
        </button>
        <button
          type="button"
          data-meaning={isOnSale}
          title={switchTitle}
          aria-label={switchTitle}
          onClick={() => void switchSale()}
          className={square}
        >
          {isOnSale ? <PackageX aria-hidden size={20} /> : <PackageCheck aria-hidden size={20} />}
        </button>
      </StockCount>
      <PanelSection title={tr("Mouvements & historique")} isOpenAtFirst>
        <MovementHistory history={history} onMore={() => setPages(pages + 1)} />
      </PanelSection>
      {quantity !== null && <ReorderSection product={product} save={save} onProductUpdate={onProductUpdate} />}
      {(quantity !== null || isStopped) && (
        <ShortageSection
          isStopped={isStopped}
          until={product.temporaryUnavailableUntil}
          reason={product.temporaryUnavailableReason}
          onSchedule={(until, reason) =>
            save(
              { isAvailable: false, temporaryUnavailableUntil: until, temporaryUnavailableReason: reason },
              tr("Rupture temporaire programmee"),
            )
          }
          onCancel={() => save({ isAvailable: true }, tr("Rupture temporaire annulee"))}
        />
      )}
      {isMoving && (
        <StockMovementModal
          product={product}
          onClose={() => setMoving(false)}
          onSubmit={async (movement) => {
            const isBooked = await move(
              movement,
              tr("Mouvement enregistre"),
              tr("Erreur lors de l'enregistrement du mouvement"),
            );

            // A failed booking leaves the dialog open with what was typed, ready for another try.
            // The same answer goes back to the dialog, which unlocks its button on false.
            if (isBooked) setMoving(false);
            return isBooked;
          }}
        />
      )}
    </SidePanel>
  );
}
