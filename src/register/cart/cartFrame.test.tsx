import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, it, vi } from "vitest";
import { deviceSettingsStore } from "@/settings/device/deviceSettingsStore";
import { CartItemCard } from "./CartItemCard";
import { CartPanelShell } from "./CartPanelShell";

afterEach(cleanup);

it("shows the letter of a picture that does not load, until there is another one", () => {
  const card = (image: string) => <CartItemCard name="Cola" fallbackInitial="C" image={image} lineTotal={3} />;
  const { container, rerender } = render(card("/a.png"));
  fireEvent.error(container.querySelector("img") as HTMLImageElement);
  expect(screen.getByText("C")).toBeDefined();
  rerender(card("/b.png"));
  expect(container.querySelector("img")?.getAttribute("src")).toBe("/b.png");
});

it("opens the line at a touch beside its buttons, not on them", async () => {
  const [onClick, onShowInfo, onMore] = [vi.fn(), vi.fn(), vi.fn()];
  const card = (isCombo: boolean) => (
    <CartItemCard
      name="Cola"
      fallbackInitial="C"
      isCombo={isCombo}
      lineTotal={3}
      onClick={onClick}
      onShowInfo={onShowInfo}
      quantityControls={
        <button type="button" onClick={onMore}>
          +
        </button>
      }
    />
  );
  const user = userEvent.setup();
  const { rerender } = render(card(false));
  await user.click(screen.getByRole("button", { name: "+" }));
  await user.click(screen.getByTitle("Voir la fiche produit"));
  expect([onMore, onShowInfo, onClick].map((call) => call.mock.calls.length)).toEqual([1, 1, 0]);
  await user.click(screen.getByText("Cola"));
  expect(onClick).toHaveBeenCalledOnce();
  rerender(card(true));
  expect(screen.queryByTitle("Voir la fiche produit")).toBeNull();
});

it("keeps the mark of a changed line when options are not shown", () => {
  const card = (editBadge?: string) => (
    <CartItemCard name="Cola" fallbackInitial="C" optionsLabel="Citron" editBadge={editBadge} lineTotal={3} />
  );
  const { rerender } = render(card());
  expect(screen.getByText("Citron")).toBeDefined();
  deviceSettingsStore.getState().setDisplayOption("cartOptions", false);
  rerender(card());
  expect(screen.queryByText("Citron")).toBeNull();
  rerender(card("Modifié"));
  expect(screen.getByText("Modifié")).toBeDefined();
  deviceSettingsStore.getState().setDisplayOption("cartOptions", true);
});

it("leads to the total while it is out of sight", async () => {
  const height = vi.spyOn(HTMLElement.prototype, "scrollHeight", "get").mockReturnValue(1000);
  vi.spyOn(HTMLElement.prototype, "clientHeight", "get").mockReturnValue(400);
  const frame = (footerInFlow: boolean) => (
    <CartPanelShell
      title="Panier"
      items={<p>Cola</p>}
      totalLabel="Total"
      totalValue="3,00 €"
      payLabel="Encaisser"
      footerInFlow={footerInFlow}
    />
  );
  const { container, rerender } = render(frame(true));
  const scroller = container.querySelector(".overflow-y-auto") as HTMLElement;
  const jump = () => screen.queryByRole("button", { name: "Aller au total" });
  expect(jump()).not.toBeNull();
  scroller.scrollTop = 580;
  fireEvent.scroll(scroller);
  await waitFor(() => expect(jump()).toBeNull());
  // Without an action there is no pay button either.
  expect(screen.queryByRole("button")).toBeNull();
  height.mockReturnValue(1100);
  fireEvent.scroll(scroller);
  await waitFor(() => expect(jump()).not.toBeNull());
  rerender(frame(false));
  expect(jump()).toBeNull();
  vi.restoreAllMocks();
});
