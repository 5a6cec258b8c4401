import { Redis, type RedisOptions } from 'ioredis';
import { type Channel, CHANNEL } from './channel.ts';
import type { Log } from './log.ts';

const RETRY_MS = 200;
/** After a restart of Redis: time for the other instances, which retry as often, to subscribe again too. */
const GRACE_MS = 3 * RETRY_MS;
/** Of all texts that Redis hasn't taken yet, in bytes. */
const MOST_WAITING = 16_000_000;
/** What a waiting text takes beside its characters. */
const OVERHEAD = 1000;

interface Outgoing {
  number: number;
  text: string;
  done: () => void;
}

/**
 * Redis keeps nothing for a subscriber that is away. So texts are held while this instance's own subscription
 * doesn't stand, and one that reached nobody is published again.
 */
export class RedisChannel implements Channel {
  private readonly publisher: Redis;
  private readonly subscriber: Redis;
  private readonly log: Log;
  private subscribed = false;
  private held: Outgoing[] = [];
  private waiting = 0;
  private published = 0;
  private release?: NodeJS.Timeout;

  constructor(host: string, port: number, receive: (text: string) => void, log: Log) {
    const options = {
      host,
      port,
      retryStrategy: () => RETRY_MS,
      keepAlive: 10_000,
      // What waits, waits here, where its size and order are known.
      enableOfflineQueue: false,
      maxRetriesPerRequest: 0,
      autoResendUnfulfilledCommands: false,
      autoResubscribe: false,
    } satisfies RedisOptions;
    this.log = log;
    // The publisher's failures show as failed commands, and the subscriber's as a close.
    this.publisher = new Redis(options).on('error', () => undefined).on('ready', () => this.releaseSoon());
    this.subscriber = new Redis(options)
      .on('error', () => undefined)
      .on('ready', () => void this.subscribe(port))
      .on('close', () => {
        if (this.subscribed) log('REDIS', '***** Redis connection lost; holding messages *****');
        this.subscribed = false;
      })
      .on('message', (channel: string, text: string) => {
        log('REDIS', `***** Redis new message received from channel: ${channel} *****`);
        if (channel === CHANNEL) receive(text);
      });
  }

  publish(text: string, done: () => void): void {
    const size = text.length + OVERHEAD;
    if (this.waiting + size > MOST_WAITING) {
      this.log('REDIS', 'Too much waits; message dropped');
      return done();
    }
    this.waiting += size;
    const outgoing = { number: this.published++, text, done };
    if (this.subscribed && !this.release && !this.held.length) void this.send(outgoing);
    else this.held.push(outgoing);
  }

  close(): void {
    this.subscribed = false;
    clearTimeout(this.release);
    this.publisher.disconnect();
    this.subscriber.disconnect();
  }

  private async subscribe(port: number): Promise<void> {
    try {
      await this.subscriber.subscribe(CHANNEL);
    } catch (error) {
      this.log('REDIS', `The subscription failed: ${String(error)}`);
      return this.subscriber.disconnect(true);
    }
    this.subscribed = true;
    this.log('REDIS', `***** Redis client connected at port :${port} *****`);
    this.releaseSoon();
  }

  private async send(outgoing: Outgoing): Promise<void> {
    const receivers = await this.publisher.publish(CHANNEL, outgoing.text).catch(() => 0);
    if (receivers) {
      this.waiting -= outgoing.text.length + OVERHEAD;
      outgoing.done();
    } else {
      this.held.push(outgoing);
      this.releaseSoon();
    }
  }

  private releaseSoon(): void {
    clearTimeout(this.release);
    this.release = setTimeout(() => {
      this.release = undefined;
      if (!this.subscribed || this.publisher.status !== 'ready') return;
      const due = this.held.sort((a, b) => a.number - b.number);
      this.held = [];
      for (const outgoing of due) void this.send(outgoing);
    }, GRACE_MS).unref();
  }
}
