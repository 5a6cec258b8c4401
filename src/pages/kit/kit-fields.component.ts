import { ChangeDetectionStrategy, Component, output } from '@angular/core';
import { Refusal } from '../../core/api/refusal.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { DateFieldComponent } from '../../ui/fields/date-field.component.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { FormFieldComponent } from '../../ui/fields/form-field.component.ts';
import { FormSelectComponent } from '../../ui/fields/form-select.component.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { PagedList } from '../../ui/lists/paged-list.ts';
import { rowsOf } from './kit-samples.ts';

const ROOMS = Array.from({ length: 95 }, (_, index) => `Room ${101 + index}`);

@Component({
  selector: 'kit-fields',
  imports: [
    DateFieldComponent,
    FormCheckComponent,
    FormFieldComponent,
    FormSelectComponent,
    ListStateComponent,
    SearchFieldComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  styles: '.scroll { flex: none; block-size: 300px; }',
  template: `
    <h2>Form fields and a paged list</h2>
    <div class="form">
      <form-field
        label="Name"
        [mandatory]="true"
        [problem]="name ? '' : 'This is needed.'"
        [(value)]="name"
      />
      <form-field label="Weight" keyboard="decimal" unit="kg" (valueChange)="changed.emit($event)" />
      <form-select label="Store" [options]="stores" (chosen)="changed.emit($event)" />
      <date-field label="From" [max]="to" [clearable]="true" [(value)]="from" />
      <date-field label="To" [min]="from" [(value)]="to" />
      <date-field label="Closed on" [value]="to" [disabled]="true" />
      <form-check label="The list fails" [(checked)]="fails" />
      <form-field label="Remark" [lines]="2" [wide]="true" />
    </div>
    <search-field [busy]="list.state === 'loading'" (searched)="list.load({ text: $event })" />
    <div class="scroll">
      @for (room of list.rows; track room) {
        <p class="item">{{ room }}</p>
      }
      <list-state [list]="list" />
    </div>
  `,
})
export class KitFieldsComponent {
  readonly changed = output<unknown>();

  protected readonly stores = rowsOf('Kitchen', 'Bar', 'Cellar');
  protected name = '';
  protected from = '';
  protected to = dateText(new Date());
  protected fails = false;
  protected readonly list = new PagedList({
    filter: { text: '' },
    read: async ({ text }, { offset, size }) => {
      await new Promise((resolve) => setTimeout(resolve, 600));
      if (this.fails) throw new Refusal('The hotel is not answering.');
      const found = ROOMS.filter((room) => room.includes(text));
      return { rows: found.slice(offset, offset + size), total: found.length };
    },
  });

  constructor() {
    void this.list.load();
  }
}
