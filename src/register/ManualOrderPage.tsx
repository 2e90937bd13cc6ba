import { useCallback, useEffect, useState } from "react";
import { useStore } from "zustand";
import type { Combo, Product } from "@/core/menu/menu";
import { notifStore } from "@/core/notify/notifStore";
import { tr } from "@/i18n";
import { editingOrderStore } from "@/register/editing/editingOrderStore";
import { LazyDialog } from "@/ui/dialogs";
import { pressedAt } from "@/ui/keyboard/strayPresses";
import { cn } from "@/ui/kit";
import { useFloatingPlace } from "@/ui/page/floatingPlace";
import { useBack } from "@/ui/page/useBack";
import { useIsShown } from "@/ui/page/useIsShown";
import { CartPanel } from "./cart/CartPanel";
import { CartStore } from "./cart/CartStore";
import { originOf } from "./cart/soldCart";
import { useClearCart } from "./cart/useClearCart";
import { sellableProduct } from "./catalog/cartPrices";
import { catalogStore } from "./catalog/catalogStore";
import { ProductInfoModal } from "./catalog/ProductInfoModal";
import { CheckoutDialogs } from "./checkout/CheckoutDialogs";
import { checkoutStore, closeCheckoutDialogs } from "./checkout/checkoutStore";
import { hasEarlierPayment, maySellCart } from "./checkout/earlier/earlierPayment";
import { saveEditWithoutPayment } from "./checkout/edits/saveEdit";
import { handlePaymentChoice } from "./checkout/handlePaymentChoice";
import { awaitSaleBefore } from "./checkout/nextPayment";
import { openPayment } from "./checkout/paymentGuard";
import { feeFound, isFeeSought } from "./delivery/deliveryZoneStore";
import { useDeliveryAddress } from "./delivery/useDeliveryAddress";
import { useDisplayCheckoutFlow } from "./display/useDisplayCheckoutFlow";
import { comboComposer, deliveryAddressDialog } from "./lazyParts";
import { hasOptionGroups } from "./options/catalogProducts";
import { OptionsModal } from "./options/OptionsModal";
import { CartToggle } from "./page/CartToggle";
import { EditBanner } from "./page/EditBanner";
import { useEditedOrder } from "./page/editedOrder";
import { RegisterCatalog } from "./page/RegisterCatalog";
import { warnOfStock } from "./page/stockWarning";
import { useCartShown } from "./page/useCartShown";
import { useDisplayPreviews } from "./page/useDisplayPreviews";
import { useProductPicker } from "./page/useProductPicker";
import { useRegisterHotkeys } from "./page/useRegisterHotkeys";
import { useScannedProducts } from "./page/useScannedProducts";

/** The counter: what the restaurant sells beside what this customer takes. */
export function ManualOrderPage() {
  const goBack = useBack();
  const { picked, addCatalogProduct, editLineOptions, closePicker, confirmOptions } = useProductPicker();
  const { isAddressOpen, openAddress, closeAddress } = useDeliveryAddress();
  const { clearCart, dialog: clearCartDialog } = useClearCart();
  const [shownProduct, setShownProduct] = useState<Product | null>(null);
  const [combo, setCombo] = useState<Combo | null>(null);
  const { isCartShown, setCartShown } = useCartShown();
  const isProcessing = useStore(checkoutStore, (state) => state.isProcessing);
  const menuItemById = useStore(catalogStore, (state) => state.menuItemById);
  const unresolvedLines = useStore(CartStore, (state) => state.editedOrder?.unresolvedLines);
  const editedOrder = useEditedOrder();

  // On a phone there is no column: they stand beside the way to the cart.
  useFloatingPlace({ end: "var(--cart-column-width)" });
  // A payment that is being charged goes on; one that nobody has chosen yet is not asked for on another page.
  useEffect(() => closeCheckoutDialogs, []);
  useEffect(warnOfStock, []);

  const isPaymentOpen = useStore(checkoutStore, (state) => state.dialog === "payment");
  const isPaying = useStore(checkoutStore, ({ dialog, isProcessing }) => dialog !== null || isProcessing);
  const { start: askCustomer } = useDisplayCheckoutFlow({
    isPaymentOpen,
    isPaying,
    onReportError: () => {
      closeCheckoutDialogs();
      notifStore
        .getState()
        .addNotif(tr("Le client signale une erreur dans sa commande : verifiez le panier avec lui"), "error");
    },
  });
  const isShown = useIsShown();
  const previewOptions = useDisplayPreviews(shownProduct, picked?.product);

  const pay = useCallback(async () => {
    if (checkoutStore.getState().isProcessing && !(await awaitSaleBefore())) return;
    // Asked first and only then awaited: without an earlier payment the dialog opens at once with the tap.
    if (hasEarlierPayment() && !(await maySellCart())) return;

    if (isFeeSought()) {
      await feeFound();
      if (!isShown.current) return;
    }

    const step = openPayment();
    if (step === "delivery-address") openAddress();
    if (step === "pay") askCustomer();
  }, [openAddress, askCustomer, isShown]);

  const canEditItemOptions = useCallback(
    (menuItemId: string, cartId: string) =>
      hasOptionGroups(menuItemById.get(menuItemId)) && !unresolvedLines?.includes(originOf(cartId)),
    [menuItemById, unresolvedLines],
  );
  const showItemInfo = useCallback((menuItemId: string) => {
    const product = catalogStore.getState().menuItemById.get(menuItemId);
    // At the price of its tile and its line, not at that of another way of serving.
    setShownProduct(product ? sellableProduct(product) : null);
  }, []);

  const leaveEdit = () => {
    CartStore.getState().clear();
    editingOrderStore.getState().exitEditMode();
    goBack();
  };

  const saveEdit = async () => {
    const askedAt = pressedAt();
    if (isFeeSought()) await feeFound();
    // Whoever went elsewhere meanwhile, or serves the next customer, stays there.
    if ((await saveEditWithoutPayment()) && isShown.current && pressedAt() === askedAt) goBack();
  };

  useScannedProducts(addCatalogProduct, picked !== null);
  useRegisterHotkeys({
    pay,
    clearCart,
    choosePayment: (method) => void handlePaymentChoice(method),
    escape: () => {
      const { dialog, isPayLaterOpen } = checkoutStore.getState();
      if (isPayLaterOpen) checkoutStore.setState({ isPayLaterOpen: false });
      // What guests have paid so far is only in the split payment: it sees to the key itself.
      else if (dialog && dialog !== "split-payment") closeCheckoutDialogs();
      else closePicker();
    },
  });

  return (
    <div className="flex h-full min-h-0 flex-col">
      <h1 className="sr-only">{tr("Caisse")}</h1>
      <div className="flex min-h-0 flex-1">
        <div
          className={cn(
            "min-w-0 flex-1 flex-col md:flex md:pb-(--caisse-bottom-nav-clearance)",
            isCartShown ? "hidden" : "flex",
          )}
        >
          <RegisterCatalog
            onAddItem={addCatalogProduct}
            onShowItemInfo={setShownProduct}
            onSelectCombo={setCombo}
            isPicking={picked !== null}
          />
        </div>
        <div className={cn("min-h-0 w-full md:flex md:w-auto", isCartShown ? "flex" : "hidden")}>
          <CartPanel
            onPay={pay}
            isProcessing={isProcessing}
            onSell={addCatalogProduct}
            onEditItem={editLineOptions}
            canEditItemOptions={canEditItemOptions}
            onShowItemInfo={showItemInfo}
            onOpenDeliveryModal={openAddress}
            editBanner={
              editedOrder && <EditBanner order={editedOrder} onCancel={leaveEdit} onSave={() => void saveEdit()} />
            }
          />
        </div>
      </div>
      <CartToggle isCartShown={isCartShown} onToggle={() => setCartShown(!isCartShown)} />

      {picked && (
        <OptionsModal
          key={picked.id}
          item={picked.product}
          {...(picked.line ? { initialSelectedOptions: picked.line.selectedOptions, confirmLabel: tr("Valider") } : {})}
          onConfirm={(options, price) => confirmOptions(picked, options, price)}
          quantity={picked.line?.quantity}
          notice={picked.line?.notice}
          onClose={closePicker}
          onSelectionChange={previewOptions}
        />
      )}
      {combo && (
        <LazyDialog
          component={comboComposer}
          title={combo.name}
          onClose={() => setCombo(null)}
          props={{
            combo,
            onConfirm: (selections, price) => {
              CartStore.getState().addComboItem(combo, selections, price);
              setCombo(null);
            },
          }}
        />
      )}
      {shownProduct && <ProductInfoModal item={shownProduct} onClose={() => setShownProduct(null)} />}
      {isAddressOpen && (
        <LazyDialog
          component={deliveryAddressDialog}
          title={tr("Livraison")}
          onClose={closeAddress}
          props={{ onConfirm: closeAddress }}
        />
      )}
      <CheckoutDialogs />
      {clearCartDialog}
    </div>
  );
}
