import { commands } from 'vitest/browser';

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

/** A control path of the demo back office: `demo('requests')` reads, `demo('faults', {...})` posts. */
export async function demo<T = unknown>(
  path: string,
  body?: object,
  method = body ? 'POST' : 'GET',
): Promise<T> {
  const reply = await fetch(`${backOfficeUrl}/demo/${path}`, {
    method,
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
  if (!reply.ok) throw new Error(`/demo/${path}: ${reply.status} ${await reply.text()}`);
  return (await reply.json()) as T;
}
