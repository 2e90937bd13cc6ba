import { onTestFinished } from "vitest";
import { noteAdditions } from "@/core/http/additions";
import type { UserRole } from "@/core/permissions/catalogue";
import { digestSecret } from "../../../server/kernel/secrets";
import { startTestServer, type TestServer, type TestServerOptions } from "../../../server/testing/testServer";

export const PASSWORD = "une phrase de passe";

export interface BackEnd extends TestServer {
  addMember: (restaurantId: string, email: string, role?: UserRole) => string;
  /** Until the end of the case it is our own back end, for what a restaurant's server does not know. */
  knowAdditions: () => void;
}

export interface PageServerOptions extends Omit<TestServerOptions, "plain"> {
  /** Our own back end, for what a restaurant's server does not know. Without it the test trades as restaurants do. */
  additions?: boolean;
}

/** A real server whose address the test's page is opened at, as a till in a restaurant is. */
export async function openPageOnBackEnd({ additions, ...options }: PageServerOptions = {}): Promise<BackEnd> {
  const server = await startTestServer({ ...options, plain: !additions });
  (globalThis as unknown as { happyDOM: { setURL: (url: string) => void } }).happyDOM.setURL(`${server.url}/`);

  const become = (isPlain: boolean) => {
    server.isPlain = isPlain;
    noteAdditions(server.url, { additions: !isPlain });
  };

  return Object.assign(server, {
    knowAdditions: () => {
      become(false);
      onTestFinished(() => become(true));
    },
    addMember: (restaurantId: string, email: string, role: UserRole = "ADMIN") =>
      server.context.sessions.accounts.create(restaurantId, {
        email,
        name: email.split("@")[0] ?? null,
        role,
        active: true,
        passwordDigest: digestSecret(PASSWORD),
        createdAt: new Date().toISOString(),
      }).id,
  });
}
