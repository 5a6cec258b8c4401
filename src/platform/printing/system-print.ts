import { Injectable } from '@angular/core';
import { AppPlatform } from '../app-platform.ts';
import { hasPhoneBridge } from '../native-bridges.ts';

const WINDOW = 'width=300,left=200,top=200,toolbar=no,scrollbars=yes';

/** The system's own print dialog. */
@Injectable({ providedIn: 'root' })
export class SystemPrint {
  private frame?: HTMLIFrameElement;

  /** `html` must have been cleaned. */
  async print(html: string, title: string): Promise<void> {
    if (hasPhoneBridge()) {
      const { Printer } = await import('@capgo/capacitor-printer');
      return Printer.printHtml({ html, name: title });
    }
    // Safari refuses a window that comes after an answer. A frame prints as well.
    const ownWindow = AppPlatform.isWeb ? window.open('', '', WINDOW) : null;
    const view = ownWindow ?? this.hiddenFrame();
    view.document.body.innerHTML = html;
    view.document.title = title;
    await Promise.allSettled(Array.from(view.document.images, (image) => image.decode()));
    view.print();
    ownWindow?.close();
  }

  /** It stays until the next print: some browsers go on reading it while their dialog is open. */
  private hiddenFrame(): Window {
    this.frame?.remove();
    this.frame = Object.assign(document.createElement('iframe'), { inert: true });
    this.frame.style.cssText = 'position:fixed;width:0;height:0;border:0';
    return document.body.appendChild(this.frame).contentWindow!;
  }
}
