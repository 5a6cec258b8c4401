import type { Log } from './log.ts';

export const CHANNEL = 'contactlessSocketSession';

/** What joins the instances: a published text comes back to each of them, the publisher included. */
export interface Channel {
  /** `done` is called once the text is out of this instance's hands. */
  publish(text: string, done: () => void): void;
  close(): void;
}

export type OpenChannel = (receive: (text: string) => void, log: Log) => Channel;

/** For a relay that runs alone. */
export const inProcessChannel: OpenChannel = (receive) => ({
  publish(text, done) {
    receive(text);
    done();
  },
  close: () => undefined,
});
