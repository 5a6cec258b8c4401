// Keeps the application's files, so that it starts without a network.
// scripts/build.js puts `BUILD` in front: the name of this build's cache, and its files with their digests.
const CACHE_PREFIX = 'veltra-web-';
const CACHE = CACHE_PREFIX + BUILD.id;
const MAX_AGE_MS = 86_400_000;
/** A settings file that a server writes anew for each request must not have the pages reload for ever. */
const SETTINGS_REST_MS = 60_000;
const STORED_AT = 'x-stored-at';
/** A note in the cache: the earlier builds, and the pages that may still be running them. */
const PREDECESSORS = 'predecessors.json';

const addressOf = (file) => new URL(file, registration.scope).href;
const buildFiles = new Set(Object.keys(BUILD.files).map(addressOf));
/** Edited on the server without a new build, so they have no digest. */
const settingsFiles = new Set(['environment.js', 'platform.js'].map(addressOf));
/** Pages that have begun with settings which have changed since, and may not have listened yet when they were told. */
const outdatedPages = new Set();
let settingsRenewedAt = 0;

addEventListener('install', (event) => {
  event.waitUntil(install());
  // A call that passed through here would start this worker again while the next build's is to replace it.
  event.addRoutes?.({ condition: { requestMethod: 'POST' }, source: 'network' });
});
addEventListener('activate', (event) => event.waitUntil(activate()));
addEventListener('message', (event) => event.waitUntil(greet(event.source)));
addEventListener('fetch', (event) => {
  const answer = event.request.method === 'GET' && answerTo(event);
  if (answer) event.respondWith(answer);
});

/** All or nothing: a build never takes over before the server has all of it, and nothing of another one. */
async function install() {
  const cache = await caches.open(CACHE);
  const request = ([file, integrity]) => new Request(addressOf(file), { cache: 'no-cache', integrity });
  await cache.addAll(Object.entries(BUILD.files).map(request));
  for (const address of settingsFiles)
    if (!isFile(await stored(address))) throw new Error(`The server has no ${address}`);
  await skipWaiting();
}

async function activate() {
  await clients.claim();
  const builds = (await caches.keys()).filter((name) => name.startsWith(CACHE_PREFIX) && name !== CACHE);
  if (!builds.length) return;
  const pages = (await clients.matchAll()).map(({ id }) => id);
  await (await caches.open(CACHE)).put(PREDECESSORS, Response.json({ builds, pages }));
  await dropPredecessors();
  renewPages();
}

function renewPages() {
  new BroadcastChannel('sw-messages').postMessage({ reload: true });
}

/** A page listens only once it has started, and this worker may have taken over meanwhile. */
async function greet({ id }) {
  const runsEarlierBuild = (await predecessors())?.pages.includes(id);
  if (outdatedPages.delete(id) || runsEarlierBuild) renewPages();
  await dropPredecessors();
}

async function predecessors() {
  return (await stored(PREDECESSORS))?.json();
}

/** A page that puts its reload off for an order still loads its dialogs from the earlier build. */
async function dropPredecessors() {
  const note = await predecessors();
  if (!note || registration.installing) return;
  if ((await clients.matchAll()).some(({ id }) => note.pages.includes(id))) return;
  await Promise.all(note.builds.map((name) => caches.delete(name)));
  await (await caches.open(CACHE)).delete(PREDECESSORS);
}

/** Nothing for what is none of our business: calls of the application, and other pages of this host. */
function answerTo(event) {
  const { request } = event;
  const url = new URL(request.url);
  const file = url.origin + url.pathname.replace(/\/index\.html$/, '/');
  if (settingsFiles.has(file)) return cacheOrNetwork(event, stored(file), refreshSettings(event, file));
  if (buildFiles.has(file)) return stored(file).then((kept) => kept ?? fetch(request));
  if (!url.protocol.startsWith('http') || /\/(demo|torv)(\/|$)|\.php\b/.test(url.pathname)) return undefined;
  if (!['script', 'worker', 'style', 'font', 'image'].includes(request.destination)) return undefined;
  if (url.origin === location.origin) return cacheOrNetwork(event, fresh(request));
  return refresh(event).catch(async () => (await fresh(request)) ?? Response.error());
}

/** Answers from the cache when it can, and refreshes the cache either way. */
async function cacheOrNetwork(event, lookup, network = refresh(event)) {
  event.waitUntil(network.catch(() => undefined));
  return (await lookup) ?? network;
}

/** A page that has begun with the settings of yesterday may speak to a back office that is gone. */
async function refreshSettings(event, file) {
  const before = await stored(file);
  const response = await refresh(event, { cache: 'no-cache' });
  if (!before || !isFile(response) || Date.now() - settingsRenewedAt < SETTINGS_REST_MS) return response;
  if ((await before.text()) !== (await response.clone().text())) {
    settingsRenewedAt = Date.now();
    outdatedPages.add(event.clientId);
    renewPages();
  }
  return response;
}

/** Many servers answer with the start page for what they don't have. */
function isFile(response) {
  return response.status === 200 && !response.headers.get('content-type')?.includes('text/html');
}

/** Opaque replies aren't kept: each takes megabytes of the space that the offline orders need. */
async function refresh(event, options) {
  const response = await fetch(event.request, options);
  if (isFile(response)) {
    const key = new Request(event.request.url, { headers: { [STORED_AT]: String(Date.now()) } });
    const copy = response.clone();
    event.waitUntil(caches.open(CACHE).then((cache) => cache.put(key, copy)));
  }
  return response;
}

function stored(address) {
  return caches.match(address, { cacheName: CACHE, ignoreVary: true });
}

/** What was picked up along the way expires; the files of a build, also of an earlier one, don't. */
async function fresh({ url }) {
  const [key] = await (await caches.open(CACHE)).keys(url, { ignoreVary: true });
  if (!key) return caches.match(url, { ignoreVary: true });
  return Date.now() - Number(key.headers.get(STORED_AT)) < MAX_AGE_MS ? stored(url) : undefined;
}
