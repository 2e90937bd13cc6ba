import type { Server as HttpServer } from "node:http";
import { Server } from "socket.io";
import type { Sessions } from "./sessions";

const room = (restaurantId: string) => `restaurant:${restaurantId}`;
const memberRoom = (accountId: string) => `member:${accountId}`;

/** The event channel: one room a restaurant, entered with the token of the session. */
export class Realtime {
  private io: Server | undefined;

  attach(http: HttpServer, sessions: Sessions): void {
    this.io = new Server(http, { cors: { origin: true, credentials: true } });
    this.io.use((socket, next) => {
      try {
        const { restaurantId, account } = sessions.read((socket.handshake.auth as { token?: string }).token);
        void socket.join([room(restaurantId), memberRoom(account.id)]);
        next();
      } catch {
        next(new Error("auth: session refused"));
      }
    });
  }

  emit(restaurantId: string, event: string, payload: unknown): void {
    this.io?.to(room(restaurantId)).emit(event, payload);
  }

  /** Whoever may not work here any more hears nothing more either. */
  dropMember(accountId: string): void {
    this.io?.in(memberRoom(accountId)).disconnectSockets(true);
  }

  async close(): Promise<void> {
    await this.io?.close();
  }
}
