import { TestBed } from '@angular/core/testing';
import type { StoredRecords } from '../../core/records/stored-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { textsOf } from '../../testing/dialog-gestures.ts';
import { ProgressBarComponent } from './progress-bar.component.ts';

it.each([
  ['order-type', 3, 'Soup (3.00)'],
  ['order-type', 0, 'Soup'],
  ['top-item', 0, 'Soup x 0.00'],
])('a row for %s with the subtitle %j reads "%s"', (kind, subtitle, label) => {
  new StorageService().add('currencySetting', {
    sign: '$',
    decimalpoint: 2,
  } as StoredRecords['currencySetting']);
  const fixture = TestBed.createComponent(ProgressBarComponent);
  fixture.componentInstance.progress = {
    for: kind,
    title: 'Soup',
    subtitle,
    count: 12.5,
    progress: 40,
    img: '',
  };
  fixture.detectChanges();
  expect(textsOf('p > *')).toEqual([label, '$ 12.50']);
});
