import { startBackOffice } from '../scripts/back-office.js';

export const APP_DIR = process.env['APP_DIR'] ?? 'dist/app/browser';

/** A demo back office that also serves the built application. */
export class BackOffice {
  url = '';
  stop = () => Promise.resolve();
  private readonly options: string[];

  constructor(options: string[] = [], app = APP_DIR) {
    this.options = ['--app', app, ...options];
  }

  /** After a `stop` it comes back at the same address, with fresh data unless it has `--keep`. */
  async start(): Promise<void> {
    const port = this.url ? ['--port', new URL(this.url).port] : [];
    ({ url: this.url, stop: this.stop } = await startBackOffice(...this.options, ...port));
  }

  /** A control path: `demo('requests')` reads, `demo('faults', {...})` posts. */
  async demo<T = unknown>(path: string, body?: object, method = body ? 'POST' : 'GET'): Promise<T> {
    const reply = await fetch(`${this.url}/demo/${path}`, {
      method,
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body),
    });
    if (!reply.ok) throw new Error(`/demo/${path}: ${reply.status} ${await reply.text()}`);
    return (await reply.json()) as T;
  }
}
