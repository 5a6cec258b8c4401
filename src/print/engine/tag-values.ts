import { inScript } from '../../core/digit-scripts.ts';
import { escapeHtml } from '../../core/html.ts';
import { num, round4, roundTo, sameId, toDecimals } from '../../order/engine/amounts.ts';
import { amountForm, NEW_LINE, type PrintFormatHelper } from './format-helper.ts';
import { digitsOf, NOT_AVAILABLE, type PrintRecords, sumOf } from './print-records.ts';
import type { Cell, TagMap, TagValue, TaxAmount } from './template.ts';
import { HELD_BLANK } from './text-columns.ts';

export interface FilledCell {
  text: string;
  /** A tag of it had a value that isn't blank. */
  hasContent: boolean;
  isImage: boolean;
}

/** Stands in a text for a code, which no text printer draws: such a page goes to it as a picture. */
const PICTURE = '\ufffc';

const TAG = /\{[^}]+\}/g;

/** Fills the tags of cells. Whatever a value holds, it prints as text. */
export class TagFiller {
  private readonly records: PrintRecords;
  private readonly format: PrintFormatHelper;
  private readonly isHtml: boolean;
  private readonly digits: number;

  constructor(records: PrintRecords, format: PrintFormatHelper, isHtml: boolean) {
    this.records = records;
    this.format = format;
    this.isHtml = isHtml;
    this.digits = digitsOf(records);
  }

  /** A tag that the map lacks stays as it is written. */
  fill(cell: Cell, tags: TagMap): FilledCell {
    let hasContent = false;
    let isImage = false;
    const text = String(cell.value ?? '').replace(TAG, (tag) => {
      const value = tags[tag];
      const [printed, content] = value ? this.print(tag, value, cell) : [tag, true];
      hasContent ||= content;
      isImage = value?.[1] === 'IMG';
      return printed;
    });
    return { text, hasContent, isImage };
  }

  private asText(value: string): string {
    if (this.isHtml) return escapeHtml(value);
    // An accent that comes as a sign of its own would take a column.
    return value
      .normalize('NFC')
      .replace(/[\p{Cc}\p{Z}]/gu, ' ')
      .replaceAll(NEW_LINE, ' ');
  }

  /** An amount and its sign stay on one line, however narrow their cell is. */
  private asOneWord(amount: string): string {
    if (!this.isHtml) return amount.replaceAll(' ', HELD_BLANK);
    return amount && `<span style="white-space:nowrap">${amount}</span>`;
  }

  private print(tag: string, [value, kind]: TagValue, cell: Cell): [printed: string, content: boolean] {
    const shown = (text: string | number) => this.asText(inScript(text, cell.exchangeamtwithlang));
    const amount = (text: string) => this.asOneWord(shown(text));
    switch (kind) {
      case 'TXT': {
        if (Array.isArray(value)) {
          const [before, bold, after] = value.map(shown);
          return [before + (this.isHtml ? `<b>${bold}</b>` : bold) + after, bold !== ''];
        }
        const blank = !value || value === NOT_AVAILABLE || tag === '{basecurrencysign}';
        return [shown(value ?? ''), !blank];
      }
      case 'SIGNED': {
        const text = String(value ?? '').replace(/\d[\d,]*/, (whole) =>
          amountForm(num(whole.replaceAll(',', '')), 0),
        );
        return [amount(this.withSymbol(text)), !!value];
      }
      case 'NUM':
        return [shown(value ?? 0), Number(value ?? 0) !== 0];
      case 'TAX': {
        const tax = chosenTax(tag, value, cell);
        return [amount(this.amountText('AMT', tax, cell)), roundTo(tax, this.digits) !== 0];
      }
      case 'ARR':
        return [value.map((row) => shown(row.itemname)).join(this.isHtml ? '<br>' : ','), value.length > 0];
      case 'FORMULA':
        return [amount(this.amountText('AMT', evaluate(cell.formula ?? '', value), cell)), true];
      case 'IMG': {
        const image = value ? this.records.draw(value) : '';
        return [image && !this.isHtml ? PICTURE : image, image !== ''];
      }
      default: {
        const text = this.amountText(kind, num(value), cell);
        return [amount(text), text !== '' && roundTo(num(value), this.digits) !== 0];
      }
    }
  }

  private amountText(kind: 'CUR' | 'AMT' | 'PER', amount: number, cell: Cell): string {
    const text = {
      CUR: () => this.format.amount2currency(amount, cell.exchangecurrency, cell.hidesign),
      AMT: () => amountForm(amount, this.digits),
      PER: () => `${toDecimals(amount, this.digits)}%`,
    }[kind]();
    return this.withSymbol(text);
  }

  /** A point between digits: a sign such as "Rs." keeps its own. */
  private withSymbol(text: string): string {
    return this.records.read('companySetting')?.decimalSymbol === ','
      ? text.replace(/(\d)\.(\d)/, '$1,$2')
      : text;
  }
}

function chosenTax(tag: string, taxes: TaxAmount[], { taxid, taxrate }: Cell): number {
  const own = taxes.filter((tax) => sameId(tax.taxunkid, taxid));
  if (tag.endsWith('taxvaluebyname}')) return sumOf(own, (tax) => tax.tax_values);
  return own.find((tax) => round4(tax.tax_rate) === round4(num(taxrate)))?.tax_values ?? 0;
}

/** From left to right; only "+" and "-" count. An unknown operand is 0. */
function evaluate(formula: string, operands: Record<string, number>): number {
  let result: number | undefined;
  let operator = '';
  for (const token of formula.split(' ')) {
    const operand = operands[token] || 0;
    if (!token.includes('{')) operator = token;
    else if (result === undefined) result = operand;
    else if (operator === '+') result += operand;
    else if (operator === '-') result -= operand;
  }
  return result ?? 0;
}
