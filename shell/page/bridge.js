/*
 * The page's side of the desktop shell. The server puts it, with the token of this run, into the pages that it gives
 * to browsers on its own machine. The types are those of src/core/platform/desktopShell.ts.
 */
(() => {
  const SELECTOR = 'meta[name="varno-shell"]';
  let token = document.querySelector(SELECTOR)?.content;
  if (!token) return;

  document.querySelector(SELECTOR).remove();

  const RETRY_MS = 500;
  const RETRIES = 4;
  const LATER_MS = 1000;
  const UNREACHABLE = "Pont d'impression injoignable : la caisse de ce poste est arrêtée.";
  const MAYBE_SENT =
    "L'imprimante n'a pas confirmé l'impression : vérifie si le ticket est sorti avant de le réimprimer. (PRINT_MAYBE_SENT)";

  const ask = (name, args) =>
    fetch(`/shell-bridge/${name}`, {
      method: "POST",
      headers: { "content-type": "application/json", "x-varno-shell": token },
      body: JSON.stringify(args),
    });

  /** The program was started anew under an open page: its token is in the page that it gives now. */
  const renewToken = async () => {
    const page = await (await fetch("/", { cache: "no-store" })).text();
    token = new DOMParser().parseFromString(page, "text/html").querySelector(SELECTOR)?.content ?? token;
  };

  const pause = (ms) => new Promise((resolve) => setTimeout(resolve, ms));

  /**
   * What a call came to, however long it takes: nothing is held open meanwhile. Undefined when the shell does not know
   * it any more.
   */
  const endOf = async (answer) => {
    while (answer.ok) {
      const { result, later } = await answer.json();
      if (!later) return { result };
      await pause(LATER_MS);
      answer = await ask(`later/${later}`, []);
    }

    return undefined;
  };

  const call = async (name, ...args) => {
    let answer = await ask(name, args);

    if (answer.status === 403) {
      await renewToken();
      answer = await ask(name, args);
    }

    const end = await endOf(answer);
    if (!end) throw new Error(`Shell: ${name} ${answer.status}`);
    return end.result;
  };

  let prints = 0;
  const run = Date.now().toString(36) + Math.random().toString(36).slice(2);

  /**
   * A lost answer does not say whether the ticket came out: the same ticket is asked for again, by its number. So does
   * the page that comes after one that was closed meanwhile.
   */
  const print = async (payload, ticket = `${run}-${++prints}`, handedOverAt) => {
    try {
      await call("shell/ready");
    } catch {
      return { success: false, error: UNREACHABLE };
    }

    for (let left = RETRIES; left > 0; left -= 1) {
      try {
        const end = await endOf(await ask("printer/print", [ticket, payload, handedOverAt]));
        // A program started since then knows nothing of the ticket.
        if (!end) break;
        return end.result;
      } catch {
        await pause(RETRY_MS);
      }
    }

    return { success: false, error: MAYBE_SENT };
  };

  globalThis.varnoShell = {
    // The till knows its server from the sign-in: mostly the restaurant's own, and not the one that gives this page.
    backend: { getUrl: async () => "" },
    config: { read: () => call("config/read"), write: (config) => call("config/write", config) },
    system: { getHardwareId: () => call("system/getHardwareId") },
    printer: {
      print,
      remembersPrints: true,
      test: (path, message, feedLines) => call("printer/test", path, message, feedLines),
      detect: (search) => call("printer/detect", search),
      scanInfo: () => call("printer/scanInfo"),
      openDrawer: (path) => call("printer/openDrawer", path),
    },
  };

  // The copy that a browser kept for days without a network has no bridge in it, and here the page is always at hand.
  navigator.serviceWorker?.getRegistrations().then(
    (workers) => workers.forEach((worker) => worker.unregister()),
    () => undefined,
  );
})();
