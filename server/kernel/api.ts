import { createHash } from "node:crypto";
import type { FastifyInstance, FastifyReply, FastifyRequest } from "fastify";
import type { z } from "zod";
import { isManagerRole, type PermissionKey } from "@/core/permissions/catalogue";
import { onlyEdited } from "./edits";
import { ApiError, keyAlreadyUsed } from "./errors";
import type { LongWork, LongWorks } from "./longWork";
import type { Reader, SentFile } from "./reader";
import type { Realtime, Restricted } from "./realtime";
import type { Session, Sessions } from "./sessions";
import type { GivenTo, Store } from "./store";

export interface Message {
  to: string;
  subject?: string;
  text: string;
  /** An offer, and no answer to something that the customer did: people may refuse to get any more of them. */
  isOffer?: boolean;
}

/** Sends one message and says whether it left. To offers it adds the way to refuse further ones. */
export type Messenger = (message: Message) => Promise<boolean>;
export type Messengers = Partial<Record<"EMAIL" | "SMS", Messenger>>;

/** What every family of endpoints is built with. */
export interface Context {
  store: Store;
  sessions: Sessions;
  realtime: Realtime;
  dataDir: string;
  /** The accounts that this machine can send messages with. Without one nothing is sent, and the till says so. */
  messengers: Messengers;
  /** Set when the check after the start finds the data file damaged. */
  isDamaged?: boolean;
  /** The time of business, which never goes back. */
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
  /**
   * Tells every till of the restaurant, once the write is safe on disk. `restricted` says what members without a
   * certain right get instead.
   */
  emit: (event: string, payload: unknown, restricted?: Restricted) => void;
  /** Refuses with 403 unless the member holds the right: for rights that depend on the body. */
  require: (key: PermissionKey) => void;
  request: FastifyRequest;
  reply: FastifyReply;
}

/** A call that only reads, in the reading thread. What it emits reaches nobody: it has changed nothing. */
export type ReadingCall = Omit<Call, "body" | "request" | "reply">;

export interface EndpointOptions<Schema extends z.ZodType> {
  /**
   * One right, or several of which any one is enough. "anybody" is whoever is signed in. "by content" lets them in too,
   * and the handler asks for the right that the request needs (`call.require`).
   */
  permission: PermissionKey | readonly PermissionKey[] | "anybody" | "by content";
  /** The right alone does not open it: how the restaurant counts its money, and who may give some of it away. */
  isForManagers?: boolean;
  body?: Schema;
  /** Its answer holds a secret, and is not kept: asked for again, the work is done again. */
  isAnswerSecret?: boolean;
  /** How long the request may be, for photos and sheets: everything else fits into a mebibyte. */
  maxBytes?: number;
}

type Access = Pick<EndpointOptions<z.ZodType>, "permission" | "isForManagers">;

/** An answer as somebody with these rights sees it. */
type View = (answer: unknown, may: (key: PermissionKey) => boolean) => unknown;

/** A call that waits for something in between. Whatever it writes, it writes in `once`. */
export interface WaitingCall<Body = unknown> extends Call<Body> {
  /** One transaction, done once for each `idempotency-key`: a repeat gets the answer of the first. */
  once: <T>(work: () => Answer<T>) => T;
}

type Method = "GET" | "POST" | "PUT" | "PATCH" | "DELETE";

/** An answer is a plain value: a promise would leave the transaction before it is done. */
type Answer<T> = T extends Promise<unknown> ? never : T;

const MEBIBYTE = 1024 * 1024;
/** A sign-in is short. Nobody who has no session can fill the memory with long requests. */
export const OPEN_BYTES = 32 * 1024;

const bearer = (request: FastifyRequest): string | undefined =>
  /^Bearer (.+)$/.exec(request.headers.authorization ?? "")?.[1];

function parseBody<Schema extends z.ZodType>(schema: Schema | undefined, body: unknown): z.infer<Schema> {
  if (!schema) return body as z.infer<Schema>;

  const result = schema.safeParse(onlyEdited(body ?? {}));
  if (result.success) return result.data as z.infer<Schema>;

  // A message that we wrote in the schema is shown to the person. The library's own messages are English and only help
  // a developer.
  const isForPeople = ({ message }: { message: string }) => !/^(Invalid|Too |Unrecognized|Expected)/.test(message);
  const { issues } = result.error;
  throw new ApiError(400, "VALIDATION_ERROR", issues.find(isForPeople)?.message ?? "Données invalides", {
    errors: issues
      .filter((issue) => !isForPeople(issue))
      .map((issue) => `${issue.path.join(".") || "corps"} : ${issue.message}`),
  });
}

const forbidden = () => new ApiError(403, "FORBIDDEN", "Vous n'avez pas le droit de faire cette action");

/**
 * A repeat says the same again. It comes from who said it first, or from their till: whoever is signed in there when a
 * lost answer is asked for once more need not be the one who did it.
 */
function isRepeat(first: GivenTo, now: GivenTo): boolean {
  if (first.content !== now.content) return false;
  return first.memberId === now.memberId || (first.deviceId !== undefined && first.deviceId === now.deviceId);
}

const SECRETS = /(pin|password|secret|token|apikey|affiliatekey)$/i;

/**
 * Compares repeats without their secrets. There are only ten thousand PINs, so anybody could find the PIN from a quick
 * digest of the request. A till that sends another PIN uses a new key.
 */
const contentOf = (body: unknown): string =>
  createHash("sha256")
    .update(JSON.stringify(body ?? null, (name, value: unknown) => (SECRETS.test(name) ? "" : value)))
    .digest("base64url");

/**
 * Registers endpoints. Unless a call says `open`, the member must be signed in, and the whole endpoint runs in
 * one transaction: what it answered is on disk, and what it refused never happened. A write that carries an
 * `idempotency-key` header is done once; a repeat gets the first answer.
 */
export class Api {
  /** What the reading thread can be asked, by name. */
  private readonly readings = new Map<string, (question: never) => unknown>();
  private readonly views: View[] = [];

  /** `served` is missing in the reading thread: no requests arrive there, and it answers the questions itself. */
  constructor(
    readonly context: Context,
    private readonly served?: { app: FastifyInstance; reader: Reader; works: LongWorks },
  ) {}

  /**
   * What a family does once when the back end starts: writing, and clocks. The reading thread builds the same families
   * without it.
   */
  atStart(work: () => void): void {
    if (this.served) work();
  }

  /** What some members may not see is taken out of every answer here, also of one that is given again. */
  seenThrough(view: View): void {
    this.views.push(view);
  }

  private seenBy<T>(session: Session, answer: T): T {
    const may = (key: PermissionKey) => this.context.sessions.can(session, key);
    return this.views.reduce((seen, view) => view(seen, may) as T, answer);
  }

  private shown<T>(session: Session, work: () => T): T {
    try {
      return this.seenBy(session, work());
    } catch (error) {
      // A refusal may carry the order that it is about, with the customer's phone number in it.
      throw error instanceof ApiError
        ? new ApiError(error.status, error.code, error.message, this.seenBy(session, error.details))
        : error;
    }
  }

  get<T>(url: string, options: EndpointOptions<z.ZodType>, handle: (call: Call) => Answer<T>): void {
    this.add("GET", url, options, handle);
  }
  /**
   * A GET that only reads and may take long, for the figures of a year or all orders as a file (`Download`). It is
   * answered in the reading thread, where no sale waits for it; who asks, and with which right, is checked here as
   * everywhere.
   */
  longGet<T>(url: string, options: EndpointOptions<z.ZodType>, handle: (call: ReadingCall) => Answer<T>): void {
    const { sessions } = this.context;
    const read = this.reading(`GET ${url}`, (asked: Omit<ReadingCall, "emit" | "require">) =>
      this.shown(asked.session, () =>
        handle({
          ...asked,
          emit: () => undefined,
          require: (key) => {
            if (!sessions.can(asked.session, key)) throw forbidden();
          },
        }),
      ),
    );

    this.route("GET", url, options, async (request, reply) => {
      const { session, restaurantId, params, query, now } = this.signedIn(request, reply, options).call;
      const answer = await read({ session, restaurantId, params: { ...params }, query: { ...query }, now });
      if (typeof answer === "string") return reply.type("application/json; charset=utf-8").send(answer);

      return reply
        .headers({ "content-type": answer.type, "content-disposition": `attachment; filename="${answer.name}"` })
        .send(answer.content);
    });
  }

  /** A part of an endpoint that only reads and may take long. */
  question<Q, T>(name: string, handle: (question: Q) => Answer<T>): (question: Q) => Promise<T> {
    const read = this.reading(name, handle);
    return async (question) => JSON.parse(String(await read(question))) as T;
  }

  /** Writing that takes long: in small steps, gone on with after a restart. See `LongWorks`. */
  longWork<Q, T>(name: string, work: LongWork<Q, T>): (restaurantId: string, question: Q) => Promise<T> {
    if (this.served) return this.served.works.define(name, work);
    return () => Promise.reject(new Error(`${name} writes`));
  }

  private reading<Q>(name: string, handle: (question: Q) => unknown): (question: Q) => Promise<string | SentFile> {
    this.readings.set(name, handle);

    return (question) => {
      if (!this.served) throw new Error(`${name} is asked where it is answered`);
      return this.served.reader.ask({ name, question, now: this.context.now() });
    };
  }

  /** Answers in the reading thread. */
  read(name: string, question: unknown): unknown {
    const handle = this.readings.get(name);
    if (!handle) throw new Error(`Nobody reads ${name}`);
    return handle(question as never);
  }

  post<T, S extends z.ZodType>(
    url: string,
    options: EndpointOptions<S>,
    handle: (call: Call<z.infer<S>>) => Answer<T>,
  ): void {
    this.add("POST", url, options, handle);
  }
  put<T, S extends z.ZodType>(
    url: string,
    options: EndpointOptions<S>,
    handle: (call: Call<z.infer<S>>) => Answer<T>,
  ): void {
    this.add("PUT", url, options, handle);
  }
  patch<T, S extends z.ZodType>(
    url: string,
    options: EndpointOptions<S>,
    handle: (call: Call<z.infer<S>>) => Answer<T>,
  ): void {
    this.add("PATCH", url, options, handle);
  }
  delete<T>(url: string, options: EndpointOptions<z.ZodType>, handle: (call: Call) => Answer<T>): void {
    this.add("DELETE", url, options, handle);
  }

  /** An endpoint without a session (sign-in, health, public menu). It opens its own transaction where it writes. */
  open<T, S extends z.ZodType>(
    method: Method,
    url: string,
    options: { body?: S },
    handle: (call: Omit<Call<z.infer<S>>, "session" | "restaurantId" | "emit" | "require">) => T | Promise<T>,
  ): void {
    this.served?.app.route({
      method,
      url,
      bodyLimit: OPEN_BYTES,
      handler: async (request, reply) =>
        (await handle({ ...this.describe(request, reply), body: parseBody(options.body, request.body) })) ?? {},
    });
  }

  /**
   * An endpoint that must wait for something (a file, a terminal, a slow digest). It wraps its writes in `call.once`.
   */
  waiting<T, S extends z.ZodType>(
    method: Method,
    url: string,
    options: EndpointOptions<S>,
    handle: (call: WaitingCall<z.infer<S>>) => Promise<T>,
  ): void {
    this.route(method, url, options, async (request, reply) => {
      const { call, tellEveryone } = this.signedIn(request, reply, options);
      const once = <R>(work: () => R): R => this.once(call, method, work);
      const answer = await handle({ ...call, once, body: parseBody(options.body, request.body) });
      tellEveryone();
      return this.seenBy(call.session, answer ?? {});
    });
  }

  private add<T, S extends z.ZodType>(
    method: Method,
    url: string,
    options: EndpointOptions<S>,
    handle: (call: Call<z.infer<S>>) => T,
  ): void {
    this.route(method, url, options, (request, reply) => {
      const { call, tellEveryone } = this.signedIn(request, reply, options);
      const run = () => handle({ ...call, body: parseBody(options.body, request.body) }) ?? {};
      const write = () => (options.isAnswerSecret ? this.context.store.transaction(run) : this.once(call, method, run));
      void reply.send(this.shown(call.session, () => (method === "GET" ? run() : write())));
      tellEveryone();
    });
  }

  /** Who calls, and with which right, is known before anything of the body is read. */
  private route(
    method: Method,
    url: string,
    options: EndpointOptions<z.ZodType>,
    handler: (request: FastifyRequest, reply: FastifyReply) => unknown,
  ): void {
    this.served?.app.route({
      method,
      url,
      bodyLimit: options.maxBytes ?? MEBIBYTE,
      // The tests that call every endpoint make their requests from these schemas.
      config: { body: options.body } as object,
      onRequest: (request, _reply, done) => {
        this.requireSession(request, options);
        done();
      },
      handler,
    });
  }

  private once<T>(
    {
      request,
      reply,
      restaurantId,
      session,
      now,
    }: Pick<Call, "request" | "reply" | "restaurantId" | "session" | "now">,
    method: Method,
    work: () => T,
  ): T {
    const { store } = this.context;
    const header = request.headers["idempotency-key"];
    if (typeof header !== "string" || header === "") return store.transaction(work);

    const key = `${method} ${request.url.split("?")[0]} ${header}`;
    const givenTo: GivenTo = {
      memberId: session.account.id,
      content: contentOf(request.body),
      ...(session.deviceId ? { deviceId: session.deviceId } : {}),
    };

    return store.transaction(() => {
      const known = store.recall(restaurantId, key);
      if (known && !isRepeat(known.givenTo, givenTo)) throw keyAlreadyUsed();

      if (known) {
        void reply.status(known.status);
        return known.body as T;
      }

      const answer = work();
      store.remember(restaurantId, key, givenTo, reply.statusCode, answer, now);
      return answer;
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

  private requireSession(request: FastifyRequest, { permission, isForManagers }: Access): Session {
    const { sessions } = this.context;
    const session = sessions.read(bearer(request));
    const wanted = permission === "anybody" || permission === "by content" ? [] : [permission].flat();
    if (wanted.length > 0 && !wanted.some((key) => sessions.can(session, key))) throw forbidden();
    if (isForManagers && !isManagerRole(session.account.role))
      throw new ApiError(403, "FORBIDDEN", "Réservé au patron ou au manager.");
    return session;
  }

  private signedIn(request: FastifyRequest, reply: FastifyReply, access: Access) {
    const { sessions, realtime } = this.context;
    // Asked again: a long body may take a while, in which somebody lost a right.
    const session = this.requireSession(request, access);
    if (session.renewedToken) void reply.header("x-renewed-token", session.renewedToken);
    const events: Array<[event: string, payload: unknown, restricted?: Restricted]> = [];
    const call = {
      ...this.describe(request, reply),
      session,
      restaurantId: session.restaurantId,
      emit: (...event: (typeof events)[number]) => void events.push(event),
      require: (key: PermissionKey) => {
        if (!sessions.can(session, key)) throw forbidden();
      },
    };

    return { call, tellEveryone: () => events.forEach((event) => realtime.emit(session.restaurantId, ...event)) };
  }
}

/** One family of endpoints: a file of `server/routes` exports one. */
export type RouteFamily = (api: Api, context: Context) => void;
