import { escapeHtml } from '../../core/html.ts';
import { isBlank, isOn, num } from '../../order/engine/amounts.ts';
import { NEW_LINE, PrintFormatHelper } from './format-helper.ts';
import type { PrintRecords } from './print-records.ts';
import { type FilledCell, TagFiller } from './tag-values.ts';
import {
  type Cell,
  isLine,
  type Page,
  type Row,
  type Section,
  type TagMap,
  type TemplateSettings,
} from './template.ts';
import { linesOfCells } from './text-columns.ts';

export const VOIDED = 'Voided';
/** What a ticket's header calls the items of its page. */
export const GROUP_NAME = '{group_header}';

const DEFAULT_LINE_LENGTH = 40;
const LOGO = '{logo}';
const IMAGE_MARGINS: Partial<Record<string, string>> = {
  right: 'margin-left:auto;',
  left: 'margin-right:auto;',
  center: 'margin-left:auto;margin-right:auto;',
};

interface DetailOptions {
  strike?: boolean;
  /** Which print of the bill this is. Rows under the duplicate rule print only where it is given. */
  printCount?: number;
}

const isHeader = (row: Row) => isOn(row.setAsHeader);

/** The rows for a voided item, or for any other. */
export function getTemplateRowsAsPerItemStatus({ rows = [] }: Section, tags: TagMap): Row[] {
  const ordinary = rows.filter((row) => !row.displayOnlyForVoidedItems);
  if (tags['{item_status}']?.[0] !== VOIDED) return ordinary;
  const variants = rows.filter(
    (row) => row.name === 'Line' || (!isHeader(row) && row.displayOnlyForVoidedItems),
  );
  const hasVariants = variants.some((row) => row.name !== 'Line');
  return [...rows.filter(isHeader), ...(hasVariants ? variants : ordinary.filter((row) => !isHeader(row)))];
}

/** The section with a bold row for that tag at its end, but above a closing rule. */
export function addExtraTag(section: Section, tagName: string, align = 'center'): Section {
  const rows = [...(section.rows ?? [])];
  const font = { font: 'Courier New', width: '100', fontSize: '10', fontStyle: 'normal', fontWeight: 'bold' };
  const columns = [{ value: `{${tagName}}`, style: { color: '#000000', align, ...font } }];
  rows.splice(rows.length - (isLine(rows.at(-1)) ? 1 : 0), 0, { name: '1 Column', columns });
  return { ...section, rows };
}

/** Writes the sections of one document, as HTML or as text. */
export class SectionWriter {
  readonly isHtml: boolean;
  readonly settings: TemplateSettings;
  private readonly format: PrintFormatHelper;
  private readonly filler: TagFiller;
  private readonly maxChar: number;

  constructor(records: PrintRecords, settings: TemplateSettings) {
    this.settings = settings;
    this.isHtml = settings.printStyle !== 'TEXT';
    this.maxChar = settings.maxChar ?? DEFAULT_LINE_LENGTH;
    this.format = new PrintFormatHelper(records);
    this.filler = new TagFiller(records, this.format, this.isHtml);
  }

  /** The header rows. But for the name of the page's group, their tags stay as they are written. */
  generateSectionHeader(section: Section = {}, status?: TagMap, { [GROUP_NAME]: name }: TagMap = {}): string {
    const rows = status ? getTemplateRowsAsPerItemStatus(section, status) : (section.rows ?? []);
    return rows
      .filter(isHeader)
      .map((row) => (isLine(row) ? this.rule() : this.headerRow(row, { [GROUP_NAME]: name })))
      .join('');
  }

  generateDetailSection(section: Section = {}, tags: TagMap, options: DetailOptions = {}): string {
    return getTemplateRowsAsPerItemStatus(section, tags)
      .filter((row) => !isHeader(row) && passesDuplicateRule(row, options.printCount))
      .map((row) => (isLine(row) ? this.rule() : this.detailRow(row, tags, options.strike)))
      .join('');
  }

  /** The header rows and `details` in a block; nothing without details. */
  block(id: string, section: Section | undefined, details: string, tags?: TagMap): string {
    return details && this.wrap(id, this.generateSectionHeader(section, undefined, tags) + details);
  }

  wrap(id: string, content: string): string {
    return this.isHtml ? `<div id="${id}">${content}</div>` : content;
  }

  page(content: string): Page {
    if (!this.isHtml) return content ? withoutLogo(content.split(NEW_LINE)) : [];
    const [left, right] = [this.settings.paddingleft, this.settings.paddingright].map((width) =>
      num(width) > 0 ? `<td style="width:${num(width)}%;padding:0;"></td>` : '',
    );
    return (
      '<html><head><meta charset="UTF-8"></head><body style="margin-left:1%;margin-right:1%;">' +
      `<table style="width:100%;"><tr>${left}<td style="padding:0;">${content}</td>${right}</tr></table></body></html>`
    );
  }

  private rule(): string {
    return this.isHtml
      ? this.format.getHRtag(this.settings.connectiontype)
      : this.format.getLineString(this.maxChar);
  }

  private headerRow(row: Row, tags: TagMap): string {
    const filled = row.columns.map((cell) => this.filler.fill(cell, tags));
    return this.isHtml ? this.htmlRow(row, filled) : this.textRow(row, filled);
  }

  private detailRow(row: Row, tags: TagMap, strike = false): string {
    const filled = row.columns.map((cell) => {
      const result = this.filler.fill(cell, tags);
      return cell.SuppressBlank && !result.hasContent ? { ...result, text: '' } : result;
    });
    if (row.SuppressBlank && !filled.some((cell) => cell.hasContent)) return '';
    return this.isHtml ? this.htmlRow(row, filled, strike) : this.textRow(row, filled);
  }

  private htmlRow(row: Row, filled: FilledCell[], strike = false): string {
    const cells = row.columns.map((cell, index) => {
      const { text, isImage, hasContent } = filled[index];
      if (!isImage || !hasContent) return this.tableCell(row, cell, widthOf(cell, row), text);
      const margins = IMAGE_MARGINS[cell.style?.align ?? ''] ?? '';
      const image = `<img alt="" src="${escapeHtml(text)}" style="width:inherit;display:block;${margins}">`;
      return this.tableCell(row, cell, widthOf(cell), image);
    });
    return this.table(cells, strike);
  }

  private textRow(row: Row, filled: FilledCell[]): string {
    const cells = row.columns.map((cell, index) => ({
      text: filled[index].text,
      width: widthOf(cell, row),
      align: cell.style?.align,
    }));
    return linesOfCells(cells, this.maxChar, this.format)
      .map((line) => line + NEW_LINE)
      .join('');
  }

  private tableCell(row: Row, cell: Cell, width: number, content: string): string {
    const { connectiontype, inch } = this.settings;
    const style = this.format.get_td_style(
      { ...cell.style, width: `${width}%` },
      row.spacing,
      connectiontype,
      inch,
    );
    return `<td style="${escapeHtml(style)}">${content}</td>`;
  }

  private table(cells: string[], strike = false): string {
    const spacing = isOn(this.settings.condensed_printing) ? ' cellspacing="0"' : '';
    const decoration = strike ? 'text-decoration:line-through;' : '';
    return `<table style="width:100%;"${spacing}><tr style="width:100%;vertical-align:top;${decoration}">${cells.join('')}</tr></table>`;
  }
}

/** Only pictures have one. */
const withoutLogo = (lines: string[]): string[] =>
  lines.filter((line) => line.trim() !== LOGO).map((line) => line.replaceAll(LOGO, ' '.repeat(LOGO.length)));

/** In percent. The only cell of a `row` has all of it. */
function widthOf({ style }: Cell, row?: Row): number {
  const width = style?.width;
  return row?.columns.length === 1 || isBlank(width) ? 100 : parseFloat(width);
}

function passesDuplicateRule({ duplicatePrintSetting, regularPrint }: Row, printCount?: number): boolean {
  if (isBlank(duplicatePrintSetting)) return true;
  if (printCount === undefined) return false;
  return !duplicatePrintSetting || printCount > (isBlank(regularPrint) ? 1 : num(regularPrint));
}
