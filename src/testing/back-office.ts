import { commands } from 'vitest/browser';
import { within } from '../platform/printing/within.ts';

declare module 'vitest/browser' {
  interface BrowserCommands {
    backOfficeOfPage(): Promise<string>;
  }
}

/** Known in hooks and tests, not yet while a file is being read. */
export let backOfficeUrl = '';

export async function findBackOffice(): Promise<void> {
  backOfficeUrl = await commands.backOfficeOfPage();
}

/** What the application has asked, and no answer has come. */
const underWay = new Set<Promise<unknown>>();
const { fetch } = globalThis;
globalThis.fetch = (...request) => {
  const reply = fetch(...request);
  const end = () => underWay.delete(reply);
  underWay.add(reply);
  reply.then(end, end);
  return reply;
};

/** Nobody answers some of them, on purpose. */
const ANSWERED_WITHIN_MS = 2000;

/** A control path of the demo back office: `demo('requests')` reads, `demo('faults', {...})` posts. */
export async function demo<T = unknown>(
  path: string,
  body?: object,
  method = body ? 'POST' : 'GET',
): Promise<T> {
  // What arrives after a reset would change an order of the next test, which has the same number.
  if (path === 'reset') await within(ANSWERED_WITHIN_MS, Promise.allSettled(underWay));
  const reply = await fetch(`${backOfficeUrl}/demo/${path}`, {
    method,
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
  if (!reply.ok) throw new Error(`/demo/${path}: ${reply.status} ${await reply.text()}`);
  return (await reply.json()) as T;
}
