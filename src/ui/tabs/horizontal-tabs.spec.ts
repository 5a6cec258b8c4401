import { ChangeDetectionStrategy, Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { menuGroups, splitParts } from '../../pages/kit/kit-samples.ts';
import { button } from '../../testing/dialog-gestures.ts';
import { HorizontalTabsComponent, type TabRecord } from './horizontal-tabs.component.ts';

@Component({
  imports: [HorizontalTabsComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <horizontal-tabs
      listingFor="strip"
      [style.width.px]="400"
      [data]="data"
      (onTabChange)="tapped.push($event)"
    />
  `,
})
class Screen {
  data: TabRecord[] = [];
  tapped: TabRecord[] = [];
}

function place(data: TabRecord[]) {
  const fixture = TestBed.createComponent(Screen);
  fixture.componentInstance.data = data;
  fixture.autoDetectChanges();
  return fixture;
}

it("selects in the screen's own records, also the same tab again", async () => {
  const parts = splitParts();
  const { tapped } = place(parts).componentInstance;
  await expect.element(button('Bill 2 2')).toBeDisabled();
  await button('Bill 3 0').dblClick();
  expect(tapped).toEqual([parts[2], parts[2]]);
  expect(parts.map((part) => part.clicked)).toEqual([0, 0, 1]);
  await expect.element(button('Bill 3 0')).toHaveAttribute('id', 'btn-strip3active1');
});

it('starts at the selected tab, and has buttons to turn the row for as long as it is too wide', async () => {
  const groups = menuGroups();
  const fixture = place(groups);
  await expect.element(button('Cocktails')).toBeInViewport({ ratio: 1 });
  await button('Previous').tripleClick();
  await expect.element(button('Starters')).toBeInViewport();
  await button('Next').click();
  await expect.element(button('Starters')).not.toBeInViewport();
  groups.length = 2;
  fixture.detectChanges();
  await expect.element(button('Next')).not.toBeInTheDocument();
});
