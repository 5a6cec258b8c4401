import { ApplicationRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { page } from 'vitest/browser';
import { provideKitCaptions } from '../pages/kit/kit-captions.ts';

/** For `beforeEach`: captions without a login, and the framework up as in the application. */
export async function prepareKit(): Promise<void> {
  await provideKitCaptions();
  TestBed.inject(ApplicationRef);
}

export const button = (name: string) => page.getByRole('button', { name, exact: true });
export const option = (name: string | RegExp) => page.getByRole('option', { name });

export const textsOf = (selector: string) =>
  [...document.querySelectorAll(selector)].map((element) => element.textContent.replace(/\s+/g, ' ').trim());

/** Waits until the dialog has appeared and holds the focus, which is when the keyboard reaches it. */
export async function shown(selector: string): Promise<void> {
  await expect.poll(() => document.activeElement?.closest(selector)).toBeTruthy();
}

export async function allClosed(): Promise<void> {
  await expect.poll(() => document.querySelector('ion-modal, ion-popover, .screen-shield')).toBeNull();
}

/** How a dialog ended, without an unhandled rejection while the test is still tapping. */
export function outcome<R>(dialog: Promise<R>): Promise<{ result: R } | { rejected: unknown }> {
  return dialog.then(
    (result) => ({ result }),
    (rejected: unknown) => ({ rejected }),
  );
}

export const pause = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
