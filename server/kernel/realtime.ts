import type { Server as HttpServer } from "node:http";
import { type DefaultEventsMap, Server } from "socket.io";
import type { PermissionKey } from "@/core/permissions/catalogue";
import { mayCall } from "./origins";
import type { Session, Sessions } from "./sessions";

const room = (restaurantId: string) => `restaurant:${restaurantId}`;
const memberRoom = (accountId: string) => `member:${accountId}`;

/** What an event says to those who may not see all of it. */
export interface Restricted {
  needs: PermissionKey;
  /** The payload for everybody else. */
  without: unknown;
}

/** Tills only listen on this channel: whoever sends much is broken, or is no till. */
const MAX_MESSAGE_BYTES = 4096;
const MAX_MESSAGES_A_MINUTE = 60;

type Channel = Server<DefaultEventsMap, DefaultEventsMap, DefaultEventsMap, { session: Session; talked: number }>;

interface Waiting {
  restaurantId: string;
  event: string;
  payload: unknown;
  restricted: Restricted | undefined;
}

const isEmpty = (payload: unknown): boolean =>
  typeof payload === "object" && payload !== null && Object.keys(payload).length === 0;

/** The event channel: one room a restaurant, entered with the token of the session. */
export class Realtime {
  private io: Channel | undefined;
  private sessions: Sessions | undefined;
  private waiting: Waiting[] = [];
  private timer: ReturnType<typeof setImmediate> | undefined;

  attach(http: HttpServer, sessions: Sessions, allowedOrigins: readonly string[]): void {
    this.sessions = sessions;
    const io: Channel = new Server(http, {
      cors: { origin: true, credentials: true },
      // A browser lets any page open a channel: only here can it be turned away.
      allowRequest: (request, decide) => decide(null, mayCall(request.headers, allowedOrigins)),
      maxHttpBufferSize: MAX_MESSAGE_BYTES,
    });

    this.io = io;
    io.use((socket, next) => {
      try {
        const session = sessions.read((socket.handshake.auth as { token?: string }).token);
        Object.assign(socket.data, { session, talked: 0 });
        void socket.join([room(session.restaurantId), memberRoom(session.account.id)]);
        next();
      } catch {
        next(new Error("auth: session refused"));
      }
    });
    io.on("connection", (socket) => {
      const timer = setInterval(() => (socket.data.talked = 0), 60_000).unref();
      socket.onAny(() => {
        socket.data.talked += 1;
        if (socket.data.talked > MAX_MESSAGES_A_MINUTE) socket.disconnect(true);
      });
      socket.on("disconnect", () => clearInterval(timer));
    });
  }

  /** Tells all tills once the answers of this moment are given: a sale never waits for the events of others. */
  emit(restaurantId: string, event: string, payload: unknown, restricted?: Restricted): void {
    // "Something of the menu changed", said twenty times in a row, is one piece of news.
    if (
      isEmpty(payload) &&
      this.waiting.some(
        (other) => other.restaurantId === restaurantId && other.event === event && isEmpty(other.payload),
      )
    )
      return;
    this.waiting.push({ restaurantId, event, payload, restricted });
    this.timer ??= setImmediate(() => this.flush());
  }

  private flush(): void {
    const waiting = this.waiting;
    this.waiting = [];
    this.timer = undefined;

    for (const { restaurantId, event, payload, restricted } of waiting) {
      const everybody = this.io?.to(room(restaurantId));
      const blind = restricted ? this.membersWithout(restaurantId, restricted.needs) : [];
      everybody?.except(blind).emit(event, payload);
      if (restricted && blind.length > 0) this.io?.to(blind).emit(event, restricted.without);
    }
  }

  private listeners(restaurantId: string) {
    const channels = this.io?.of("/");

    return [...(channels?.adapter.rooms.get(room(restaurantId)) ?? [])].flatMap(
      (id) => channels?.sockets.get(id) ?? [],
    );
  }

  /**
   * The rooms of those who listen and do not hold a right. Rights change while people are at work, so they are asked
   * for each time.
   */
  private membersWithout(restaurantId: string, key: PermissionKey): string[] {
    const { sessions } = this;
    if (!sessions) return [];
    const members = new Set(this.listeners(restaurantId).map((socket) => socket.data.session.account.id));
    return [...members].filter((id) => !sessions.mayNow(restaurantId, id, key)).map(memberRoom);
  }

  /** Whoever may not work here any more hears nothing more either. */
  dropMember(accountId: string): void {
    this.io?.in(memberRoom(accountId)).disconnectSockets(true);
  }

  /** A token is looked at when a channel opens: one that is open would go on hearing after the sign-out. */
  dropSignedOut(restaurantId: string): void {
    for (const socket of this.listeners(restaurantId))
      if (this.sessions?.isOver(socket.data.session)) socket.disconnect(true);
  }

  async close(): Promise<void> {
    if (this.timer) clearImmediate(this.timer);
    await this.io?.close();
  }
}
