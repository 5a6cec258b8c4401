/** The operations that the reference rules need; decimal.js has them under the same names. */
export interface Exact<N> {
  plus(other: N): N;
  minus(other: N): N;
  times(other: N): N;
  div(other: N): N;
  gt(other: N): boolean;
  floor(): N;
  /** Halves away from zero. */
  toDecimalPlaces(places: number): N;
  toNumber(): number;
  toFixed(places: number): string;
}

/**
 * Holds the powers for 0 to 19 decimal places, indexed by the number of places.
 */
const TENS = Array.from({ length: 20 }, (_, power) => 10n ** BigInt(power));

/** A rational number without any error. */
export class Fraction implements Exact<Fraction> {
  readonly top: bigint;
  /** Above 0. */
  readonly bottom: bigint;

  constructor(top: bigint, bottom = 1n) {
    this.top = top;
    this.bottom = bottom;
  }

  /**
   * Reads plain decimal notation only, since `BigInt` cannot parse a form such as 1e-7. 12.5
   * becomes 125 over 10, and "-0.5" becomes "-05" over 10, so the sign survives a whole part of 0.
   */
  static of(this: void, value: number | string): Fraction {
    if (Number.isInteger(value)) return new Fraction(BigInt(value));
    const [whole, places = ''] = String(value).split('.');
    return new Fraction(BigInt(whole + places), TENS[places.length]);
  }

  plus({ top, bottom }: Fraction): Fraction {
    // Nothing reduces a fraction, so the larger denominator is kept where it fits: 1/10 + 5/100
    // gives 15/100, not 150/1000.
    if (this.bottom % bottom === 0n)
      return new Fraction(this.top + top * (this.bottom / bottom), this.bottom);
    if (bottom % this.bottom === 0n) return new Fraction(this.top * (bottom / this.bottom) + top, bottom);
    return new Fraction(this.top * bottom + top * this.bottom, this.bottom * bottom);
  }

  minus({ top, bottom }: Fraction): Fraction {
    return this.plus(new Fraction(-top, bottom));
  }

  times({ top, bottom }: Fraction): Fraction {
    return new Fraction(this.top * top, this.bottom * bottom);
  }

  /** By a positive number. */
  div({ top, bottom }: Fraction): Fraction {
    // A divisor of 0 or less would leave `bottom` at or below 0, and `gt` and `floor` rely on its
    // sign.
    return new Fraction(this.top * bottom, this.bottom * top);
  }

  gt({ top, bottom }: Fraction): boolean {
    return this.top * bottom > top * this.bottom;
  }

  floor(): Fraction {
    // BigInt division cuts toward zero, so a negative remainder takes one more off: -7/2 gives -3,
    // then -4.
    return new Fraction(this.top / this.bottom - (this.top % this.bottom < 0n ? 1n : 0n));
  }

  toDecimalPlaces(places: number): Fraction {
    // The half has the sign of the value, which turns the cut toward zero into rounding away from
    // it. 0.00005 to 4 places is (100000 + 100000) / 200000 = 1, that is 0.0001.
    const half = this.top < 0n ? -this.bottom : this.bottom;
    return new Fraction((2n * this.top * TENS[places] + half) / (2n * this.bottom), TENS[places]);
  }

  toNumber(): number {
    return Number(this.top) / Number(this.bottom);
  }

  toFixed(places: number): string {
    return this.toDecimalPlaces(places).toNumber().toFixed(places);
  }
}
