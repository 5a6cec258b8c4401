import { claimTab } from './this-tab.ts';

it('gives a tab that is gone to all who ask for it at once', async () => {
  expect(await Promise.all([claimTab('gone'), claimTab('gone')])).toEqual([true, true]);
});
