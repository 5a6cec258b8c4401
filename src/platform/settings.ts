/** What `environment.js` and `platform.js` of the start page set before the application loads. */
export interface Settings {
  ENV?: string;
  PLATFORM?: string;
  /** Scheme and host of the back office, when the page runs on localhost or from a file. */
  zqHostName?: string;
  socketHostName?: string;
  /** The data and API version. */
  v?: string;
  // Servers that stand beside the back office; without a setting, the back office answers for them.
  imageHostName?: string;
  paymentHostName?: string;
  singleSignOnHostName?: string;
  announcementHostName?: string;
  storeLinks?: { android?: string; ios?: string; windows?: string };
  /** The live-support page that a locked device offers. */
  supportLink?: string;
  /** The page with the terms of use, which a company's first user accepts. */
  termsLink?: string;
  /** The maker's marketplace, which the footer offers. */
  marketplaceLink?: string;
  /** Starts recording the screen for the support desk; without it, nothing is recorded. */
  recordSupportSession?: (account: string, supportId: string, traits: Record<string, string>) => void;
  /** Encrypts the orders database of phones. Existing files open only with the key they were made with. */
  ordersDatabaseKey?: string;
  /** Takes the usage events; without it, none is recorded. */
  recordUsage?: (kind: 'session' | 'event', details: object) => void;
}

export const settings = globalThis as Settings;
