import { type ChildProcess, spawn } from 'node:child_process';
import { globSync } from 'node:fs';
import { expect } from '@playwright/test';
import { freePort } from '../relay/servers.fixture.ts';
import { findCommand } from '../scripts/chromium.js';

const ELEMENT = 'element-6066-11e4-a52e-4f735466cecf';
const PATIENCE = { timeout: 30_000 };

const browser = globSync('/usr/lib/*/webkit2gtk-*/MiniBrowser').at(0);

export const hasWebKit = !!browser && !!findCommand('WebKitWebDriver') && !!findCommand('xvfb-run');

/** A private window of WebKitGTK, which has Safari's engine, on a screen of its own; driven by plain WebDriver. */
export class WebKit {
  private driver?: ChildProcess;
  private url = '';

  /** The size is set once, before anything is loaded: a resize hides faults of layout for a while. */
  async start(width: number, height: number): Promise<void> {
    const port = await freePort();
    const screen = `-screen 0 ${width + 100}x${height + 100}x24`;
    this.driver = spawn('xvfb-run', ['-a', '-s', screen, 'WebKitWebDriver', `--port=${port}`], {
      env: {
        ...process.env,
        // Its sandbox needs rights that a container doesn't give.
        WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1',
        // A graphics driver in software may crash while several threads paint with it.
        WEBKIT_SKIA_ENABLE_CPU_RENDERING: '1',
      },
      stdio: 'ignore',
      detached: true,
    });
    this.url = `http://127.0.0.1:${port}`;
    await expect(() => fetch(`${this.url}/status`)).toPass(PATIENCE);
    // As on an iPad, where a page opens a window only within a tap, not after an answer.
    const args = ['--automation', '--javascript-can-open-windows-automatically=false'];
    const alwaysMatch = { 'webkitgtk:browserOptions': { binary: browser, args } };
    const { sessionId } = await this.send<{ sessionId: string }>('session', {
      capabilities: { alwaysMatch },
    });
    this.url += `/session/${sessionId}`;
    await this.send('window/rect', { width, height });
  }

  /** Ends the whole group: screen, driver and browser. */
  stop(): void {
    if (this.driver?.pid) process.kill(-this.driver.pid);
  }

  goto(url: string): Promise<void> {
    return this.send('url', { url });
  }

  /** The value of an expression in the page. */
  evaluate<T>(expression: string): Promise<T> {
    return this.send('execute/sync', { script: `return ${expression}`, args: [] });
  }

  async countWindows(): Promise<number> {
    return (await this.send<string[]>('window/handles')).length;
  }

  /** What the window shows, as a PNG. */
  async screenshot(): Promise<Buffer> {
    return Buffer.from(await this.send<string>('screenshot'), 'base64');
  }

  /** Waits until the element is there and takes the click. */
  click(xpath: string): Promise<void> {
    return this.onElement(xpath, 'click', {});
  }

  type(xpath: string, text: string): Promise<void> {
    return this.onElement(xpath, 'value', { text });
  }

  private onElement(xpath: string, command: string, body: object): Promise<void> {
    return expect(async () => {
      const found = await this.send<Record<string, string>>('element', { using: 'xpath', value: xpath });
      await this.send(`element/${found[ELEMENT]}/${command}`, body);
    }).toPass(PATIENCE);
  }

  /** Without a body it only asks. */
  private async send<T = void>(command: string, body?: object): Promise<T> {
    const request = body && { method: 'POST', body: JSON.stringify(body) };
    const reply = await fetch(`${this.url}/${command}`, request);
    const { value } = (await reply.json()) as { value: T };
    if (!reply.ok) throw new Error(`${command} ${JSON.stringify(body)}: ${JSON.stringify(value)}`);
    return value;
  }
}
