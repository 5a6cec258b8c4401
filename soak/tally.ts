interface Times {
  sure: number;
  /** Of these nobody knows whether they have happened. */
  perhaps: number;
  perhapsUndone: number;
}

/** How often each thing has happened, by its name. */
export class Tally {
  private readonly all = new Map<string, Times>();

  /** Before it happens. The answer is to be called once the screen has confirmed it. */
  note(what: string): () => void {
    const times = this.timesOf(what);
    times.perhaps++;
    return () => {
      times.perhaps--;
      times.sure++;
    };
  }

  undo(what: string): void {
    this.timesOf(what).perhapsUndone++;
  }

  /** Says what differs; if nothing does, all of it is sure from now on. `others` are stored, but nobody has named them. */
  compare(stored: string[], others: string[] = []): string[] {
    const countIn = (all: string[], what: string) => all.filter((one) => one === what).length;
    for (const what of stored) this.timesOf(what);
    const found = [...this.all].map(([what, { sure, perhaps, perhapsUndone }]) => {
      const [least, most] = [sure - perhapsUndone, sure + perhaps];
      const count = countIn(stored, what);
      return { what, least, most, count: Math.max(count, Math.min(count + countIn(others, what), most)) };
    });
    const faults = found
      .filter(({ least, most, count }) => count < least || count > most)
      .map(
        ({ what, least, most, count }) =>
          `${what}: stored ${count} times, and done ${least} to ${most} times.`,
      );
    if (!faults.length)
      for (const { what, count } of found) this.all.set(what, { sure: count, perhaps: 0, perhapsUndone: 0 });
    return faults;
  }

  private timesOf(what: string): Times {
    if (!this.all.has(what)) this.all.set(what, { sure: 0, perhaps: 0, perhapsUndone: 0 });
    return this.all.get(what)!;
  }
}
