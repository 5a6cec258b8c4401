/** What `environment.js` and `platform.js` of the start page set before the application loads. */
export interface Settings {
  ENV?: string;
  PLATFORM?: string;
  /** Scheme and host of the back office, when the page runs on localhost or from a file. */
  zqHostName?: string;
  socketHostName?: string;
  /** By the names of `AppEnvironment.SOCKET_PORTS`, for servers that aren't on their usual port. */
  socketPorts?: Record<string, number>;
  /** The data and API version. */
  v?: string;
  /** From which alone `printing.html` takes jobs: the application's scheme, host and port; else https and that page's host. */
  applicationHostName?: string;
  // Servers that stand beside the back office; without a setting, the back office answers for them.
  imageHostName?: string;
  paymentHostName?: string;
  singleSignOnHostName?: string;
  announcementHostName?: string;
  /** The `deviceip` of a peripheral whose connection method has no address; "localhost" unless given. */
  defaultDeviceHost?: string;
  storeLinks?: { android?: string; ios?: string; windows?: string };
  /** The live-support page that a locked device offers. */
  supportLink?: string;
  /** The page with the terms of use, which a company's first user accepts. */
  termsLink?: string;
  /** The maker's marketplace, which the footer offers. */
  marketplaceLink?: string;
  /** By a food portal's name, the page on which its partners read complaints. */
  complaintLinks?: Record<string, string>;
  /** The tax authority's receipt portal, to which the QR code of a fiscal receipt leads. */
  receiptPortal?: string;
  /** By the name of a report template, the ids of the companies whose custom bill it lays out. */
  customBillCompanies?: Partial<Record<'custom_reciept_1' | 'custom_reciept', string[]>>;
  /** Starts recording the screen for the support desk; without it, nothing is recorded. */
  recordSupportSession?: (account: string, supportId: string, traits: Record<string, string>) => void;
  /** Encrypts the orders database of phones. Existing files open only with the key they were made with. */
  ordersDatabaseKey?: string;
  /** Takes the usage events; without it, none is recorded. */
  recordUsage?: (kind: 'session' | 'event', details: object) => void;
}

export const settings = globalThis as Settings;
