import { expect, it, onTestFinished } from "vitest";
import { startTestServer } from "../testing/testServer";
import { makeRestaurant } from "./newRestaurant";

it("makes an empty restaurant and its owner once, with a password that nobody can read again", async () => {
  const server = await startTestServer({ demo: "none" });
  onTestFinished(() => server.dispose());
  const { context } = server;
  const [, email, password] =
    /sign in as (\S+) with the password (\S+)/.exec(makeRestaurant(context, "Chez Zoé & Fils") ?? "") ?? [];

  expect(email).toBe("owner@chez-zoe-fils.example");

  const answer = await fetch(`${server.url}/api/auth/login`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ email, password }),
  });

  expect(await answer.json()).toMatchObject({ user: { role: "ADMIN", restaurantId: "chez-zoe-fils" } });

  // The same command the next morning, and one for another restaurant by mistake.
  expect(makeRestaurant(context, "Chez Zoé & Fils")).toBeUndefined();
  expect(makeRestaurant(context, "Chez Anne")).toMatch(/another restaurant/);
  expect(context.store.restaurants("account")).toEqual(["chez-zoe-fils"]);
});
