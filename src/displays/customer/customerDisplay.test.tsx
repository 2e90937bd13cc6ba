/*
 * Checks the customer's display at two levels. The first tests call plain functions that read
 * messages, compare carts, explain the total and read the welcome; the others render the
 * slideshow, the keypad and the whole page. The page is driven from both ends: messages go in
 * through the global receiver as JSON text, and its answers are caught by a host object set up
 * before each test. Tests that wait for a timer switch to fake time before they render.
 */
import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { testProduct } from "@/core/testing/testProduct";
import { attractContentFromMenu } from "./attract/attractContent";
import { AttractSlideshow } from "./attract/AttractSlideshow";
import { LoyaltyPhoneKeypad } from "./checkout/LoyaltyPhoneKeypad";
import { CustomerDisplayPage } from "./CustomerDisplayPage";
import { displaySummaryLines, findChangedLine, findGrownLine, normalizeDisplayState } from "./displayState";
import { readDisplayMessage } from "./useDisplayMessages";

// Unmounting comes first, so that components clear their timers on the same clock that set them.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

/**
 * The name equals the id, so a line can be found on screen by its id. Fields in extra come last
 * and win.
 */
const line = (cartId: string, quantity = 1, extra: object = {}) => ({
  cartId,
  name: cartId,
  price: 4,
  quantity,
  ...extra,
});

describe("a message of the till", () => {
  it("is read whatever it holds", () => {
    // Only the first item is expected to survive: the second has a text as its price, and the
    // third is no object. Among the options, the blank and the null go, and the removed one is
    // written with "Sans".
    const items = [
      line("thé", 2, {
        selectedOptions: [{ name: "Menthe" }, { name: " " }, null, { name: "Sucre", removed: true }],
        addedBy: "customer",
        image: "",
      }),
      { ...line("eau"), price: "4" },
      3,
    ];

    // The zero, negative and NaN amounts are expected to go, as is the reward name that comes
    // without a discount. The loyalty message goes too while the cart has items.
    expect(
      normalizeDisplayState({
        items,
        total: 8,
        mode: "interactive",
        discount: 0,
        tip: -1,
        subtotal: Number.NaN,
        loyaltyRewardName: "Café",
        loyaltyMessage: "Merci",
        prompt: { step: "confirm" },
      }),
    ).toEqual({
      items: [{ ...line("thé", 2), optionsLabel: "Menthe, Sans Sucre", addedByCustomer: true }],
      total: 8,
      mode: "interactive",
      prompt: { step: "confirm" },
    });
    // With an empty cart it is the other way round: the message stays, trimmed, while prompt and
    // tip are dropped. A missing mode becomes "display".
    expect(normalizeDisplayState({ total: 3, loyaltyMessage: " Merci ", prompt: { step: "pay" }, tip: 2 })).toEqual({
      items: [],
      total: 3,
      mode: "display",
      loyaltyMessage: "Merci",
    });
    expect(normalizeDisplayState({ items: [], total: "x", prompt: { step: "pay" } })).toEqual({
      items: [],
      total: 0,
      mode: "display",
    });
    // Half off a price of 4 gives 2, with 4 kept as fullPrice. Both are prices for one piece,
    // whatever the quantity.
    expect(
      normalizeDisplayState({ items: [line("vin", 2, { lineDiscount: { type: "percent", value: 50 } })] })?.items,
    ).toEqual([{ ...line("vin", 2), price: 2, fullPrice: 4 }]);
  });

  it("changes its own part only", () => {
    expect(readDisplayMessage({ kind: "preview", product: null })).toEqual({ preview: undefined });
    expect(readDisplayMessage({ kind: "upsell", offer: { ruleId: "r", message: "?", products: [] } })).toEqual({
      upsell: undefined,
    });
    expect(readDisplayMessage({ kind: "catalog", categories: [{ id: 3 }] })).toEqual({ catalog: [] });
    // Without a list of categories the message is not taken for a catalog but read as a cart, here
    // an empty one.
    expect(readDisplayMessage({ kind: "catalog" })).toEqual({ data: { items: [], total: 0, mode: "display" } });
    expect(readDisplayMessage("noise")).toEqual({});
  });

  it("tells what changed in the cart", () => {
    const before = [line("a", 1), line("b", 2)];
    // Pairs the id of the line that changed with the id of the line that grew, since the two
    // functions can disagree.
    const changes = (after: typeof before) => [findChangedLine(before, after), findGrownLine(before, after)?.cartId];
    expect(changes([line("a", 2), line("b", 2)])).toEqual(["a", "a"]);
    // New options change a line without making it grow.
    expect(changes([line("a", 1, { optionsLabel: "x" }), line("b", 2)])).toEqual(["a", undefined]);
    // Line a is gone and b fell from 2 to 1: b has changed, but nothing grew.
    expect(changes([line("b", 1)])).toEqual(["b", undefined]);
    // A line that is merely removed is reported by neither function.
    expect(changes([line("a", 1)])).toEqual([undefined, undefined]);
    expect(changes([...before, line("c")])).toEqual(["c", "c"]);
  });

  it("explains the total, or says nothing", () => {
    // Each case adds its own amounts to this bare state. A subtotal alone, or a discount without a
    // subtotal, explains nothing and yields no lines.
    const state = { items: [], total: 9, mode: "display" as const };
    expect(displaySummaryLines({ ...state, subtotal: 10 })).toEqual([]);
    expect(displaySummaryLines({ ...state, discount: 1 })).toEqual([]);
    // Fixes wording, order and sign: formula, discount, reward and credit note are negative, tip
    // and delivery positive.
    expect(
      displaySummaryLines({
        ...state,
        subtotal: 20,
        formulas: [{ name: "Midi", saving: 2 }],
        discount: 1,
        loyaltyDiscount: 3,
        loyaltyRewardName: "Café",
        tip: 2,
        deliveryFee: 4,
        creditNote: 5,
      }).map(({ label, amount }) => `${label} ${amount}`),
    ).toEqual([
      "Sous-total 20",
      "Formule Midi -2",
      "Remise -1",
      "Offert : Café -3",
      "Pourboire 2",
      "Frais de livraison 4",
      "Avoir -5",
    ]);
  });
});

describe("the welcome", () => {
  // Changes rooted paths only, so the expected addresses show that both slides and logo pass
  // through it.
  const resolve = (path: string) => (path.startsWith("/") ? `http://till${path}` : path);
  it("comes from the restaurant's menu", () => {
    // The blank and the number must vanish from the screens, and a title of spaces counts as none.
    const config = {
      attractScreens: ["/a.png", " ", 3, "b.mp4.jpg", "c.MP4?v=2"],
      attractTitle: " ",
      attractSubtitle: " Midi ",
    };

    expect(attractContentFromMenu({ config, restaurant: { logo: "/l.svg" } }, resolve)).toEqual({
      slides: [
        { kind: "image", src: "http://till/a.png" },
        { kind: "image", src: "b.mp4.jpg" },
        { kind: "video", src: "c.MP4?v=2" },
      ],
      subtitle: "Midi",
      logo: "http://till/l.svg",
    });
    expect(attractContentFromMenu({ config: { ...config, attractVideo: "v.webm" } }, resolve).slides).toEqual([
      { kind: "video", src: "v.webm" },
    ]);
    // Even an unreadable menu yields a list of slides, so callers need not check for one.
    expect(attractContentFromMenu("noise", resolve)).toEqual({ slides: [] });
  });

  it("turns its pictures, passes over those that fail, and ends in words", () => {
    // Has to come before render, because the first slide sets its timer on mounting.
    vi.useFakeTimers();
    const slides = ["a.png", "b.png", "c.png"].map((src) => ({ kind: "image" as const, src }));
    const { container } = render(<AttractSlideshow content={{ slides }} restaurantName="Le Comptoir" />);
    // Only the sharp slides carry shadow-float, so the blurred copies behind them are not counted.
    const pictures = () => [...container.querySelectorAll<HTMLImageElement>("img.shadow-float")];
    // The leaving slide is drawn first, which makes the last picture the current one.
    const current = () => pictures().at(-1)?.getAttribute("src");
    const pass = (ms: number) => act(() => void vi.advanceTimersByTime(ms));
    expect(current()).toBe("a.png");
    pass(8000);
    // Right after the turn both are there: a fading out, b on top.
    expect(pictures().map((picture) => picture.getAttribute("src"))).toEqual(["a.png", "b.png"]);
    // Longer than the 800 ms fade, so only b is left.
    pass(900);
    expect(pictures()).toHaveLength(1);
    const fail = () => fireEvent.error(pictures().at(-1) as HTMLImageElement);
    // Dropping b leaves a and c with the index still at 1, so c appears without waiting for a
    // turn.
    fail();
    expect(current()).toBe("c.png");
    pass(8000);
    expect(current()).toBe("a.png");
    // The first failure removes a and brings back c, the second removes c, and no slide remains.
    fail();
    fail();
    screen.getByText("Bienvenue chez Le Comptoir");
    screen.getByText("Votre commande s'affichera ici");
    expect(container.querySelector("img")).toBeNull();
  });
});

it("takes a phone number of ten digits, and no other", () => {
  const onSubmit = vi.fn();
  render(<LoyaltyPhoneKeypad disabled={false} onSubmit={onSubmit} onSkip={() => undefined} />);
  const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }));
  const isReady = () => !(screen.getByRole("button", { name: "Valider" }) as HTMLButtonElement).disabled;
  // Ten digits, but a number starting with 00 is refused, so length alone does not enable the
  // button.
  for (const digit of "0012345678") press(digit);
  expect(isReady()).toBe(false);
  press("Effacer");
  // Eleven presses: the final 9 is ignored, so the number ends in 78.
  for (const digit of "06123456789") press(digit);
  screen.getByText("06 12 34 56 78");
  // Leaves nine digits, too few to submit; the 9 pressed next completes 0612345679.
  press("Supprimer le dernier chiffre");
  expect(isReady()).toBe(false);
  press("9");
  press("Valider");
  expect(onSubmit).toHaveBeenCalledWith("0612345679");
});

describe("the screen", () => {
  // Collects the action of each message the page posts, or "ready" for a message without one.
  const sent: unknown[] = [];
  beforeEach(() => {
    // Emptied in place, because the host's closure keeps pushing to this same array.
    sent.length = 0;
    globalThis.VarnoDisplayHost = {
      postMessage: (text) => void sent.push((JSON.parse(text) as { action?: unknown }).action ?? "ready"),
    };
  });
  // The optional call does nothing when no receiver is installed, so render has to come first.
  // Wrapping it in act applies the update before the next check.
  const show = (data: unknown) =>
    act(() => globalThis.__varnoDisplayReceive?.(JSON.stringify({ type: "update", data })));
  // Compares the whole text of an element, and throws if two elements match.
  const has = (text: string) => screen.queryByText(text) !== null;
  const cart = { items: [line("thé")], total: 4, mode: "display" };
  const preview = { kind: "preview", product: { kind: "info", name: "Burger", price: 9, basePrice: 9, groups: [] } };

  it("shows one thing at a time, and takes each answer once", () => {
    vi.useFakeTimers();
    render(<CustomerDisplayPage />);
    expect(sent).toEqual(["ready"]);
    show(cart);
    // What was there before the screen started is no news.
    expect([has("Votre commande"), has("Ajouté à votre commande"), has("Retour caisse")]).toEqual([true, false, false]);
    // The quantity rises from 1 to 2, which counts as an addition and brings up the notice.
    show({ ...cart, items: [line("thé", 2)] });
    expect(has("Ajouté à votre commande")).toBe(true);
    act(() => void vi.advanceTimersByTime(2500));
    expect(has("Ajouté à votre commande")).toBe(false);

    show(preview);
    expect([has("Le vendeur vous présente"), has("Votre commande")]).toEqual([true, false]);
    const asking = { ...cart, items: [line("thé", 2)], prompt: { step: "confirm" } };
    // The question takes precedence over the preview, although the preview has not been withdrawn.
    show(asking);
    expect([has("Le vendeur vous présente"), has("Votre commande")]).toEqual([false, true]);
    fireEvent.click(screen.getByRole("button", { name: "Je confirme" }));
    // The till repeats the same question after its answer; the two clicks that follow must send
    // nothing.
    show(asking);
    fireEvent.click(screen.getByRole("button", { name: "Je confirme" }));
    fireEvent.click(screen.getByRole("button", { name: "Il y a une erreur" }));
    // Skips the "ready" of the start: three clicks, one answer.
    expect(sent.slice(1)).toEqual([{ type: "confirm" }]);
    // Another step is a new question, so the buttons take an answer again.
    show({ ...asking, prompt: { step: "tip", options: [3] } });
    fireEvent.click(screen.getByRole("button", { name: "3 €" }));
    expect(sent.at(-1)).toEqual({ type: "tip", amount: 3 });

    // The preview sent earlier is still held, so it is taken back before the question ends.
    show({ kind: "preview", product: null });
    // An emptied cart with a loyalty message brings the thanks, which give way to the empty cart
    // within ten seconds.
    show({ items: [], total: 0, mode: "interactive", loyaltyMessage: "12 points" });
    expect([has("Merci et à bientôt !"), has("12 points")]).toEqual([true, true]);
    act(() => void vi.advanceTimersByTime(10_000));
    expect([has("Merci et à bientôt !"), has("Votre panier est vide")]).toEqual([false, true]);
  });

  it("keeps the cashier's product in a corner while the customer orders", () => {
    render(<CustomerDisplayPage />);
    // Only the line added by the customer gets a button for one more, and at a quantity of 20 that
    // button is disabled; hence a single true.
    show({ ...cart, mode: "interactive", items: [line("thé", 20, { addedBy: "customer" }), line("eau")] });
    expect(
      screen.getAllByRole("button", { name: "Ajouter un" }).map((button) => (button as HTMLButtonElement).disabled),
    ).toEqual([true]);
    show(preview);
    // Shrinks the preview to its corner and gives the cart back its place; clicking the corner
    // opens it again.
    fireEvent.click(screen.getByRole("button", { name: "Réduire" }));
    expect([has("Chez le vendeur"), has("Panier")]).toEqual([true, true]);
    fireEvent.click(screen.getByText("Chez le vendeur"));
    expect([has("Chez le vendeur"), has("Le vendeur vous présente")]).toEqual([false, true]);
  });

  it("puts what the customer is choosing aside while the till asks them something, and forgets it once they paid", () => {
    render(<CustomerDisplayPage />);
    show(cart);
    const small = { id: "petite", name: "Petite", price: 0, isDefault: false, isAvailable: true };
    // One choice is required, which makes the product open a dialog with its sizes.
    const sizes = { id: "taille", name: "Taille", type: "SINGLE", minSelect: 1, freeCount: 0, items: [small] };
    show({
      kind: "upsell",
      offer: {
        ruleId: "r",
        message: "Soif ?",
        products: [testProduct("Limonade", { optionGroups: [sizes as never] })],
      },
    });
    fireEvent.click(screen.getByRole("button", { name: /^Limonade/i }));
    // The pressed state is what tells a chosen size from one merely on offer.
    const isChosen = () => screen.queryByRole("button", { name: /^Petite/, pressed: true }) !== null;
    fireEvent.click(screen.getByRole("button", { name: /^Petite/ }));
    expect(isChosen()).toBe(true);
    show({ ...cart, prompt: { step: "loyalty" } });
    expect(screen.queryByRole("dialog")).toBeNull();
    screen.getByText("Vous avez une carte fidélité ?");
    // The cashier hears that something is missing, and goes back to the cart.
    show(cart);
    // Still pressed after the loyalty question, so the choice was set aside and not lost.
    expect(isChosen()).toBe(true);
    // Payment, an empty cart and then a new one: no message withdraws the offer, yet the next
    // customer must not find the dialog.
    show({ ...cart, prompt: { step: "pay" } });
    show({ items: [], total: 0, mode: "display" });
    show(cart);
    expect(screen.queryByRole("dialog")).toBeNull();
  });
});
