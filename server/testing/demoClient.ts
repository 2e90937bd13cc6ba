import { COMPTOIR } from "../demo/signIn";
import type { TestServer } from "./testServer";

// Answers are checked by what a test expects of them.
// oxlint-disable-next-line typescript/no-explicit-any
type Body = any;

export interface DemoClient {
  (method: string, path: string, body?: unknown): Promise<{ status: number; body: Body }>;
  token: string;
}

/**
 * Calls the back end as a member of the first demo restaurant: claire (owner), karim (manager), lea or hugo (cashiers);
 * on a till, if its id is given.
 */
export function demoClient(
  server: Pick<TestServer, "url" | "context"> & Partial<Pick<TestServer, "isPlain">>,
  memberId = "claire",
  deviceId?: string,
  headers: Readonly<Record<string, string>> = {},
): DemoClient {
  const { sessions } = server.context;
  const token = sessions.open(COMPTOIR.id, sessions.accounts.get(COMPTOIR.id, memberId), deviceId);

  const call = async (method: string, path: string, body?: unknown) => {
    const response = await fetch(server.url + path, {
      method,
      headers: {
        authorization: `Bearer ${token}`,
        ...(server.isPlain ? {} : { "x-kitchen-changes": "1" }),
        ...headers,
        ...(body === undefined ? {} : { "content-type": "application/json" }),
      },
      ...(body === undefined ? {} : { body: JSON.stringify(body) }),
    });
    const text = await response.text();

    return {
      status: response.status,
      body: response.headers.get("content-type")?.includes("json") ? JSON.parse(text) : text,
    };
  };

  return Object.assign(call, { token });
}

/**
 * A real start loads the reading thread ahead. Left to a screen's first long question, a busy machine may take longer
 * than the till waits.
 */
export const startReadingThread = (server: Pick<TestServer, "url" | "context">): Promise<unknown> =>
  demoClient(server)("GET", "/api/admin/stats");
