import { isFields } from './values.ts';

const texts = new WeakMap<object, string>();

/** Writes a large value out once, for all the replies that carry it as a field. It must not change afterwards. */
export function keptAsText<Value extends object>(value: Value): Value {
  texts.set(value, JSON.stringify(value));
  return value;
}

export function replyText(reply: unknown): string {
  if (!isFields(reply)) return JSON.stringify(reply ?? null);
  const fields = Object.entries(reply)
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => `${JSON.stringify(name)}:${texts.get(value as object) ?? JSON.stringify(value)}`);
  return `{${fields.join(',')}}`;
}
