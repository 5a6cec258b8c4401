import type { Admits } from './contactless-relay-server.ts';
import { fewAtATime } from './few-questions.ts';
import { idOf } from './messages.ts';

const PATIENCE_MS = 5000;

/** Lets those register as terminals for whom the back office counts the guests' orders. `api` ends in "index.php". */
export function knownTo(api: string): Admits {
  const url = `${api.replace(/\/$/, '')}/servicecontroller/doPost`;
  return fewAtATime(async ({ acid, outlet_id, companyunkid, userunkid }) => {
    const data = JSON.stringify({ outletunkid: idOf(outlet_id) });
    const response = await fetch(url, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', acid: `Bearer ${String(acid)}` },
      body: JSON.stringify({ companyunkid, userunkid, url: 'contactless/getordercount', data }),
      signal: AbortSignal.timeout(PATIENCE_MS),
    });
    const reply = (await response.json()) as { status?: unknown };
    return reply.status === 'success';
  });
}
