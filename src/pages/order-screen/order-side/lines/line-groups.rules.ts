import type { Course } from '../../../../core/records/master-data.ts';
import { isLive } from '../../../../order/engine/line-facts.ts';
import { type OrderItemLine, ReceiptType } from '../../../../order/engine/order-record.ts';

const NO_COURSE = '-N/A-';

export interface SeatGroup {
  /** The seat; empty in a layout without seats. */
  key: string;
  items: OrderItemLine[];
}

export interface CourseGroup {
  courseunkid: string;
  /** Empty in a layout without courses. */
  course_name: string;
  paxList: SeatGroup[];
}

export const hasSeats = (layout: number): boolean =>
  layout === ReceiptType.bySeatAndCourse || layout === ReceiptType.bySeat;

const hasCourses = (layout: number): boolean =>
  layout === ReceiptType.bySeatAndCourse || layout === ReceiptType.byCourse;

/**
 * The live lines by course and by seat; a level that the layout lacks is one group without a name.
 * Groups come as their first lines do, but courses alone come in the order of the course list.
 */
export function groupLines(
  lines: readonly OrderItemLine[],
  layout: number,
  courses: Partial<Record<string, Course>> = {},
): CourseGroup[] {
  const groups: CourseGroup[] = [];
  for (const line of lines) {
    if (!isLive(line)) continue;
    const courseunkid = hasCourses(layout) ? String(line.courseunkid ?? '') : '';
    let course = groups.find((group) => group.courseunkid === courseunkid);
    if (!course) {
      const course_name = hasCourses(layout) ? courses[courseunkid]?.course_name || NO_COURSE : '';
      groups.push((course = { courseunkid, course_name, paxList: [] }));
    }
    const key = hasSeats(layout) ? String(line.pax) : '';
    const seat = course.paxList.find((group) => group.key === key);
    if (seat) seat.items.push(line);
    else course.paxList.push({ key, items: [line] });
  }
  if (layout !== ReceiptType.byCourse) return groups;
  const ids = Object.keys(courses);
  return groups.sort((a, b) => ids.indexOf(a.courseunkid) - ids.indexOf(b.courseunkid));
}
