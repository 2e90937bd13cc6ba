import { reportError } from "@/core/errors/reportError";

const tasks: Array<() => Promise<unknown>> = [];

/** Work for when the server is back: a store that may have missed changes loads itself anew. */
export const onReconnectFlush = (task: () => Promise<unknown>): void => void tasks.push(task);

export async function runReconnectTasks(): Promise<void> {
  const outcomes = await Promise.allSettled(tasks.map(async (task) => task()));
  for (const outcome of outcomes) if (outcome.status === "rejected") reportError("reconnect:task", outcome.reason);
}
