import { ChangeDetectionStrategy, Component, Input, type OnChanges } from '@angular/core';
import type { ChoiceRow } from '../../core/choice-row.ts';
import {
  TEMPLATE_ORDER_TYPES,
  templateFields,
  type TemplateUse,
  templateUses,
} from '../../services/peripherals/device-templates.ts';
import type { PrintTemplateOption } from '../../services/peripherals/peripheral.service.ts';
import type { KindEntry } from '../../services/peripherals/printer-catalog.ts';
import { FormCheckComponent } from '../../ui/fields/form-check.component.ts';
import { FormSelectComponent } from '../../ui/fields/form-select.component.ts';
import { changeTemplateValue, type DeviceForm, templatesFor } from './device-form.rules.ts';

interface Column {
  use: TemplateUse;
  suffix: string;
  fields: string[];
  options: (ChoiceRow & { id: string })[];
}

const SUFFIXES: Partial<Record<TemplateUse, string>> = { receipt: ' Receipt', guestcheck: ' Guest Check' };

/** One template for all order types, or one for each; a receipt printer chooses twice. It writes into `form`. */
@Component({
  selector: 'template-choices',
  imports: [FormCheckComponent, FormSelectComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <form-check
      label="Order Type Wise Template"
      [checked]="form.order_type"
      (checkedChange)="changeTemplateValue(form, $event)"
    />
    <div class="form">
      @for (column of columns; track column.use) {
        <div class="column">
          @if (form.order_type) {
            @for (field of column.fields; track field) {
              @let orderType = orderTypes[$index].label;
              <form-select
                [label]="orderType + column.suffix"
                [placeholder]="orderType"
                [options]="column.options"
                [value]="form.templates[field] ?? ''"
                (valueChange)="form.templates[field] = $event"
              />
            }
          } @else {
            <form-select
              [label]="'Default Template' + column.suffix"
              [placeholder]="
                column.use === 'guestcheck' ? 'Default Guest Check Template' : 'Default Template'
              "
              [options]="column.options"
              [value]="form.defaults[column.use] ?? ''"
              (valueChange)="form.defaults[column.use] = $event"
            />
          }
        </div>
      }
    </div>
  `,
})
export class TemplateChoicesComponent implements OnChanges {
  @Input({ required: true }) form!: DeviceForm;
  @Input({ required: true }) kind!: KindEntry;
  @Input({ required: true }) templates: PrintTemplateOption[] = [];

  protected readonly orderTypes = TEMPLATE_ORDER_TYPES;
  protected readonly changeTemplateValue = changeTemplateValue;
  protected columns: Column[] = [];

  ngOnChanges(): void {
    this.columns = templateUses(this.kind.type).map((use) => ({
      use,
      suffix: SUFFIXES[use] ?? '',
      fields: templateFields(use),
      options: [
        { id: '', value: 'Select' },
        ...templatesFor(this.kind, use, this.templates).map((template) => ({
          id: String(template.templateunkid),
          value: template.template_name,
        })),
      ],
    }));
  }
}
