import { ChangeDetectionStrategy, Component } from '@angular/core';

/** A seat's heading. No screen places it; the kit page shows it. */
@Component({
  selector: 'course-wise-list',
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <p class="seat">Seat 1</p>
  `,
})
export class CourseWiseListComponent {}
