import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it, onTestFinished, vi } from "vitest";
import { notifStore } from "@/core/notify/notifStore";
import { openPageOnBackEnd } from "@/core/testing/backEnd";
import { signIn } from "@/core/testing/signIn";
import { AccountDeletionCard } from "./AccountDeletionCard";

it("asks a server that says nothing of a deletion for one, and tells why it says no", async () => {
  const backEnd = await openPageOnBackEnd({
    extend: (app) =>
      void app.addHook("preHandler", async ({ url }, reply) => {
        if (url.endsWith("/delete-request")) return reply.status(400).send({ error: "Mot de passe incorrect" });
      }),
  });

  onTestFinished(() => backEnd.dispose());
  backEnd.addMember("bistro", "ana@bistro.test");
  await signIn();
  render(<AccountDeletionCard />);
  const ask = screen.getByRole("button", { name: "Demander la suppression du compte" });
  await vi.waitFor(() => expect(ask).toHaveProperty("disabled", false), 10_000);
  fireEvent.click(ask);
  fireEvent.change(await screen.findByLabelText(/^Mot de passe/), { target: { value: "oublié" } });
  fireEvent.click(screen.getByRole("button", { name: "Supprimer" }));
  await vi.waitFor(() =>
    expect(notifStore.getState().notifs).toMatchObject([{ message: "Mot de passe incorrect", type: "error" }]),
  );
});
