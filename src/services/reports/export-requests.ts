/*
 * Maps a report id to the fields its export sends and to the way the data is fetched. Each body
 * pairs a field name with a rule that takes its value from the run, and shared groups such as
 * `OUTLET` are spread in where reports agree.
 */
import { FIELDS, RANGE } from './request-parts.ts';
import { type Body, id, ids, names, type Rule, ticked } from './request-rules.ts';

export interface ExportRow {
  /** Both ways of asking for data end in a spreadsheet; the archive is a file already. */
  road: 'get' | 'postArray' | 'archive';
  /**
   * The sequence of the fields matters: the test compares it with a fixture.
   */
  body: Body;
}

const { include_no_charge, exclude_voided_by_splitormerge, userid, terminalunkid, outletunkid } = FIELDS;
const { itemmasterunkid, categoryunkid, productunkid, costing_method } = FIELDS;
/**
 * Comes from the company of the run and not from a filter, so the user's choices do not affect it.
 */
const companyunkid: Rule = (run) => run.company.companyid;
const companyName: Rule = (run) => run.company.companyname;
const suppressColumn = ticked('suppressColumn');

const MONTH = { month: id('month'), year: id('year') };
/**
 * Sends the outlet's id under the name `outlet`; report 220 sends the same rule as `outletunkid`
 * and therefore spreads `RANGE` instead.
 */
const OUTLET = { ...RANGE, outlet: outletunkid, outletName: names('outlet'), companyName };

/** By report id. */
// prettier-ignore
export const EXPORT_REQUESTS: Partial<Record<string, ExportRow>> = {
  280: { road: 'get', body: { ...MONTH, outletunkid: ids('outlets'), outlet_name: names('outlets'), category: ids('menuItemCategories'), subcategory: ids('menuItemSubCategories'), taxgroup: ids('taxGroups'), include_no_charge } },
  281: { road: 'postArray', body: { ...OUTLET, include_no_charge, companyunkid, suppressColumn } },
  314: { road: 'postArray', body: { ...OUTLET, userid, username: names('user'), companyunkid, terminalunkid, terminalname: names('terminal'), floorid: id('floor'), floorname: names('floor'), exclude_voided_by_splitormerge, suppressColumn } },
  315: { road: 'postArray', body: { ...OUTLET, companyunkid, exclude_voided_by_splitormerge, suppressColumn } },
  316: { road: 'postArray', body: OUTLET },
  317: { road: 'postArray', body: { ...OUTLET, suppressColumn } },
  220: { road: 'postArray', body: { ...RANGE, userid, terminalunkid, outletunkid, itemmasterunkid, categoryunkid, productunkid, costing_method } },
  167: { road: 'archive', body: { ...MONTH, outlet: ids('outlets'), include_no_charge, exclude_room_posting: ticked('excludeRoomPosting') } },
};
