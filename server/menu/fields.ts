import { z } from "zod";
import { round2 } from "@/core/lib/money";

/** Fields that the records of the menu share in the bodies of its endpoints. */
export const id = z.string().min(1).max(200);
export const ids = z.array(id).max(5000);
export const text = (max: number) => z.string().trim().max(max);
/**
 * In whole cents: a spreadsheet works prices out more exactly, and three at 9,994 € would be asked at 29,98 € and
 * booked at 29,97 €.
 */
export const price = z.number().min(0).max(1_000_000).overwrite(round2);
export const clock = z
  .string()
  .regex(/^([01]\d|2[0-3]):[0-5]\d$/)
  .nullable();
export const days = z.array(z.number().int().min(0).max(6)).max(7);

/** Screens show a photo by its full address and send that back; what is kept must survive a change of address. */
export const image = z
  .string()
  .max(5_000_000)
  .nullable()
  .transform((value) => value?.replace(/^https?:\/\/[^/]+(?=\/uploads\/)/, "") || null);
