import { act, cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, it } from "vitest";
import { askToCheckTicket } from "@/kitchen/queue/ticketsToCheck";
import type { KitchenTicketJob } from "@/kitchen/tickets/kitchenPlanner";
import { KitchenTickets } from "./KitchenTickets";

afterEach(cleanup);

const papers = [{ routeName: "Bar" } as KitchenTicketJob];

it("closes with the last ticket that is noted, and leaves the next one to whoever presses the sign", async () => {
  render(<KitchenTickets />);
  act(() => askToCheckTicket("41", "order-41", papers));
  await userEvent.click(screen.getByRole("button", { name: /bon\(s\) cuisine/ }));
  await userEvent.click(screen.getByRole("button", { name: /^C'est noté/ }));
  act(() => askToCheckTicket("42", "order-42", papers));
  expect(screen.getByRole("button", { name: /bon\(s\) cuisine/ })).toBeTruthy();
  expect(screen.queryByRole("dialog")).toBeNull();
});
