// @vitest-environment node
import { readdirSync, readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { expect, it } from "vitest";
import { OPEN_SOURCE_CREDITS } from "./credits";

const root = fileURLToPath(new URL("../../", import.meta.url));
const sources = readdirSync(root, { recursive: true, encoding: "utf8" }).filter(
  (path) => /\.(tsx?|css)$/.test(path) && !/\.test\.|testing\//.test(path),
);

/** Under which name a package is thanked, where it is not its own. */
const CREDITED_AS: Readonly<Record<string, string>> = {
  react: "React",
  "react-dom": "React",
  "react-router": "React Router",
  zustand: "Zustand",
  "socket.io-client": "Socket.IO",
  zod: "Zod",
  "@noble/hashes": "noble-hashes",
  "@dnd-kit/core": "dnd kit",
  "@dnd-kit/sortable": "dnd kit",
  "@dnd-kit/utilities": "dnd kit",
  "@tanstack/react-virtual": "TanStack Virtual",
  "@xyflow/react": "React Flow",
  recharts: "Recharts",
  papaparse: "Papa Parse",
  tailwindcss: "Tailwind CSS",
  "lucide-react": "Lucide",
  "@fontsource-variable/gabarito": "Gabarito",
  "@fontsource-variable/inter": "Inter",
  "@sentry/browser": "Sentry",
};

const packageName = (specifier: string) =>
  specifier
    .split("/")
    .slice(0, specifier.startsWith("@") ? 2 : 1)
    .join("/");

it("thanks the authors of everything that the till is built with", () => {
  const used = new Set<string>();

  for (const path of sources) {
    for (const [, specifier = ""] of readFileSync(root + path, "utf8").matchAll(
      /(?:from |import\(|@import |^import )"([^"]+)"/gm,
    )) {
      if (!/^[.]|^@\//.test(specifier)) used.add(packageName(specifier));
    }
  }

  const thanked = OPEN_SOURCE_CREDITS.map(({ name }) => name);
  expect(used.size).toBeGreaterThan(10);
  expect([...used].filter((name) => !thanked.includes(CREDITED_AS[name] ?? name))).toEqual([]);
});
