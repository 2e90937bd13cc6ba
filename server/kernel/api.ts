import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import type { z } from "zod";
import type { PermissionKey } from "@/core/permissions/catalogue";
import { ApiError } from "./errors";
import type { Realtime } from "./realtime";
import type { Session, Sessions } from "./sessions";
import type { Store } from "./store";

/** What every family of endpoints is built with. */
export interface Context {
  store: Store;
  sessions: Sessions;
  realtime: Realtime;
  dataDir: string;
  now: () => Date;
}

/** One request, read and checked. */
export interface Call<Body = unknown> {
  session: Session;
  restaurantId: string;
  params: Readonly<Record<string, string>>;
  query: Readonly<Record<string, string | undefined>>;
  body: Body;
  now: Date;
  /** Tells every till of the restaurant, once the write is safe on disk. */
  emit: (event: string, payload: unknown) => void;
  /** Refuses with 403 unless the member holds the right: for rights that depend on the body. */
  require: (key: PermissionKey) => void;
  request: FastifyRequest;
  reply: FastifyReply;
}

export interface EndpointOptions<Schema extends z.ZodType> {
  /** One right, or several of which any one is enough. */
  permission?: PermissionKey | readonly PermissionKey[];
  body?: Schema;
}

type Method = "GET" | "POST" | "PUT" | "PATCH" | "DELETE";

/** An answer is a plain value: a promise would leave the transaction before it is done. */
type Answer<T> = T extends Promise<unknown> ? never : T;

const bearer = (request: FastifyRequest): string | undefined => /^Bearer (.+)$/.exec(request.headers.authorization ?? "")?.[1];

function parseBody<Schema extends z.ZodType>(schema: Schema | undefined, body: unknown): z.infer<Schema> {
  if (!schema) return body as z.infer<Schema>;
  const result = schema.safeParse(body ?? {});
  if (result.success) return result.data as z.infer<Schema>;
  throw new ApiError(400, "VALIDATION_ERROR", "Données invalides", {
    errors: result.error.issues.map((issue) => `${issue.path.join(".") || "corps"} : ${issue.message}`),
  });
}

/**
 * Registers endpoints. Unless a call says `open`, the member must be signed in, and the whole endpoint runs in
 * one transaction: what it answered is on disk, and what it refused never happened. A write that carries an
 * `idempotency-key` header is done once; a repeat gets the first answer.
 */
export class Api {
  constructor(
    private readonly app: FastifyInstance,
    readonly context: Context,
  ) {}

  get<T>(url: string, options: EndpointOptions<z.ZodType>, handle: (call: Call) => Answer<T>): void {
    this.add("GET", url, options, handle);
  }
  post<T, S extends z.ZodType>(url: string, options: EndpointOptions<S>, handle: (call: Call<z.infer<S>>) => Answer<T>): void {
    this.add("POST", url, options, handle);
  }
  put<T, S extends z.ZodType>(url: string, options: EndpointOptions<S>, handle: (call: Call<z.infer<S>>) => Answer<T>): void {
    this.add("PUT", url, options, handle);
  }
  patch<T, S extends z.ZodType>(url: string, options: EndpointOptions<S>, handle: (call: Call<z.infer<S>>) => Answer<T>): void {
    this.add("PATCH", url, options, handle);
  }
  delete<T>(url: string, options: EndpointOptions<z.ZodType>, handle: (call: Call) => Answer<T>): void {
    this.add("DELETE", url, options, handle);
  }

  /** An endpoint without a session (sign-in, health, public menu). It opens its own transaction where it writes. */
  open<T, S extends z.ZodType>(method: Method, url: string, options: { body?: S }, handle: (call: Omit<Call<z.infer<S>>, "session" | "restaurantId" | "emit" | "require">) => T | Promise<T>): void {
    this.app.route({
      method,
      url,
      handler: async (request, reply) => (await handle({ ...this.describe(request, reply), body: parseBody(options.body, request.body) })) ?? {},
    });
  }

  /** An endpoint that must wait for something (a file, a terminal). It wraps its own writes in `store.transaction`. */
  waiting<T, S extends z.ZodType>(method: Method, url: string, options: EndpointOptions<S>, handle: (call: Call<z.infer<S>>) => Promise<T>): void {
    this.app.route({
      method,
      url,
      handler: async (request, reply) => {
        const { call, tellEveryone } = this.signedIn(request, reply, options.permission);
        const answer = await handle({ ...call, body: parseBody(options.body, request.body) });
        tellEveryone();
        return answer ?? {};
      },
    });
  }

  private add<T, S extends z.ZodType>(method: Method, url: string, options: EndpointOptions<S>, handle: (call: Call<z.infer<S>>) => T): void {
    const { store } = this.context;
    this.app.route({
      method,
      url,
      handler: (request, reply) => {
        const { call, tellEveryone } = this.signedIn(request, reply, options.permission);
        const header = request.headers["idempotency-key"];
        const key = method === "GET" || typeof header !== "string" || header === "" ? undefined : `${method} ${request.url.split("?")[0]} ${header}`;
        const run = () => {
          const known = key && store.recall(call.restaurantId, key);
          if (known) {
            void reply.status(known.status);
            return known.body;
          }
          const answer = handle({ ...call, body: parseBody(options.body, request.body) }) ?? {};
          if (key) store.remember(call.restaurantId, key, reply.statusCode, answer, call.now);
          return answer;
        };
        const answer = method === "GET" ? run() : store.transaction(run);
        tellEveryone();
        void reply.send(answer);
      },
    });
  }

  private describe(request: FastifyRequest, reply: FastifyReply) {
    return {
      params: request.params as Record<string, string>,
      query: request.query as Record<string, string | undefined>,
      now: this.context.now(),
      request,
      reply,
    };
  }

  private signedIn(request: FastifyRequest, reply: FastifyReply, permission: EndpointOptions<z.ZodType>["permission"]) {
    const { sessions, realtime } = this.context;
    const session = sessions.read(bearer(request));
    if (session.renewedToken) void reply.header("x-renewed-token", session.renewedToken);
    const refuse = () => new ApiError(403, "FORBIDDEN", "Vous n'avez pas le droit de faire cette action");
    const wanted = permission === undefined ? [] : typeof permission === "string" ? [permission] : permission;
    if (wanted.length > 0 && !wanted.some((key) => sessions.can(session, key))) throw refuse();
    const events: Array<[string, unknown]> = [];
    const call = {
      ...this.describe(request, reply),
      session,
      restaurantId: session.restaurantId,
      emit: (event: string, payload: unknown) => void events.push([event, payload]),
      require: (key: PermissionKey) => {
        if (!sessions.can(session, key)) throw refuse();
      },
    };
    return { call, tellEveryone: () => events.forEach(([event, payload]) => realtime.emit(session.restaurantId, event, payload)) };
  }
}

/** One family of endpoints: a file of `server/routes` exports one. */
export type RouteFamily = (api: Api, context: Context) => void;
