import type { Log } from './log.ts';

export const CHANNEL = 'contactlessSocketSession';

/** What joins the instances: a published text comes back to each of them, the publisher included. */
export interface Channel {
  publish(text: string): void;
  close(): void;
}

export type OpenChannel = (receive: (text: string) => void, log: Log) => Channel;

/** For a relay that runs alone. */
export const inProcessChannel: OpenChannel = (receive) => ({ publish: receive, close: () => undefined });
