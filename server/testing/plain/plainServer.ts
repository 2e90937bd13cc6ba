import type { FastifyInstance, FastifyRequest } from "fastify";
import { asRecord } from "@/core/lib/json";
import type { Context } from "../../kernel/api";
import { ApiError } from "../../kernel/errors";
import { withAmountTexts } from "./amounts";
import { CASH } from "./cash";
import { type Difference, type EventDifference, without } from "./difference";
import { KITCHEN } from "./kitchen";
import { KNOWN } from "./known/endpoints";
import { ANYTHING, unknownFields } from "./known/known";
import { withoutNulls } from "./lean";
import { MENU } from "./menu";
import { ORDERS } from "./orders";
import { PAYMENTS } from "./payments";
import { SESSION } from "./session";
import { SETTINGS } from "./settings";
import { TABLES } from "./tables";

const ALL = [...SESSION, ...ORDERS, ...PAYMENTS, ...CASH, ...KITCHEN, ...TABLES, ...MENU, ...SETTINGS];
const ENDPOINTS = ALL.filter((difference): difference is Difference => "at" in difference);
const EVENTS = ALL.filter((difference): difference is EventDifference => "event" in difference);

const ALLOWED_HEADERS = "authorization, content-type";
/** A page at another address cannot read the `date`. */
const EXPOSED_HEADERS = "x-renewed-token, retry-after, content-disposition";
/** What browsers send by themselves has neither form. */
const isOurHeader = (name: string) => name === "idempotency-key" || name.startsWith("x-");

const fits = (pattern: string | RegExp, name: string) =>
  typeof pattern === "string" ? pattern === name : pattern.test(name);
const endpointOf = ({ method, routeOptions }: FastifyRequest) => `${method} ${routeOptions.url}`;
const differencesAt = (request: FastifyRequest) => ENDPOINTS.filter(({ at }) => fits(at, endpointOf(request)));

/**
 * Makes the back end play a restaurant's own server while it is asked to: our additions are taken away on both sides of
 * the wire.
 */
export function playPlain(
  app: FastifyInstance,
  context: Context,
  { missed, isPlain }: { missed: string[]; isPlain: () => boolean },
): void {
  /** It checks strictly what it gets, as a careful server does. */
  const refuse = (request: FastifyRequest, unknown: readonly string[]) => {
    if (unknown.length === 0) return;

    const errors = unknown.map((name) => `${endpointOf(request)} : ${name} inconnu`);
    missed.push(...errors);
    throw new ApiError(400, "VALIDATION_ERROR", "Données invalides", { errors });
  };

  app.addHook("onRequest", async (request, reply) => {
    if (!isPlain()) return;
    // The desktop shell's bridge is at the same address, and no part of the server.
    if (request.url.startsWith("/shell-bridge/")) return;

    refuse(request, Object.keys(request.headers).filter(isOurHeader));
    if (!differencesAt(request).some(({ isMissing }) => isMissing)) return;

    missed.push(endpointOf(request));

    return reply
      .status(404)
      .send({ message: `Route ${request.method}:${request.url} not found`, error: "Not Found", statusCode: 404 });
  });

  app.addHook("preHandler", async (request) => {
    if (!isPlain()) return;
    refuse(request, unknownFields([request.query, request.body], KNOWN[endpointOf(request)] ?? ANYTHING));
    const body = asRecord(request.body);

    for (const { ignores = [], needs = [], before } of differencesAt(request)) {
      for (const field of ignores) delete body[field];
      const lacking = needs.filter((field) => body[field] === undefined);
      if (lacking.length > 0)
        throw new ApiError(400, "VALIDATION_ERROR", "Données invalides", {
          errors: lacking.map((field) => `${field} : requis`),
        });

      before?.(body, { request, context });
    }
  });

  app.addHook("onSend", async (request, reply, payload) => {
    if (!isPlain()) return payload;

    if (reply.hasHeader("access-control-allow-headers"))
      void reply.header("access-control-allow-headers", ALLOWED_HEADERS);
    if (reply.hasHeader("access-control-expose-headers"))
      void reply.header("access-control-expose-headers", EXPOSED_HEADERS);
    if (typeof payload !== "string" || !String(reply.getHeader("content-type")).includes("json")) return payload;

    const changed = (answer: unknown, { lacks = [], after }: Difference) =>
      without(after ? after(asRecord(answer), { request, context }) : answer, lacks);

    const answer = differencesAt(request)
      .filter(({ lacks, after }) => lacks ?? after)
      .reduce(changed, JSON.parse(payload));

    return JSON.stringify(withAmountTexts(withoutNulls(answer)));
  });

  const { realtime } = context;
  const emit = realtime.emit.bind(realtime);

  realtime.emit = (restaurantId, event, payload, restricted) => {
    if (!isPlain()) return emit(restaurantId, event, payload, restricted);

    const differences = EVENTS.filter((difference) => fits(difference.event, event));
    if (differences.some(({ isMissing }) => isMissing === true || isMissing?.(asRecord(payload)))) return;

    const lacks = differences.flatMap((difference) => difference.lacks ?? []);
    const asSent = (value: unknown) => withAmountTexts(withoutNulls(without(value, lacks)));
    emit(restaurantId, event, asSent(payload), restricted && { ...restricted, without: asSent(restricted.without) });
  };
}
