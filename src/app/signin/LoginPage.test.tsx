import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter, Route, Routes } from "react-router";
import { afterAll, afterEach, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { authStore } from "@/core/session/authStore";
import { staffLockStore } from "@/core/staff/staffLockStore";
import { type BackEnd, openPageOnBackEnd, PASSWORD } from "@/core/testing/backEnd";
import { LoginPage } from "./LoginPage";

let backEnd: BackEnd;
const asked = vi.fn();

beforeAll(async () => {
  backEnd = await openPageOnBackEnd({
    extend: (app) => void app.addHook("preHandler", async (request) => asked(request.url, request.body)),
  });
  backEnd.addMember("bistro", "ana@bistro.test");
  backEnd.context.store.saveSetting("bistro", "restaurant-info", { name: "Bistro Ana" });
});
afterAll(() => backEnd.dispose());

beforeEach(() => {
  asked.mockClear();
  staffLockStore.getState().unlock();
  authStore.setState({ token: null, user: null, apiUrl: "", restaurantInfo: null });
});
afterEach(cleanup);

function openPage() {
  render(
    <MemoryRouter initialEntries={["/login"]}>
      <Routes>
        <Route path="/login" element={<LoginPage />} />
        <Route path="/" element={<p>La caisse</p>} />
      </Routes>
    </MemoryRouter>,
  );
  return userEvent.setup();
}

const email = () => screen.getByLabelText<HTMLInputElement>("Email");
const password = () => screen.getByLabelText<HTMLInputElement>("Mot de passe");
const submit = () => screen.getByRole("button", { name: "Se connecter" });

it("signs the till in on the page's own server, then asks who is there", async () => {
  const user = openPage();
  expect(document.activeElement).toBe(email());
  await user.type(email(), "  ana@bistro.test ");
  await user.type(password(), PASSWORD);
  await user.click(submit());
  await screen.findByText("La caisse");
  expect(asked).toHaveBeenCalledWith("/api/auth/login", {
    email: "ana@bistro.test",
    password: PASSWORD,
    clientApp: "caisse-app",
    deviceId: expect.stringMatching(/^caisse-/),
  });
  expect(staffLockStore.getState().locked).toBe(true);
  expect(authStore.getState().apiUrl).toBe("");
  await vi.waitFor(() => expect(authStore.getState().restaurantInfo?.name).toBe("Bistro Ana"));

  cleanup();
  authStore.getState().logout();
  openPage();
  expect([email().value, document.activeElement]).toEqual(["ana@bistro.test", password()]);
});

it("says what went wrong and keeps what was typed", async () => {
  const user = openPage();
  await user.type(email(), "leo@bistro.test");
  await user.type(password(), "wrong");

  const tryAgain = async () => {
    await user.click(submit());
    return (await screen.findByRole("alert")).textContent;
  };

  expect(await tryAgain()).toBe("Email ou mot de passe incorrect");
  expect([email().value, password().value]).toEqual(["leo@bistro.test", "wrong"]);
  for (let tries = 0; tries < 4; tries += 1) await tryAgain();
  expect(await tryAgain()).toBe("Trop d'essais. Patientez quelques minutes avant de recommencer.");

  await user.click(screen.getByRole("button", { name: "Paramètres avancés" }));
  const server = screen.getByLabelText("Serveur API");
  await user.type(server, "HTTP://127.0.0.1:1");
  asked.mockClear();
  expect(await tryAgain()).toBe("L'URL doit commencer par http:// ou https://");
  expect(asked).not.toHaveBeenCalled();
  await user.clear(server);
  await user.type(server, "http://127.0.0.1:1//");
  expect(await tryAgain()).toBe("Serveur API inaccessible : http://127.0.0.1:1");
  // Closed, the section has no say.
  await user.click(screen.getByRole("button", { name: "Paramètres avancés" }));
  expect(await tryAgain()).toBe("Trop d'essais. Patientez quelques minutes avant de recommencer.");
});

it("says why the server refuses somebody with the right password", async () => {
  const { accounts } = backEnd.context.sessions;
  backEnd.addMember("bistro", "eva@bistro.test");
  const eva = accounts.findByRef("eva@bistro.test")?.record;
  accounts.patch("bistro", eva?.id ?? "", { active: false });
  const user = openPage();
  await user.clear(email());
  await user.type(email(), "eva@bistro.test");
  await user.type(password(), PASSWORD);
  await user.click(submit());
  expect((await screen.findByRole("alert")).textContent).toBe(
    "Connexion refusee par le serveur (403) : Ce compte est désactivé.",
  );
});

it("passes on a forgotten password", async () => {
  const user = openPage();
  await user.type(email(), "ana@bistro");
  await user.click(screen.getByRole("button", { name: "Mot de passe oublie ?" }));
  const send = async () => user.click(await screen.findByRole("button", { name: "Envoyer le lien par email" }));
  await send();
  expect(screen.getByRole("alert").textContent).toBe("Email invalide");
  expect(asked).not.toHaveBeenCalled();
  await user.type(screen.getByRole("dialog").querySelector("input") as HTMLInputElement, ".test");
  await send();
  await screen.findByText("Verifiez votre boite mail (et le spam). Lien valide 1 heure.");
});
