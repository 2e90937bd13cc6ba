import type { FastifyRequest } from "fastify";
import { isRecord, type JsonRecord } from "@/core/lib/json";
import type { Context } from "../../kernel/api";

export interface PlainCall {
  request: FastifyRequest;
  context: Context;
}

/** In what a restaurant's own server differs from our back end, at some endpoints. */
export interface Difference {
  /** Method and address as the route names them: "PUT /api/admin/formulas/:id". */
  at: string | RegExp;
  /** It does not have them. */
  isMissing?: true;
  /** Fields of the body of which it makes nothing. */
  ignores?: readonly string[];
  /** Without one of these fields the record is not whole, and is refused. */
  needs?: readonly string[];
  /** Fields that its answers and refusals do not have, at any depth. */
  lacks?: readonly string[];
  /** Anything else, before the endpoint: it may change the body, or throw an `ApiError`. */
  before?: (body: JsonRecord, call: PlainCall) => void;
  /** Anything else, after it: gives the answer that is sent. */
  after?: (answer: JsonRecord, call: PlainCall) => unknown;
}

/** In what its events differ. */
export interface EventDifference {
  event: string | RegExp;
  /** It does not send them; with a function, not those for which it holds. */
  isMissing?: true | ((payload: JsonRecord) => boolean);
  lacks?: readonly string[];
}

export type Differences = ReadonlyArray<Difference | EventDifference>;

export function without(value: unknown, fields: readonly string[]): unknown {
  if (Array.isArray(value)) return value.map((entry) => without(entry, fields));
  if (!isRecord(value)) return value;

  return Object.fromEntries(
    Object.entries(value).flatMap(([field, inner]) =>
      fields.includes(field) ? [] : [[field, without(inner, fields)]],
    ),
  );
}
