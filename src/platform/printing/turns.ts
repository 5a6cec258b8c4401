/** Runs the work for one printer in the order in which it came, and that for different printers side by side. */
export class Turns {
  private readonly last = new Map<string, Promise<unknown>>();

  take<T>(printer: string, work: () => Promise<T>): Promise<T> {
    const result = (this.last.get(printer) ?? Promise.resolve()).then(work);
    this.last.set(printer, Promise.allSettled([result]).then(Boolean));
    return result;
  }
}
