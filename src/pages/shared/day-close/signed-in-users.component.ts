/*
 * Shows a table of signed-in users with their name, where they signed in and how long ago. It only
 * displays the list it is given.
 */
import { ChangeDetectionStrategy, Component, Input } from '@angular/core';
import { TimeAgoPipe } from '../../../core/pipes/age.pipes.ts';
import { TextPipe } from '../../../core/texts/text.ts';
import type { SignedInUser } from '../../../services/day-close/day-close-records.ts';
import { loginSource } from '../../../services/day-close/signed-in.rules.ts';

/**
 * Rows are tracked by the user object itself, so a list of new objects builds new rows. The width
 * rule for "th + th" reaches only the heading row, because a body row has a single th.
 */
@Component({
  selector: 'signed-in-users',
  imports: [TextPipe, TimeAgoPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <table class="grid two">
      <thead>
        <tr>
          <th>{{ 'front_common.lbl_name' | text }}</th>
          <th>{{ ('front_common.lbl_loginfrom' | text) || 'Login From' }}</th>
          <th>{{ 'front_common.lbl_time' | text }}</th>
        </tr>
      </thead>
      <tbody>
        @for (user of users; track user) {
          <tr>
            <th scope="row" [title]="user.name">
              <span class="cut">{{ user.name }}</span>
            </th>
            <td>{{ loginSource(user) }}</td>
            <td>{{ user.logindatetime | timeAgo }}</td>
          </tr>
        }
      </tbody>
    </table>
  `,
  // The rest is the name's.
  styles: `
    @media (min-width: 768px) {
      th + th {
        inline-size: 148px;
      }
    }
  `,
})
export class SignedInUsersComponent {
  @Input({ required: true }) users: SignedInUser[] = [];

  /**
   * A template sees only members of its class, so the imported function has to be exposed here.
   */
  protected readonly loginSource = loginSource;
}
