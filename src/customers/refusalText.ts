import { failedAnswer } from "@/core/http/failures";
import { apiErrorMessage } from "@/core/http/serverMessages";

/** Why a change of a customer failed: who has no right to it reads the server's words. */
export const refusalText = (failure: unknown, otherwise: string): string =>
  failedAnswer(failure).status === 403 ? apiErrorMessage(failure, otherwise) : otherwise;
