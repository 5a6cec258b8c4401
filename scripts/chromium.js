// Plain JavaScript without dependencies: this also runs before `npm ci`, on the machine's own Node.
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

/** First the one without windows, whose own toolbars would take a third of the tests' time. */
const BROWSERS = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
];

/**
 * The full path of the browser in the CHROME_BIN setting, or else of the first one on PATH;
 * undefined leaves the choice to Playwright, which then takes its own download.
 */
export function findChromium() {
  return process.env['CHROME_BIN'] || findCommand(...BROWSERS);
}

/** The full path of the first of these commands on PATH. @param {string[]} names */
export function findCommand(...names) {
  for (const folder of (process.env['PATH'] ?? '').split(delimiter)) {
    for (const name of names) {
      const file = join(folder, name);
      try {
        accessSync(file, constants.X_OK);
        return file;
      } catch {
        // Not here.
      }
    }
  }
  return undefined;
}
