import type { Id, Numeric } from '../../core/records/values.ts';
import { isOn, num, toDecimals } from '../../order/engine/amounts.ts';
import { digitsOf, type PrintRecords } from './print-records.ts';
import type { CellStyle, TemplateSettings } from './template.ts';

/** Ends a line of a text printer until the page is split. */
export const NEW_LINE = '|NEW_LINE|';

const PROPERTIES: Partial<Record<string, string>> = {
  font: 'font-family',
  color: 'color',
  align: 'text-align',
  width: 'width',
  fontSize: 'font-size',
  fontStyle: 'font-style',
  fontWeight: 'font-weight',
  display: 'display',
  marginleft: 'margin-left',
  marginright: 'margin-right',
};
const SPACINGS: Partial<Record<Numeric, number>> = { 1: -1, 2: -2 };

/** 1234.5 with two digits is "1,234.50". */
export function amountForm(amount: number, digits: number): string {
  const [whole, fraction] = toDecimals(amount, digits).split('.');
  return whole.replace(/\B(?=(\d{3})+$)/g, ',') + (fraction ? `.${fraction}` : '');
}

const printsPictures = (connection = '') => ['NETWORKPRINTING', 'BLUETOOTH', 'ETHERNET'].includes(connection);

/** The rules, fitted texts, cell styles and currency texts of a print. */
export class PrintFormatHelper {
  private readonly records: PrintRecords;

  constructor(records: PrintRecords) {
    this.records = records;
  }

  getHRtag(connection?: string): string {
    if (this.goesThroughFx(connection)) {
      return '<hr style="border:none;border-top:1px solid #000;border-bottom:0px solid #000;font:8pt Arial;text-align:left;vertical-align:top;line-height:1em;word-wrap:break-word;">';
    }
    const [margin, height] = printsPictures(connection) ? [5, 2] : [0, 0.5];
    return `<hr style="margin:${margin}px;background:#000;border:0;height:${height}px;border-style:solid;">`;
  }

  /** A fractional width fills up to the next whole character and cuts down to the one below. */
  paddingString(text: string, width: number, align = '', fill = ' '): string {
    if (width <= 0) return '';
    const long = text.length >= width;
    switch (align.toUpperCase()) {
      case 'LEFT':
        return long ? text.slice(0, width) : text.padEnd(Math.ceil(width), fill);
      case 'RIGHT':
        return long ? text.slice(0, width) : text.padStart(Math.ceil(width), fill);
      case 'CENTER': {
        const margin = fill.repeat(Math.ceil(width));
        const framed = margin + text + margin;
        const start = Math.floor((framed.length - width) / 2);
        return framed.slice(start, start + width);
      }
      default:
        return text;
    }
  }

  getLineString(width: number): string {
    return '-'.repeat(width) + NEW_LINE;
  }

  get_td_padding_string(spacing?: Numeric, connection?: string, inch?: TemplateSettings['inch']): string {
    const padding = (SPACINGS[spacing ?? ''] ?? 0) + (inch && printsPictures(connection) ? 1 : 0);
    return `padding-top: ${padding};padding-bottom: ${padding};`;
  }

  get_td_style(
    style: CellStyle,
    spacing?: Numeric,
    connection?: string,
    inch?: TemplateSettings['inch'],
  ): string {
    const scale = this.goesThroughFx(connection) ? 1.75 : inch && printsPictures(connection) ? 3 : 1;
    let text = this.get_td_padding_string(spacing, connection, inch);
    for (const [name, value] of Object.entries(style)) {
      const property = PROPERTIES[name];
      if (property) text += `${property}:${name === 'fontSize' ? `${num(value) * scale}px` : value};`;
    }
    return text;
  }

  /** Empty in a currency without a rate. */
  amount2currency(amount: number, currencyId?: Id, hideSign = false): string {
    const base = this.records.read('currencySetting');
    const chosen = this.records.read('APP_currency')?.[currencyId ?? ''];
    const foreign = chosen && !isOn(chosen.isbasecurrency) ? chosen : undefined;
    const rates = foreign ? [num(foreign.exchangerate1), num(foreign.exchangerate2)] : [1, 1];
    if (!rates.every((rate) => rate > 0)) return '';
    const digits = foreign
      ? amountForm(rates[0] * (amount / rates[1]), num(foreign.digitsafterdecimal))
      : amountForm(amount, digitsOf(this.records));
    const sign = (foreign ?? base)?.sign ?? '';
    if (hideSign) return digits;
    return isOn(foreign ? foreign.signplacement : base?.placement)
      ? `${sign} ${digits}`
      : `${digits} ${sign}`;
  }

  private goesThroughFx(connection?: string): boolean {
    return (
      (connection === 'ZQPV2' || connection === 'VELTRASERVICE') &&
      this.records.read('companySetting')?.zqpPrintThrough === 'FX'
    );
  }
}
