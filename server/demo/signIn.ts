import type { UserRole } from "@/core/permissions/catalogue";
import type { Context } from "../kernel/api";
import { secretMatches } from "../kernel/secrets";

export interface DemoMember {
  id: string;
  name: string;
  email: string;
  role: UserRole;
  pin: string;
}

export interface DemoRestaurant {
  id: string;
  members: readonly [DemoMember, ...DemoMember[]];
}

/** The first restaurant has a member of each role; its owner's sign-in is the one that the start shows. */
export const COMPTOIR: DemoRestaurant = {
  id: "comptoir-du-marche",
  members: [
    { id: "claire", name: "Claire", email: "claire@comptoir.example", role: "ADMIN", pin: "1234" },
    { id: "karim", name: "Karim", email: "karim@comptoir.example", role: "MANAGER", pin: "2345" },
    { id: "lea", name: "Léa", email: "lea@comptoir.example", role: "CASHIER", pin: "3456" },
    { id: "hugo", name: "Hugo", email: "hugo@comptoir.example", role: "CASHIER", pin: "4567" },
  ],
};

/** A second, smaller one, to switch to. */
export const KIOSQUE: DemoRestaurant = {
  id: "kiosque-des-quais",
  members: [{ id: "adele", name: "Adèle", email: "adele@kiosque.example", role: "ADMIN", pin: "1234" }],
};

/** One password for every demo account. `DEMO_PASSWORD` sets another one for a new data folder. */
export const demoPassword = (): string => process.env.DEMO_PASSWORD || "comptoir-demo";

/**
 * What to tell the person who starts the program, as long as the demo accounts still have the secrets they were
 * made with. Once the owner has changed the password, nothing is printed: anybody can read the console.
 */
export function demoSignIn({ sessions }: Pick<Context, "sessions">): string | null {
  const [owner] = COMPTOIR.members;
  const account = sessions.accounts.findByRef(owner.email)?.record;
  const password = demoPassword();
  if (!account || !secretMatches(password, account.passwordDigest)) return null;

  const pins = COMPTOIR.members
    .filter((member) => secretMatches(member.pin, sessions.accounts.find(COMPTOIR.id, member.id)?.pinDigest))
    .map(({ name, pin }) => `${name} ${pin}`);

  return [
    `Demo restaurant: sign in as ${owner.email} with the password ${password}`,
    ...(pins.length > 0 ? [`PINs: ${pins.join(", ")}`] : []),
  ].join("\n");
}
