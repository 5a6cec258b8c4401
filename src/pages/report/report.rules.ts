/*
 * Merges saved templates into the catalogue, finds a report by its id and marks what a search
 * leaves visible. Merging builds new groups, while marking writes into the rows it is given.
 */
import { isOn } from '../../core/records/values.ts';
import { searchable } from '../../core/search-text.ts';
import {
  CUSTOM_GROUP,
  type CustomReportRow,
  type ReportDefinition,
  type ReportGroup,
} from '../../services/reports/report-records.ts';

/** The catalogue with the group of saved templates last; each of its rows runs like its report. */
export function withCustomGroup(
  catalogue: ReportGroup[],
  custom: ReportGroup<CustomReportRow>[],
): ReportGroup[] {
  // An earlier group of templates is left out, so merging again doesn't double it, and templates
  // are matched with real reports alone.
  const groups = catalogue.filter(({ key }) => key !== CUSTOM_GROUP);
  const completed = (row: CustomReportRow) => {
    // The template's fields win over the report's, except for those set last. A template whose
    // report isn't in the catalogue yields an empty list, which `flatMap` drops.
    const report = reportOf(groups, row.privilege);
    return report
      ? { ...report, ...row, privilege: report.privilege, action: report.action, isFavourite: undefined }
      : [];
  };
  return [...groups, ...custom.map((group) => ({ ...group, list: group.list.flatMap(completed) }))];
}

/**
 * Ids are compared as text, so 198 finds "198"; the first match wins.
 */
export const reportOf = (catalogue: ReportGroup[], id: string): ReportDefinition | undefined =>
  catalogue.flatMap(({ list }) => list).find(({ privilege }) => String(privilege) === String(id));

/** Sets `isShow` on every row and group. */
export function showMatches(catalogue: ReportGroup[], search: string, onlyFavourites: boolean): void {
  for (const group of catalogue) {
    for (const row of group.list) {
      const matches = searchable(row.reportname).includes(searchable(search));
      row.isShow = Number(matches && (!onlyFavourites || isOn(row.isFavourite)));
    }
    // Must follow the loop over the rows, whose fresh marks it reads; a group without rows is
    // hidden.
    group.isShow = Number(group.list.some((row) => row.isShow));
  }
}
