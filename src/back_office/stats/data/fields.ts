import * as z from "zod/mini";
import { toNumber } from "@/core/lib/json";

/* The fields of the statistics, as servers answer them: one may leave out what is 0, empty or unknown. */

/** Amounts arrive as numbers or decimal texts. */
export const figure = z.pipe(
  z.union([z.number(), z.string()]),
  z.transform((value) => toNumber(value)),
);
export const figureOrZero = z.pipe(
  z.nullish(figure),
  z.transform((value) => value ?? 0),
);

export const text = z.pipe(z.union([z.string(), z.number()]), z.transform(String));
export const textOrEmpty = z.pipe(
  z.nullish(text),
  z.transform((value) => value ?? ""),
);

export const orNull = <Part extends z.ZodMiniType>(part: Part) =>
  z.pipe(
    z.nullish(part),
    z.transform((value) => value ?? null),
  );
export const figureOrNull = orNull(figure);
export const textOrNull = orNull(text);

export const ifKnown = <Part extends z.ZodMiniType>(part: Part) =>
  z.optional(
    z.pipe(
      z.nullish(part),
      z.transform((value) => value ?? undefined),
    ),
  );

export const listOf = <Row extends z.ZodMiniType>(row: Row) =>
  z.pipe(
    z.nullish(z.array(row)),
    z.transform((rows) => rows ?? []),
  );
