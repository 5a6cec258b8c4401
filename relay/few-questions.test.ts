/*
 * Runs `fewAtATime` on a fake clock, with a check that admits only 'till' and notes whom it was
 * asked about.
 */
import { fewAtATime } from './few-questions.ts';

it('asks ten times a second for strangers, however often they come, and for a terminal that returns at once', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const asked: unknown[] = [];
  const admits = fewAtATime(({ acid }) => {
    asked.push(acid);
    return Promise.resolve(acid === 'till');
  });
  expect(await admits({ acid: 'till' })).toBe(true);

  const comeAgain = async (): Promise<void> => admits({ acid: 'stranger' }).then(comeAgain);
  for (let connection = 0; connection < 300; connection++) void comeAgain();
  const leaving = admits({ acid: 'gone' }, () => false);
  await vi.advanceTimersByTimeAsync(1500);
  // One till, ten strangers at once, ten more after 1000 ms.
  expect(asked).toHaveLength(21);
  expect(await admits({ acid: 'till' })).toBe(true);
  // 'gone' is 301st in line, so its turn comes after 30 seconds.
  await vi.advanceTimersByTimeAsync(40_000);
  expect(await leaving).toBe(false);
  expect(asked.filter((acid) => acid !== 'stranger')).toEqual(['till', 'till']);
});
