export const FRAME_MS = 16.7;

/** The value that this share of the samples doesn't exceed. */
export function percentile(samples: readonly number[], share: number): number {
  if (!samples.length) throw new Error('Nothing was measured.');
  return samples.toSorted((a, b) => a - b)[Math.ceil(samples.length * share) - 1];
}

export const median = (samples: readonly number[]): number => percentile(samples, 0.5);
