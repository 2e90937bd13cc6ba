import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, it, vi } from "vitest";
import { PageBoundary } from "./PageBoundary";

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

it("keeps a page that fails to its own place, with a way on", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  let isBroken = true;

  const Page = () => {
    if (isBroken) throw new Error("An answer that nobody expected");
    return <p>Le stock</p>;
  };

  const onSell = vi.fn();
  const till = (place: string) => (
    <>
      <nav>Caisse</nav>
      <PageBoundary place={place} onSell={onSell}>
        <Page />
      </PageBoundary>
    </>
  );
  const { rerender } = render(till("/stock"));
  const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
  screen.getByText("Caisse");
  await press("Retour à la caisse");
  expect(onSell).toHaveBeenCalledOnce();
  await press("Reessayer");
  screen.getByText("Une erreur est survenue");

  isBroken = false;
  rerender(till("/stock"));
  await press("Reessayer");
  screen.getByText("Le stock");
  isBroken = true;
  rerender(till("/stock"));
  isBroken = false;
  rerender(till("/menu"));
  screen.getByText("Le stock");
});
