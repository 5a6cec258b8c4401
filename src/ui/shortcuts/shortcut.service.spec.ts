import { TestBed } from '@angular/core/testing';
import { userEvent } from 'vitest/browser';
import { EventBus } from '../../core/event-bus.ts';
import { LoaderService } from '../loader/loader.service.ts';
import { ShortcutService } from './shortcut.service.ts';

const pressSave = () => userEvent.keyboard('{Control>}s{/Control}');

function start(): string[] {
  const published: string[] = [];
  TestBed.inject(EventBus).subscribe('electron:shortcutpress', (operation) => published.push(operation));
  TestBed.inject(ShortcutService).init();
  return published;
}

afterEach(() => vi.unstubAllGlobals());

it('hands the list to the desktop shell and leaves the keys to it', async () => {
  const shell = {
    send: vi.fn(),
    on: vi.fn<(channel: string, report: (operation: string) => void) => void>(),
  };
  vi.stubGlobal('desktopShell', shell);
  const published = start();
  await pressSave();
  const [channel, report] = shell.on.mock.calls[0];
  report('saveorder');
  expect(shell.send).toHaveBeenCalledWith('shortcut-list', [expect.objectContaining({ key: 'Ctrl+S' })]);
  expect([channel, published]).toEqual(['onshortcut', ['saveorder']]);
});

it('hears the keys itself without a shell, but not while a loader is up', async () => {
  const published = start();
  await userEvent.keyboard('s');
  await pressSave();
  await TestBed.inject(LoaderService).during(pressSave);
  expect(published).toEqual(['saveorder']);
});

it('has none on the web', () => {
  vi.stubGlobal('PLATFORM', 'web');
  const published = start();
  dispatchEvent(new KeyboardEvent('keydown', { key: 's', ctrlKey: true }));
  expect(published).toEqual([]);
});
