/*
 * Plays the part of people and systems outside the terminals: blocking devices, ending tokens,
 * making sign-in links, and the marketplace and guest scenes. `play` joins `as` and `do` into one
 * key, finds the scene in `SCENES` and runs it inside a transaction.
 */
import { randomBytes } from 'node:crypto';
import { issuePass } from '../company/passes.ts';
import { company, users, type User } from '../company/tables.ts';
import { dateTimeText } from '../core/clock.ts';
import type { ControlCall } from '../core/controls.ts';
import { logins } from '../core/login.ts';
import { refuse } from '../core/refusal.ts';
import { transaction } from '../core/store.ts';
import { asText, type Fields } from '../core/values.ts';
import { devices } from '../devices/tables.ts';
import { GUEST_SCENES } from '../online/guest-phone.ts';
import { MARKETPLACE_SCENES } from '../online/marketplace.ts';

const LINK_MINUTES = 10;

function userOf(args: Fields): User {
  return users.find({ username: asText(args['user']) }) ?? refuse('Name a `user` by the login name.');
}

/** The device with that `uuid`, or all. */
function setDevicesActive(args: Fields, isactive: string): object {
  // Without a `uuid` the empty filter takes in every device. A `uuid` that matches none changes
  // nothing and gives an empty list.
  const chosen = devices.all(args['uuid'] ? { device_UUID: asText(args['uuid']) } : {});
  return chosen.map((device) => devices.save({ ...device, isactive, last_update: dateTimeText() }));
}

/** Those of a `user`, or all. */
function endTokens(args: Fields): void {
  // `userOf` refuses an unknown name, so a mistyped user ends no tokens instead of everybody's.
  for (const login of logins.all(args['user'] ? { user: userOf(args).userunkid } : {}))
    logins.remove(login.id);
}

/** The `id` of "/#/login/ID" as the web back office, the single sign-on ("sso") or the "support" makes it. */
function signInLink(args: Fields): object {
  const [random, module] = [randomBytes(18).toString('hex'), asText(args['module'])];
  const from = asText(args['from']);
  const supportKey = btoa(`support/${company().companycode}/${random}`);
  // The first letter tells an sso secret (`B`) from a back office one (`k`); support uses the
  // whole base64 text instead.
  const secret = from === 'support' ? supportKey : (from === 'sso' ? 'B' : 'k') + random;
  const user = userOf(args);
  issuePass('link', user, {
    secret,
    minutes: LINK_MINUTES,
    snsusername: from === 'sso' ? user.name : undefined,
    handOver: module
      ? { module, outlet: asText(args['outlet']), terminal: asText(args['terminal']) }
      : undefined,
  });
  // The pass is stored under the bare secret, while the link carries it in the form of its origin.
  // For the back office, `k` plus 36 hex digits makes 37 characters, which `btoa` turns into 52.
  return { id: from === 'support' ? `ZQ2${secret}` : from === 'sso' ? secret : btoa(secret) };
}

const SCENES = new Map<string, (args: Fields) => unknown>([
  ['device block', (args) => setDevicesActive(args, '0')],
  ['device allow', (args) => setDevicesActive(args, '1')],
  ['token end', endTokens],
  ['token link', signInLink],
  ...MARKETPLACE_SCENES,
  ...GUEST_SCENES,
]);

/** Does what somebody outside the restaurant's terminals would. */
export function play({ args }: ControlCall): unknown {
  const scene = SCENES.get(`${asText(args['as'])} ${asText(args['do'])}`);
  if (!scene) refuse(`Give \`as\` and \`do\`: ${[...SCENES.keys()].join(', ')}.`);
  return transaction(() => scene(args));
}
