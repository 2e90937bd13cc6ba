import type { Server as HttpServer } from "node:http";
import { Server } from "socket.io";
import type { Sessions } from "./sessions";

const room = (restaurantId: string) => `restaurant:${restaurantId}`;

/** The event channel: one room a restaurant, entered with the token of the session. */
export class Realtime {
  private io: Server | undefined;

  attach(http: HttpServer, sessions: Sessions): void {
    this.io = new Server(http, { cors: { origin: true, credentials: true } });
    this.io.use((socket, next) => {
      try {
        const { restaurantId } = sessions.read((socket.handshake.auth as { token?: string }).token);
        void socket.join(room(restaurantId));
        next();
      } catch {
        next(new Error("auth: session refused"));
      }
    });
  }

  emit(restaurantId: string, event: string, payload: unknown): void {
    this.io?.to(room(restaurantId)).emit(event, payload);
  }

  async close(): Promise<void> {
    await this.io?.close();
  }
}
