import {
  acceptedAnswer,
  type Answer,
  browserTransport,
  type Call,
  canceledError,
  networkError,
  type Transport,
} from "./call";
import { nativeTransport } from "./nativeTransport";

/** The server answers with data and files, never with a page to look at. */
export const isPageType = (contentType: unknown): boolean => /^text\/html/i.test(String(contentType));

const isPage = ({ responseType }: Call, { data, headers }: Answer): boolean =>
  responseType === "blob" || responseType === "arraybuffer"
    ? isPageType(headers.get("content-type"))
    : typeof data === "string" && data.trimStart().startsWith("<");

/**
 * How the till reaches its server, for whichever client asks. The sign-in page of a hotel's network and a host's page
 * about its maintenance answer every address with "done": nobody has heard the request, and it counts as unanswered.
 */
export function serverTransport(): Transport {
  const send = nativeTransport(browserTransport);

  return async (call) => {
    if (call.signal?.aborted) throw canceledError();
    const answer = await send(call);
    // Below an error, a page may well be the server's own.
    if (answer.status < 400 && isPage(call, answer)) throw networkError();
    return acceptedAnswer(answer);
  };
}
