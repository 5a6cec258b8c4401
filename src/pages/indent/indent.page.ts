import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { sameId, type Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { DocumentMailService } from '../../services/inventory/document-mail.service.ts';
import {
  authorisedShare,
  type IndentLine,
  type IndentRecord as Indent,
  type IndentStatus,
  type IndentTab,
} from '../../services/inventory/engine/indent.ts';
import { InventoryFolioType } from '../../services/inventory/engine/records.ts';
import { IndentService } from '../../services/inventory/indent.service.ts';
import { InventoryItemsService } from '../../services/inventory/inventory-items.service.ts';
import { InventoryPrintService } from '../../services/inventory/inventory-print.service.ts';
import { outletId, templateOf } from '../../services/inventory/setup.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { button, CommonActions } from '../shared/inventory/common-actions.ts';
import { indentRows, shownStatus } from '../shared/inventory/document-lists.ts';
import { DocumentRegisterComponent } from '../shared/inventory/document-register.component.ts';
import { DocumentRegister } from '../shared/inventory/document-register.ts';
import { quantity, type Column } from '../shared/inventory/grid.ts';
import {
  otherEnd,
  RECEIVED,
  sentAndReceived,
  storeFilter,
  type StoreChoice,
} from '../shared/inventory/other-outlet.ts';
import type {
  DocumentDetail,
  RegisterFilters,
  RegisterPlace,
} from '../shared/inventory/register-definition.ts';
import { allowAction, type IndentAction } from './indent.rules.ts';

/** The register of indents: what this outlet has asked of stores, and what others ask of it. */
@Component({
  selector: 'page-indent',
  imports: [DocumentRegisterComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<document-register [register]="register" />',
})
export class IndentPage implements OnInit {
  indentTab?: IndentTab;
  lastSelectedFilters?: RegisterFilters;

  private readonly nav = inject(NavigatorService);
  private readonly indentService = inject(IndentService);
  private readonly invItems = inject(InventoryItemsService);
  private readonly invPrint = inject(InventoryPrintService);
  private readonly mail = inject(DocumentMailService);
  private readonly actions = inject(CommonActions);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');
  private readonly common = new Common();

  protected readonly register = new DocumentRegister<Indent, StoreChoice>({
    headerfor: 'indent',
    title: text('navigation.lbl_indent'),
    emptyText: text('common.lbl_indent_detail'),
    tabs: sentAndReceived('FORWARDED'),
    party: storeFilter(),
    statuses: { PENDING: 'Pending', APPROVED: 'Approved', REJECTED: 'Rejected', COMPLETED: 'Completed' },
    voidedText: { found: text('inventoryitem.lbl_voidindent') },
    list: indentRows(),
    read: (id) => this.getOrderDetail(id),
    statusOf: (indent) => shownStatus(indent.indent_detail.status),
    detail: detailOf,
    add: (place) => this.openNewForm(place),
    void: {
      offered: this.offers('void'),
      warnsOfStock: false,
      send: (ids, reason) => this.indentService.voidIndent(ids, reason),
    },
    actions: [
      {
        ...button('print'),
        offered: this.offers('print'),
        run: (indent) => this.invPrint.printIndent(indent.indent_detail.indentunkid),
      },
      { ...button('email'), offered: this.offers('email'), run: (indent) => this.email(indent) },
      {
        label: text('purchaseorder.lbl_consolidation'),
        icon: 'git-merge-outline',
        several: true,
        overList: true,
        offered: (indent, place) =>
          this.offers('consolidate')(indent, place) && place.ticked.every((row) => row.status === 'APPROVED'),
        run: (_, { ticked, lastSelectedFilters }) =>
          this.nav.setRoot('ItemConsolidatePage', {
            indentIds: ticked.map(({ id }) => id),
            lastSelectedFilters,
          }),
      },
      {
        ...button('recall'),
        offered: this.offers('recall'),
        lock: InventoryFolioType.indent,
        run: (indent, place) => this.openNewForm(place, indent),
      },
      {
        ...button('reject'),
        offered: this.offers('reject'),
        run: (indent) => this.updateStatus(indent, 'REJECTED'),
      },
      {
        ...button('undo'),
        offered: this.offers('undo'),
        run: (indent) => this.updateStatus(indent, 'APPROVED'),
      },
      {
        ...button('complete'),
        offered: this.offers('complete'),
        run: (indent) => this.updateStatus(indent, 'COMPLETED'),
      },
      {
        label: text('common_report.lbl_issue'),
        icon: 'arrow-redo-outline',
        place: 'main',
        lock: InventoryFolioType.indent,
        offered: this.offers('issue'),
        run: (indent, place) => this.issueToST(indent, place),
      },
      { ...button('approve'), offered: this.offers('approve'), run: (indent) => this.approve(indent) },
    ],
  });

  ngOnInit(): void {
    void this.register.start(this.lastSelectedFilters, this.indentTab);
  }

  /** An indent that has meanwhile been sent to another store offers this one nothing. */
  private offers(action: IndentAction): (indent: Indent, place: RegisterPlace) => boolean {
    return ({ indent_detail: { status, to_outletunkid } }, { tab }) =>
      (tab !== RECEIVED || sameId(to_outletunkid, outletId())) &&
      allowAction(action, status, tab, (right) => this.common.hasPrivilege(right));
  }

  private async getOrderDetail(id: Id): Promise<Indent> {
    const indent = await this.indentService.getIndentDetail(id);
    await this.invItems.nameLines(indent.item_detail);
    return indent;
  }

  private async approve(indent: Indent): Promise<string | void> {
    const share = authorisedShare(indent.item_detail);
    if (share === 'none')
      return this.failures.tell(text('order.lbl_cannotcontinue'), text('inventoryitem.lbl_assignauthqty'));
    const [question, title] = [
      text('inventoryitem.lbl_someitemhaveauthqty'),
      text('inventoryitem.lbl_approveindent'),
    ];
    if (share === 'all' || (await this.zqAlert.confirm(question, title)))
      return this.updateStatus(indent, 'APPROVED');
  }

  private async updateStatus(indent: Indent, status: IndentStatus): Promise<string> {
    const header = indent.indent_detail;
    Object.assign(header, { status, updated: 1, filterdate: header.voucher_date });
    await this.loader.during(() => this.indentService.saveIndentDetail(indent));
    return '';
  }

  private async issueToST(issued: Indent, { lastSelectedFilters }: RegisterPlace): Promise<void> {
    const lines = issued.item_detail;
    const mayGoOn =
      this.invItems.checkInactiveLines('INDENT', lines) &&
      (await this.invItems.checkInactiveUnit(lines, (line) => line.itemmasterunkid));
    // Without the form nobody would release the lock.
    if (!mayGoOn) throw null;
    await this.nav.setRoot('NewStockTransferFormPage', { issued, lastSelectedFilters });
  }

  private email({ indent_detail: { indentunkid } }: Indent): Promise<void> {
    const document = {
      emailFor: 'Indent',
      voucherunkid: indentunkid,
      templateunkid: templateOf('in'),
    } as const;
    return this.actions.mail(document, () => this.mail.getMailInfoforIN());
  }

  private openNewForm({ tab, lastSelectedFilters }: RegisterPlace, indent?: Indent): Promise<void> {
    const activeTab = tab as IndentTab;
    return this.nav.setRoot('NewIndentFormPage', {
      activeTab,
      lastSelectedFilters,
      ...(indent && { indent }),
    });
  }
}

function detailOf({ indent_detail: header, item_detail }: Indent, tab: string): DocumentDetail {
  const notes = [
    tab === RECEIVED ? header.received_from_outletname : otherEnd(header, tab),
    `${text('common_report.lbl1')}: ${DateTimeUtil.formatedDateTime(header.indent_datetime)}`,
    header.remark && `${text('front_common.lbl_remark')}: ${header.remark}`,
  ];
  const columns: Column<IndentLine>[] = [
    { label: text('front_common.lbl_item'), text: (line) => line.name },
    { label: text('front_common.lbl_quantity'), text: (line) => quantity(line.quantity, line) },
    {
      label: text('front_common.lbl_auth_quantity'),
      strong: true,
      hidden: () => tab !== RECEIVED,
      text: (line) => quantity(line.auth_qty, line),
    },
  ];
  const table = { heading: text('common_report.lbl61'), lines: () => item_detail, columns };
  return { number: header.indent_voucherno, notes, tables: [table] };
}
