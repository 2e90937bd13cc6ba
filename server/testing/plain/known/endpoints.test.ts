import { expect, it } from "vitest";
import { startTestServer } from "../../testServer";
import { KNOWN } from "./endpoints";

it("names endpoints as their routes do, or nobody would check them", async () => {
  const routes = new Set<string>();
  const server = await startTestServer({
    demo: "none",
    extend: (app) => {
      app.addHook("onRoute", ({ method, url }) => void routes.add(`${String(method)} ${url}`));
    },
  });

  await server.dispose();

  expect(Object.keys(KNOWN).filter((endpoint) => !routes.has(endpoint))).toEqual([]);
});
