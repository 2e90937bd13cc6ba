import { existsSync } from "node:fs";
import { join, relative } from "node:path";
import multipart from "@fastify/multipart";
import fastifyStatic, { type FastifyStaticOptions } from "@fastify/static";
import fastify, { type FastifyInstance, type FastifyReply, type FastifyRequest } from "fastify";
import { type DemoData, seedDemo } from "./demo/seed";
import { Api, type Context, type Messengers, OPEN_BYTES } from "./kernel/api";
import { checkLater } from "./kernel/checkLater";
import { BusinessClock } from "./kernel/clock";
import { closeDatabase, openDatabase } from "./kernel/database";
import { eraseIfDue } from "./kernel/erasure";
import { ApiError, diskFull, isDiskFull, StartError } from "./kernel/errors";
import { endFirstStart, takeFolder, tellAddress } from "./kernel/folder";
import { parseJson } from "./kernel/json";
import { LongWorks } from "./kernel/longWork";
import { mayCall } from "./kernel/origins";
import { Reader } from "./kernel/reader";
import { Realtime } from "./kernel/realtime";
import { Sessions } from "./kernel/sessions";
import { Store } from "./kernel/store";
import { ROUTES } from "./routes";
import { ORDER_COPIES, SCHEMAS } from "./schemas";

export interface ServerOptions {
  dataDir: string;
  host?: string;
  port?: number;
  /** The built till, served from the same address. */
  webDir?: string;
  /** The clock on the wall. */
  now?: () => Date;
  /** Further addresses from which a page may call. */
  allowedOrigins?: readonly string[];
  /** What an empty data folder is filled with: `full` unless told otherwise. */
  demo?: DemoData;
  messengers?: Messengers;
  /** More of the application: the desktop shell's bridge, a fault in a test. */
  extend?: (app: FastifyInstance, context: Context) => void | Promise<void>;
}

export interface RunningServer {
  url: string;
  context: Context;
  /** What can wait until people sell: the reading thread is loaded, and the whole data file is checked. */
  settle: () => void;
  close: () => Promise<void>;
}

const TWENTY_FIVE_MIB = 25 * 1024 * 1024;

/**
 * A till served from another address than the back end reads these answer headers too. Any other page gets no answer at
 * all.
 */
function allowOtherOrigins(app: FastifyInstance, others: readonly string[]) {
  app.addHook("onRequest", async (request, reply) => {
    const origin = request.headers.origin;
    if (!mayCall(request.headers, others))
      throw new ApiError(403, "ORIGIN_REFUSED", "Cette page n'a pas le droit d'appeler le serveur.");
    if (!origin) return;

    // Photos are fetched with credentials, for which a browser refuses the wildcard origin.
    reply.headers({
      "access-control-allow-origin": origin,
      "access-control-allow-credentials": "true",
      "access-control-expose-headers": "x-renewed-token, retry-after, content-disposition, date",
      vary: "Origin",
    });

    if (request.method === "OPTIONS") {
      return reply
        .headers({
          "access-control-allow-methods": "GET, POST, PUT, PATCH, DELETE",
          "access-control-allow-headers":
            request.headers["access-control-request-headers"] ?? "authorization, content-type",
          "access-control-max-age": "600",
        })
        .status(204)
        .send();
    }
  });
}

/** The built till. The names of its assets change with their content, so a device fetches each of them once. */
const webFiles = (root: string): FastifyStaticOptions => ({
  root,
  preCompressed: true,
  setHeaders: (reply, path) => {
    if (/^assets[\\/]/.test(relative(root, path))) reply.header("cache-control", "public, max-age=31536000, immutable");
    // In another site's frame, a press meant for that site would be one on the till.
    else reply.header("content-security-policy", "frame-ancestors 'self'");
  },
});

function answer({ status, code, message, details }: ApiError, reply: FastifyReply) {
  const { retryAfterSeconds } = details;
  if (typeof retryAfterSeconds === "number") void reply.header("retry-after", String(retryAfterSeconds));
  return reply.status(status).send({ ...details, code, message });
}

function answerErrors(app: FastifyInstance) {
  app.setErrorHandler((error: Error & { statusCode?: number }, request: FastifyRequest, reply) => {
    if (isDiskFull(error)) {
      console.error(`${request.method} ${request.url}`, error);
      return answer(diskFull(), reply);
    }

    if (error instanceof ApiError) return answer(error, reply);

    const status = error.statusCode ?? 500;
    if (status >= 500) console.error(`${request.method} ${request.url}`, error);

    return reply.status(status).send({
      code: status >= 500 ? "SERVER_ERROR" : "BAD_REQUEST",
      message: status >= 500 ? "Erreur du serveur" : error.message,
    });
  });
}

/**
 * Somebody who typed an address of their own gets the till, whose screens are behind the #. Calls and files stay
 * missing.
 */
function leadToTill(app: FastifyInstance) {
  app.setNotFoundHandler((request, reply) => {
    const [path = ""] = request.url.split("?");
    const isCallOrFile = path.startsWith("/api/") || path.includes(".");
    const wantsPage = request.method === "GET" && request.headers.accept?.includes("text/html");
    if (wantsPage && !isCallOrFile && path !== "/") return reply.redirect("/");

    return reply
      .status(404)
      .send({ message: `Route ${request.method}:${request.url} not found`, error: "Not Found", statusCode: 404 });
  });
}

/** What is written at the start finds no room either: whoever starts the till is told in a sentence. */
export async function startServer(options: ServerOptions): Promise<RunningServer> {
  try {
    return await open(options);
  } catch (error) {
    throw isDiskFull(error) ? new StartError(diskFull().message) : error;
  }
}

async function open(options: ServerOptions): Promise<RunningServer> {
  const release = takeFolder(options.dataDir);

  try {
    return await startOn(options, release);
  } catch (error) {
    release();
    throw error;
  }
}

async function startOn(options: ServerOptions, release: () => void): Promise<RunningServer> {
  const store = new Store(openDatabase(options.dataDir));
  for (const schema of SCHEMAS) store.withSchema(schema);
  const { now } = new BusinessClock(store, options.now ?? (() => new Date()));
  const allowedOrigins = options.allowedOrigins ?? [];
  const sessions = new Sessions(store, now);
  const realtime = new Realtime();
  const context: Context = {
    store,
    sessions,
    realtime,
    dataDir: options.dataDir,
    messengers: options.messengers ?? {},
    now,
  };

  seedDemo(context, options.demo);
  endFirstStart(options.dataDir);
  for (const copies of ORDER_COPIES) copies.renew(store);

  // Also what is read of a request to an address that does not exist. An endpoint that takes more says so itself.
  const app = fastify({ bodyLimit: OPEN_BYTES, forceCloseConnections: true });
  // The tills go by it, so it is the time that their sales are booked at and not that of the machine.
  app.addHook("onRequest", async (_request, reply) => void reply.header("date", now().toUTCString()));
  allowOtherOrigins(app, allowedOrigins);
  answerErrors(app);
  await app.register(multipart, { limits: { fileSize: TWENTY_FIVE_MIB } });
  // An empty body with a JSON content type is how browsers send a POST without a body.
  app.addContentTypeParser("application/json", { parseAs: "string" }, (_request, text, done) => {
    try {
      done(null, text === "" ? undefined : parseJson(String(text)));
    } catch {
      done(new ApiError(400, "INVALID_JSON", "Requête illisible"));
    }
  });
  await options.extend?.(app, context);
  const reader = new Reader(options.dataDir);
  const api = new Api(context, { app, reader, works: new LongWorks(store) });
  for (const family of ROUTES) family(api, context);

  if (options.webDir && existsSync(join(options.webDir, "index.html"))) {
    leadToTill(app);
    await app.register(fastifyStatic, webFiles(options.webDir));
  }

  const host = options.host ?? "127.0.0.1";
  const port = options.port ?? 3000;
  await app.ready();
  realtime.attach(app.server, sessions, allowedOrigins);
  let stopCheck: (() => void) | undefined;
  let hasServed = false;

  const close = async () => {
    stopCheck?.();
    // A call that waits for a card terminal would hold the stop up for minutes.
    app.server.closeAllConnections();
    await realtime.close();
    await app.close();
    await reader.close();
    // Whoever starts it on a port that is taken wants to read so at once, and not after minutes of rewriting.
    if (hasServed) eraseIfDue(store, options.dataDir);
    closeDatabase(store.db);
    release();
  };

  try {
    const url = await app.listen({ host, port });
    hasServed = true;
    tellAddress(store, url);

    const settle = () => {
      reader.start();
      stopCheck = checkLater(options.dataDir, () => (context.isDamaged = true));
    };

    return { url, context, settle, close };
  } catch (error) {
    await close().catch(() => undefined);
    const code = (error as { code?: string }).code;
    if (code === "EADDRINUSE")
      throw new StartError(`Port ${port} is already in use. Stop the other program, or set PORT to another number.`);
    if (code === "EACCES")
      throw new StartError(`Port ${port} may not be opened by this user. Set PORT to a number above 1023.`);
    if (code === "EADDRNOTAVAIL" || code === "ENOTFOUND")
      throw new StartError(`This machine has no address ${host}. Set HOST to one of its own addresses.`);
    throw error;
  }
}
