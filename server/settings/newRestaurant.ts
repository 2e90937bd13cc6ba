import { randomInt } from "node:crypto";
import type { Context } from "../kernel/api";
import { digestSecret } from "../kernel/secrets";
import { saveBusinessSettings } from "./business";
import { saveRestaurantInfo } from "./restaurantInfo";

/** Without the letters and digits that are taken for each other: it is read from one screen and typed on another. */
const LETTERS = "abcdefghjkmnpqrstuvwxyz23456789";
const drawPassword = (): string =>
  Array.from({ length: 14 }, (_, index) => (index % 5 === 4 ? "-" : LETTERS[randomInt(LETTERS.length)])).join("");

/** "Chez Paul & Fils" as a name in an address. */
const addressOf = (name: string): string =>
  name
    .normalize("NFD")
    .replaceAll(/\p{M}/gu, "")
    .toLowerCase()
    .replaceAll(/[^a-z0-9]+/g, "-")
    .replaceAll(/^-+|-+$/g, "")
    .slice(0, 40) || "restaurant";

/**
 * Makes this restaurant, empty, and its owner in a data folder without any, and gives what the owner signs in with:
 * nobody can read the password later. In a folder that has restaurants nothing is changed.
 */
export function makeRestaurant({ store, sessions, now }: Context, name: string): string | undefined {
  const id = addressOf(name);
  const there = store.restaurants("account");
  if (there.includes(id)) return undefined;
  if (there.length > 0)
    return `This data folder has another restaurant. For "${name}", set DATA_DIR to a folder of its own: that of its first start, or a new one.`;

  const email = `owner@${id}.example`;
  const password = drawPassword();

  store.transaction(() => {
    saveRestaurantInfo(store, id, { name });
    saveBusinessSettings(store, id, { features: { customerDisplay: true, sharedFloorPlan: true } });
    sessions.accounts.put(id, {
      id: `${id}-owner`,
      name: "Propriétaire",
      email,
      role: "ADMIN",
      active: true,
      passwordDigest: digestSecret(password),
      createdAt: now().toISOString(),
    });
  });

  return `${name}: sign in as ${email} with the password ${password}\nWrite it down: it is not shown again.`;
}
