/*
 * Tests that a port from provideLater loads nothing until its first call, recovers from a failed
 * load and passes calls on in order.
 */
import { Injectable } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { provideLater } from './later.ts';

abstract class Journal {
  abstract write(entry: string): Promise<string[]>;
}

@Injectable({ providedIn: 'root' })
class RealJournal {
  private readonly entries: string[] = [];

  write(entry: string): Promise<string[]> {
    this.entries.push(entry);
    // A copy, so that each answer keeps the entries as they stood at its own call.
    return Promise.resolve([...this.entries]);
  }
}

it('a port loads its service at the first call, tries again after a failed load, and keeps the order of calls', async () => {
  const load = vi.fn(() => Promise.resolve(RealJournal)).mockRejectedValueOnce(new Error('No network'));
  TestBed.configureTestingModule({ providers: [provideLater(Journal, load)] });
  const journal = TestBed.inject(Journal);
  expect(load).not.toHaveBeenCalled();

  await expect(journal.write('lost')).rejects.toThrow('No network');
  // All three calls start before the service is loaded; "lost" never reached it.
  const [, , last] = await Promise.all(['a', 'b', 'c'].map((entry) => journal.write(entry)));

  expect(last).toEqual(['a', 'b', 'c']);
});
