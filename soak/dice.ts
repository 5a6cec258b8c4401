import { createHash } from 'node:crypto';

/** Throws that follow from a name alone, so that a run can be played again. */
export class Dice {
  private readonly name: string;
  private thrown = 0;

  constructor(name: string) {
    this.name = name;
  }

  /** From 0 up to, but not including, `limit`. */
  below(limit: number): number {
    return createHash('sha256').update(`${this.name} ${this.thrown++}`).digest().readUInt32BE() % limit;
  }

  oneIn(count: number): boolean {
    return this.below(count) === 0;
  }

  pick<Choice>(choices: readonly Choice[]): Choice {
    return choices[this.below(choices.length)];
  }
}
