import axios, { type AxiosAdapter, AxiosError, type AxiosResponse } from "axios";
import { createNativeHttpAdapter } from "./nativeTransport";

/** The server answers with data and files, never with a page to look at. */
export const isPageType = (contentType: unknown): boolean => /^text\/html/i.test(String(contentType));

const isPage = ({ data, headers, config }: AxiosResponse): boolean =>
  config.responseType === "blob" || config.responseType === "arraybuffer"
    ? isPageType(headers["content-type"])
    : typeof data === "string" && data.trimStart().startsWith("<");

/**
 * How the till reaches its server, for whichever client asks. The sign-in page of a hotel's network and a host's page
 * about its maintenance answer every address with "done": nobody has heard the request, and it counts as unanswered.
 */
export function serverTransport(): AxiosAdapter {
  const send = createNativeHttpAdapter(axios.getAdapter(axios.defaults.adapter));

  return async (config) => {
    // The client library calls every write a form, and servers refuse a form without a body.
    if (config.data === undefined || config.data === null) config.headers.setContentType(null);
    const answer = await send(config);
    // Below an error, a page may well be the server's own.
    if (answer.status < 400 && isPage(answer)) throw new AxiosError("Network Error", AxiosError.ERR_NETWORK, config);
    return answer;
  };
}
