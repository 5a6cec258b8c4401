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

  /** Says what differs; if nothing does, all of it is sure from now on. */
  compare(stored: string[]): string[] {
    const counts = Map.groupBy(stored, (what) => what);
    const countOf = (what: string) => counts.get(what)?.length ?? 0;
    for (const what of counts.keys()) this.timesOf(what);
    const faults = [...this.all].flatMap(([what, { sure, perhaps, perhapsUndone }]) => {
      const [count, least, most] = [countOf(what), sure - perhapsUndone, sure + perhaps];
      return count >= least && count <= most
        ? []
        : [`${what}: stored ${count} times, and done ${least} to ${most} times.`];
    });
    if (!faults.length)
      for (const what of this.all.keys())
        this.all.set(what, { sure: countOf(what), perhaps: 0, perhapsUndone: 0 });
    return faults;
  }

  private timesOf(what: string): Times {
    if (!this.all.has(what)) this.all.set(what, { sure: 0, perhaps: 0, perhapsUndone: 0 });
    return this.all.get(what)!;
  }
}
