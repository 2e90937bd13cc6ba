/*
 * Draws the customer's screen from the state that useDisplayMessages delivers and returns each
 * choice with sendDisplayAction, leaving the order itself untouched here. A prompt comes first:
 * while it lasts, the preview, the notice, the upsell offer and the dialogs stay out of view, and
 * the answer passes through usePromptAnswers. Otherwise main() tries an open preview, then the
 * catalogue with its cart, then the thank-you or slideshow, and last the order list. Local state
 * covers the open dialogs and whether the preview is docked.
 */
import { Activity, useState } from "react";
import type { CustomerDisplayAction } from "@/core/display/displayMessages";
import { DISPLAY_WINDOW_NAME, sendDisplayAction } from "@/core/display/displayTransport";
import { isRecord } from "@/core/lib/json";
import { storage } from "@/core/lib/storage";
import { windowRole } from "@/core/lib/windowRole";
import type { Product } from "@/core/menu/menu";
import { getDesktopShell } from "@/core/platform/desktopShell";
import { tr } from "@/i18n";
import { toOptionRefs } from "@/pricing/options";
import { ProductInfoModal } from "@/register/catalog/ProductInfoModal";
import type { DisplayPrompt } from "@/register/display/displaySteps";
import { hasOptionGroups } from "@/register/options/catalogProducts";
import { OptionsModal } from "@/register/options/OptionsModal";
import { usePageTitle } from "@/ui/page/usePageTitle";
import { AttractSlideshow } from "./attract/AttractSlideshow";
import { useAttractContent } from "./attract/useAttractContent";
import { DisplayThankYou } from "./checkout/DisplayThankYou";
import { LoyaltyPhoneKeypad } from "./checkout/LoyaltyPhoneKeypad";
import { TipChooser } from "./checkout/TipChooser";
import "./display.css";
import { DisplayHeader } from "./DisplayHeader";
import { DisplayOrderList } from "./DisplayOrderList";
import { DisplayTotalsFooter } from "./DisplayTotalsFooter";
import { ItemAddedNotice } from "./ItemAddedNotice";
import { DisplayCart } from "./ordering/DisplayCart";
import { DisplayCatalog } from "./ordering/DisplayCatalog";
import { UpsellOfferSheet } from "./ordering/UpsellOfferSheet";
import { MinimisedPreviewCard } from "./preview/MinimisedPreviewCard";
import { PreviewPanel } from "./preview/PreviewPanel";
import { useCartChanges } from "./useCartChanges";
import { useDisplayMessages } from "./useDisplayMessages";
import { useDisplayScale } from "./useDisplayScale";

export function readStoredRestaurantName(): string | undefined {
  // Stored JSON can have any shape, so a missing record, a name that is no string and a name of
  // blanks all end up as an empty string here.
  const info = storage.getJson("caisse_restaurant_info");
  const name = isRecord(info) && typeof info.name === "string" ? info.name.trim() : "";
  // DisplayHeader falls back with ??, which would keep an empty string, so that becomes undefined.
  return name || undefined;
}

/** A screen of its own has no way back to the till: the customer stands before it. */
function isHosted(): boolean {
  if (globalThis.VarnoDisplayHost !== undefined) return true;
  // A till that found no second screen shows this page itself, shell or not, and must find back.
  if (windowRole !== "display") return false;
  // A window with the display role counts as hosted when the shell offers a display or when it
  // bears the shared window name. Otherwise the header gets its back button.
  return getDesktopShell()?.display !== undefined || window.name === DISPLAY_WINDOW_NAME;
}

/**
 * Changing just the hash moves to the other page without reloading the application.
 */
const backToTill = () => {
  globalThis.location.hash = "#/more";
};

/** Answers to the till's questions; each is given once. */
function usePromptAnswers(prompt: DisplayPrompt | undefined) {
  const step = prompt?.step;
  // The answer is stored with the step it belongs to, so an answer to "loyalty" can't disable the
  // controls of "tip".
  const [answered, setAnswered] = useState<{ step: DisplayPrompt["step"] | undefined; isAnswered: boolean }>({
    step,
    isAnswered: false,
  });

  // Resets during render, before the children see a stale answer; the comparison keeps this from
  // looping. A spell without a prompt resets it too, so the same step asked again later starts
  // unanswered.
  if (answered.step !== step) setAnswered({ step, isAnswered: false });

  return {
    isAnswered: answered.isAnswered && answered.step === step,
    answer: (action: CustomerDisplayAction) => {
      // Recorded without waiting for the till, so the next render already disables the controls.
      setAnswered({ step, isAnswered: true });
      sendDisplayAction(action);
    },
  };
}

interface Choice {
  product: Product;
  /**
   * True for a product taken from the upsell sheet. It is kept through the options dialog, so that
   * the action sent at the end still carries the upsell flag.
   */
  isSuggestion: boolean;
}

/**
 * Sends the product's id and option references, but no price. For an ordinary pick the upsell key
 * is absent, not false.
 */
const addItem = ({ product, isSuggestion }: Choice, options: Parameters<typeof toOptionRefs>[0] = []) =>
  sendDisplayAction({
    type: "add-item",
    menuItemId: product.id,
    options: toOptionRefs(options),
    ...(isSuggestion ? { upsell: true } : {}),
  });

/** The screen that faces the customer. Everything on it comes from the till, and every choice goes back there. */
export function CustomerDisplayPage() {
  usePageTitle(tr("Écran client"));
  const { data, catalog, preview, upsell } = useDisplayMessages();
  // The function itself is passed, so storage is read at mount and not on every render; a name
  // changed later needs a remount.
  const [restaurantName] = useState(readStoredRestaurantName);
  const attract = useAttractContent();
  const [choice, setChoice] = useState<Choice>();
  const [shownProduct, setShownProduct] = useState<Product>();
  const [isMinimised, setMinimised] = useState(false);
  const [wasAsked, setWasAsked] = useState(false);
  const { items, prompt, loyaltyMessage } = data;
  const { isAnswered, answer } = usePromptAnswers(prompt);

  const isInteractive = data.mode === "interactive";
  const isBusy = choice !== undefined || shownProduct !== undefined;
  // An open dialog docks the preview even if the customer never minimised it, and closing the
  // dialog brings it back to full size. Outside interactive mode this stays false.
  const isDocked = isInteractive && (isMinimised || isBusy);
  const shownPreview = prompt ? undefined : preview;
  const isPreviewOpen = shownPreview !== undefined && !isDocked;
  // An emptied cart undoes the minimising, so that it doesn't carry over to the next order.
  const { highlightedId, notice } = useCartChanges(items, { isDocked, onEmptied: () => setMinimised(false) });

  // The offer waits until nothing else claims attention. Picking an offered product that has
  // options sets choice, which takes the sheet away while its dialog is open.
  const hasRoomForOffer = !prompt && !isPreviewOpen && !notice && !isBusy;

  useDisplayScale();

  // A product with option groups has to pass through OptionsModal before it is sent; any other
  // goes out at once.
  const pick = (next: Choice) => {
    if (hasOptionGroups(next.product)) setChoice(next);
    else addItem(next);
  };

  const closeDialogs = () => {
    setChoice(undefined);
    setShownProduct(undefined);
  };

  // Who has paid is gone. When the payment is given up, they find the dish that they were composing as they left it.
  const isAsked = prompt !== undefined;

  // Acts when a prompt appears or ends, not when one step follows another. After it ends, 0 items
  // close the dialogs, while 2 items leave them as they were.
  if (wasAsked !== isAsked) {
    setWasAsked(isAsked);
    if (!isAsked && items.length === 0) closeDialogs();
  }

  // Steps other than "loyalty" and "tip" show the order list, as does having no prompt.
  const question = () => {
    if (prompt?.step === "loyalty") {
      return (
        <LoyaltyPhoneKeypad
          disabled={isAnswered}
          onSubmit={(phone) => answer({ type: "loyalty-phone", phone })}
          onSkip={() => answer({ type: "loyalty-skip" })}
        />
      );
    }

    if (prompt?.step === "tip")
      return (
        <TipChooser
          options={prompt.options}
          disabled={isAnswered}
          onChoose={(amount) => answer({ type: "tip", amount })}
        />
      );
    return <DisplayOrderList items={items} highlightedId={highlightedId} />;
  };

  const main = () => {
    // The minimise button is offered in interactive mode only, because isDocked can't become true
    // elsewhere.
    if (shownPreview && isPreviewOpen)
      return (
        <PreviewPanel preview={shownPreview} {...(isInteractive ? { onMinimise: () => setMinimised(true) } : {})} />
      );

    if (isInteractive && !prompt && !loyaltyMessage) {
      // From the md breakpoint up, the wrapper around the cart has display: contents, so the cart
      // sits directly beside the catalogue. Below it, the wrapper takes 45% of the height.
      return (
        <div className="flex min-h-0 flex-1 max-md:flex-col">
          <DisplayCatalog
            catalog={catalog}
            onPick={(product) => pick({ product, isSuggestion: false })}
            onShowInfo={setShownProduct}
          />
          <div className="h-[45%] shrink-0 border-t border-border md:contents">
            <DisplayCart
              data={data}
              highlightedId={highlightedId}
              onSetQuantity={(cartId, quantity) => sendDisplayAction({ type: "set-quantity", cartId, quantity })}
            />
          </div>
        </div>
      );
    }

    // With items in the order, a loyalty message doesn't stop here: the list and totals are drawn
    // instead.
    if (items.length === 0)
      return loyaltyMessage ? (
        <DisplayThankYou message={loyaltyMessage} />
      ) : (
        <AttractSlideshow content={attract} restaurantName={restaurantName} />
      );

    return (
      <>
        {question()}
        <DisplayTotalsFooter
          data={data}
          isAnswered={isAnswered}
          onConfirm={() => answer({ type: "confirm" })}
          onReportError={() => answer({ type: "report-error" })}
        />
      </>
    );
  };

  // Activity hides the dialogs without unmounting them, so half-chosen options survive a prompt.
  // The upsell sheet is keyed by its rule, so an offer from another rule starts with fresh state.
  return (
    <main className="flex h-full flex-col overflow-hidden bg-background text-main select-none">
      <DisplayHeader
        restaurantName={restaurantName}
        logo={attract?.logo}
        {...(isHosted() ? {} : { onBack: backToTill })}
      />
      {main()}
      {shownPreview && isDocked && (
        <MinimisedPreviewCard
          preview={shownPreview}
          onExpand={() => {
            // Both calls are needed: either a minimised preview or an open dialog would keep it
            // docked.
            setMinimised(false);
            closeDialogs();
          }}
        />
      )}
      {!prompt && notice && <ItemAddedNotice item={notice.item} compact={notice.compact} />}
      {upsell && hasRoomForOffer && (
        <UpsellOfferSheet
          key={upsell.ruleId}
          offer={upsell}
          onAdd={(product) => pick({ product, isSuggestion: true })}
          onDismiss={() => sendDisplayAction({ type: "upsell-dismiss" })}
        />
      )}
      {/* The till takes no more products while it waits for an answer to what the dialogs would cover. */}
      <Activity mode={isAsked ? "hidden" : "visible"}>
        {choice && (
          <OptionsModal
            item={choice.product}
            onConfirm={(options) => {
              addItem(choice, options);
              setChoice(undefined);
            }}
            onClose={() => setChoice(undefined)}
          />
        )}
        {shownProduct && <ProductInfoModal item={shownProduct} onClose={() => setShownProduct(undefined)} />}
      </Activity>
    </main>
  );
}
