import { Pipe, type PipeTransform } from '@angular/core';
import { StorageService } from '../records/storage.service.ts';
import type { LanguagePack } from './language-pack.ts';
import type ownCaptions from './own-captions.json';

type PackKey = {
  [G in keyof LanguagePack]: `${G}.${keyof LanguagePack[G] & string}`;
}[keyof LanguagePack];

/** "group.key" of every caption: the language pack's, and our own, which a back office need not know. */
export type TextKey = PackKey | keyof typeof ownCaptions;

let english: Partial<Record<TextKey, string>> = {};

/** Too long for the start: all pages but the login wait for it. */
export async function loadOwnCaptions(): Promise<void> {
  english = (await import('./own-captions.json')).default;
}

const storage = new StorageService();

/** A caption in the user's language. The pack comes with the login: on that page there is only `fallback`. */
export function text(key: TextKey, fallback = ''): string {
  const pack = storage.read('langdata') as Partial<Record<string, Record<string, string>>> | undefined;
  const dot = key.indexOf('.');
  return pack?.[key.slice(0, dot)]?.[key.slice(dot + 1)] ?? english[key] ?? fallback;
}

/** `{{ 'common.lbl1' | text }}`; impure, because the frame outlives a login in another language. */
@Pipe({ name: 'text', pure: false })
export class TextPipe implements PipeTransform {
  transform(key: TextKey, fallback?: string): string {
    return text(key, fallback);
  }
}
