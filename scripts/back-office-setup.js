import { startBackOffice } from './back-office.js';

/**
 * One demo back office for all tests that run in the browser.
 * @param {{ provide(key: 'backOffice', url: string): void }} project
 */
export default async function setup(project) {
  const { url, stop } = await startBackOffice();
  project.provide('backOffice', url);
  return stop;
}
