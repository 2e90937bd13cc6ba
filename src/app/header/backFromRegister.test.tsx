import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { createMemoryRouter, RouterProvider } from "react-router";
import { afterEach, expect, it } from "vitest";
import { AppHeader } from "./AppHeader";

afterEach(cleanup);

it("who changes the way of serving of an order under edit is led back to the orders, not to the register again", async () => {
  const router = createMemoryRouter([{ path: "*", element: <AppHeader /> }], { initialEntries: ["/"] });
  render(<RouterProvider router={router} />);
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole("button", { name })));
  await press("A emporter");
  expect(router.state.location.pathname).toBe("/manual");
  await press("Sur place");
  await press("A emporter");
  await press("Caisse");
  await act(() => router.navigate(-1));
  expect(router.state.location.pathname).toBe("/");
});
