import * as z from "zod/mini";
import { storage } from "@/core/lib/storage";
import { checkedRecord } from "@/core/lib/validation";

const userSchema = z.looseObject({
  id: z.string(),
  email: z.string(),
  name: z._default(z.nullable(z.string()), null),
  role: z.enum(["ADMIN", "MANAGER", "CASHIER", "SUPER_ADMIN"]),
  restaurantId: z.string(),
});

const loginResponseSchema = z.looseObject({ token: z.string(), user: userSchema });

/** The signed-in account. */
export type User = z.infer<typeof userSchema>;
export type LoginResponse = z.infer<typeof loginResponseSchema>;

/** Who the restaurant is, as its receipts print it. */
export interface RestaurantInfo {
  name: string;
  address: string;
  phone: string;
  siret: string | null;
  tvaNumber: string | null;
  [field: string]: unknown;
}

/** The account that this device was signed in with, if that can be read. */
export function storedUser(): User | null {
  const { success, data } = userSchema.safeParse(storage.getJson("caisse_user"));
  return success ? data : null;
}

export const parseUser = (value: unknown): User => checkedRecord("Utilisateur", userSchema, value);

export const parseLoginResponse = (value: unknown): LoginResponse =>
  checkedRecord("Reponse de connexion", loginResponseSchema, value);
