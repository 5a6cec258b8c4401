import { startBackOffice } from '../../scripts/back-office.js';
import type { Fields } from './values.ts';

/** A terminal's side of the wire, for the tests of this server. */
export class TestTerminal {
  url = '';
  token = '';

  async post<Reply = Fields>(outer: string, body: object = {}): Promise<Reply> {
    return this.send<Reply>(`/v53/sl/service/index.php/${outer}`, body);
  }

  /** Through the post tunnel. */
  call<Reply = Fields>(url: string, data: object = {}, envelope: object = {}): Promise<Reply> {
    return this.post<Reply>('servicecontroller/doPost', { url, data: JSON.stringify(data), ...envelope });
  }

  /** Keeps the token when there is one. */
  async login(request: string | object, password = 'demo-pass'): Promise<Fields> {
    const body = typeof request === 'string' ? { username: request, password, hotelcode: '10001' } : request;
    const reply = await this.post('authentication/login_access', body);
    if (typeof reply['acid'] === 'string') this.token = reply['acid'];
    return reply;
  }

  demo<Reply = Fields[]>(path: string, body?: object): Promise<Reply> {
    return this.send<Reply>(`/demo/${path}`, body);
  }

  async send<Reply = Fields>(address: string, body?: object): Promise<Reply> {
    const headers = { acid: `Bearer ${this.token || null}` };
    const reply = await fetch(this.url + address, {
      method: body ? 'POST' : 'GET',
      headers,
      body: JSON.stringify(body),
    });
    if (!reply.ok) throw new Error(`HTTP ${reply.status}`);
    return (await reply.json()) as Reply;
  }
}

/** Starts a back office for the test file; every test begins with fresh data and without a token. */
export function terminalForTests(...options: string[]): TestTerminal {
  const terminal = new TestTerminal();
  let office: ReturnType<typeof startBackOffice> | undefined;
  beforeAll(async () => {
    office = startBackOffice(...options);
    terminal.url = (await office).url;
  });
  // Also one that was too late for the tests: the test run would wait for it without end.
  afterAll(async () => (await office)?.stop());
  beforeEach(async () => {
    terminal.token = '';
    await terminal.demo('reset', {});
  });
  return terminal;
}
