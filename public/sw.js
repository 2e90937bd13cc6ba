/*
 * Keeps the till's own files on the device, so that it opens and sells without a network. Built files carry a
 * hash of their content in their name: a copy is never stale. The server's API is never answered from here.
 */
const SW_VERSION = "caisse-sw-v4";
const ASSETS_CACHE = `${SW_VERSION}-assets`;
const PAGE_CACHE = `${SW_VERSION}-page`;

const scope = self.registration.scope;
const PAGE = scope;
const ASSET_LIST = new URL("assets.json", scope).href;
const ICON = new URL("brand/varno/icon.svg", scope).href;
const assetsPath = new URL("assets/", scope).pathname;

/** A dead server on a live network answers nothing for minutes: the kept page opens long before that. */
const PAGE_PATIENCE_MS = 3000;

/** The reader of iPhone photos: three megabytes that few tills need. One that does has fetched and kept it. */
const isForFew = (name) => name.startsWith("assets/heic-to-");

const namesOf = async (response) => (response ? await response.json() : []);
const assetUrl = (name) => new URL(name, scope).href;

/** A provider's page about its maintenance answers "done" as well, for whatever it is asked. */
const isTill = async (page) => page.ok && (await page.clone().text()).includes('<div id="root">');

const isPage = (response) => /html/.test(response.headers.get("content-type") ?? "");

/**
 * A file, or a failure. The sign-in page of a wifi, and a web host that does not have the file, answer "done" with a
 * page for it: kept as a script, that would leave the till white for good. The browser may have kept such a page too.
 */
async function fetchFile(request) {
  const first = await fetch(request);
  const response = isPage(first) ? await fetch(request, { cache: "reload" }) : first;
  if (response.status !== 200 || isPage(response)) throw new Error(`No file: ${response.url}`);
  return response;
}

/**
 * Keeps a page with the files of its build, or keeps nothing: half a build would not open. Forgets the files that
 * neither this build nor the one before it uses.
 */
async function keepBuild(page) {
  const list = await fetch(ASSET_LIST, { cache: "no-cache" });
  if (list.status !== 200 || !(await isTill(page))) return;

  const [pages, assets] = await Promise.all([caches.open(PAGE_CACHE), caches.open(ASSETS_CACHE)]);
  const previous = await namesOf(await pages.match(ASSET_LIST));
  const current = await namesOf(list.clone());
  const kept = new Set((await assets.keys()).map((request) => request.url));
  const keep = async (url) => assets.put(url, await fetchFile(url));
  const needed = current.filter((name) => !isForFew(name)).map(assetUrl);
  await Promise.all(needed.filter((url) => !kept.has(url)).map(keep));
  await pages.put(PAGE, page);
  if (String(previous) === String(current)) return;

  await pages.put(ASSET_LIST, list);
  // A window that still shows the build before this one goes on asking for its files.
  const used = new Set([ICON, ...[...previous, ...current].map(assetUrl)]);
  await Promise.all([...kept].filter((url) => !used.has(url)).map((url) => assets.delete(url)));
}

/** The page as the server has it now; the kept one when the server is away, slow or failing, or another answers. */
async function answerPage(event) {
  const kept = await caches.match(PAGE, { cacheName: PAGE_CACHE });
  const fresh = fetch(event.request);
  event.waitUntil(fresh.then((response) => keepBuild(response.clone())).catch(() => undefined));
  if (!kept) return fresh;

  const patience = new Promise((resolve) => setTimeout(resolve, PAGE_PATIENCE_MS, kept));
  const current = fresh.then(async (response) => ((await isTill(response)) ? response : kept)).catch(() => kept);
  return Promise.race([current, patience]);
}

async function fetchAndKeep(cache, request) {
  const response = await fetchFile(request);
  await cache.put(request, response.clone()).catch(() => undefined);
  return response;
}

/** A built file: its name changes with its content. */
const isBuilt = (url) => new URL(url).pathname.startsWith(assetsPath);

/**
 * The kept copy at once. What can change under its name is refreshed for the next visit; a built file cannot, and a
 * new copy would cost the browser the compiled code that it keeps beside the old one.
 */
async function answerAsset(event) {
  const { request } = event;

  try {
    const cache = await caches.open(ASSETS_CACHE);
    // A script is asked for with an origin and was kept without: it is the same file.
    const kept = await cache.match(request, { ignoreVary: true });
    // A page that could not start with what is kept asks for it anew.
    const isAskedAnew = request.cache === "reload";
    if (kept && isBuilt(request.url) && !isAskedAnew) return kept;

    const fresh = fetchAndKeep(cache, request).catch(() => undefined);
    event.waitUntil(fresh);
    return (!isAskedAnew && kept) || ((await fresh) ?? kept ?? (await fetch(request)));
  } catch {
    return fetch(request);
  }
}

self.addEventListener("install", (event) => {
  const keepAll = async () => {
    const icon = caches.open(ASSETS_CACHE).then((cache) => cache.add(ICON));
    // Without a network now, the pages that the worker answers later bring everything in.
    await Promise.allSettled([icon, fetch(PAGE).then(keepBuild)]);
    await self.skipWaiting();
  };

  event.waitUntil(keepAll());
});

self.addEventListener("activate", (event) => {
  const clean = async () => {
    for (const name of await caches.keys()) if (!name.startsWith(SW_VERSION)) await caches.delete(name);
    await self.clients.claim();
  };

  event.waitUntil(clean());
});

self.addEventListener("fetch", (event) => {
  const { request } = event;
  const url = new URL(request.url);
  if (request.method !== "GET" || url.origin !== self.location.origin) return;

  const isPage = request.mode === "navigate" && [PAGE, `${PAGE}index.html`].includes(url.origin + url.pathname);
  if (isPage) event.respondWith(answerPage(event));
  else if (url.pathname.startsWith(assetsPath) || url.href === ICON) event.respondWith(answerAsset(event));
});
