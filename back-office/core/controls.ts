import { refuse } from './refusal.ts';
import type { Fields } from './values.ts';

export interface ControlCall {
  /** The JSON body and the query together. */
  args: Fields;
  /** What follows the control's name in the address: "user" of "/demo/table/user". */
  subject: string;
}

type Control = (call: ControlCall) => unknown;

const registered = new Map<string, Control>();

/** Registers control paths under /demo/ by method and name, such as "POST faults". */
export function controls(added: Record<string, Control>): void {
  for (const [name, control] of Object.entries(added)) registered.set(name, control);
}

/** `address` is what follows "/demo/". */
export function runControl(method: string, address: string, args: Fields): unknown {
  const [name, subject = ''] = address.split('/');
  const control =
    registered.get(`${method} ${name}`) ?? refuse(`There is no control ${method} /demo/${name}.`);
  return control({ args, subject }) ?? { status: 'success' };
}
