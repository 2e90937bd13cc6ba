import { reportError } from "@/core/errors/reportError";
import { toast } from "@/core/notify/notifStore";

/** Thrown by a `save` for what somebody has to correct first. */
export class RefusedEntry extends Error {}

/** Says what to correct, or else that nothing was saved. */
export const refusal =
  (context: string, message: string | ((error: unknown) => string)) =>
  (error: unknown): void => {
    if (error instanceof RefusedEntry) return toast(error.message, "error");
    reportError(context, error);
    toast(typeof message === "string" ? message : message(error), "error");
  };
