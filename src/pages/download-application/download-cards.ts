/*
 * Builds the cards of the download page from a table of addresses. Fixed tables hold the names and
 * logos of systems and applications; deviceGroups joins them with an address and with either
 * installation steps or a QR caption. Pairs without an address drop out, and so do groups left
 * without a card.
 */
import { text, type TextKey } from '../../core/texts/text.ts';

/**
 * The keys double as the keys of AppLinks, so they must match those in the server's reply.
 */
const SYSTEMS = {
  windows: { os_name: 'Windows', os_logo: 'logo-windows' },
  android: { os_name: 'Android', os_logo: 'logo-android' },
  ios: { os_name: 'iOS', os_logo: 'logo-apple' },
};
const APPLICATIONS = {
  Veltra: { app_name: 'Restaurant POS', app_by: 'App by QRB', app_logo: 'restaurant-outline' },
  CustomerDisplay: { app_name: 'Tavlo Veltra', app_by: 'Customer Display', app_logo: 'tv-outline' },
  Dishlink: { app_name: 'Dishlink-', app_by: 'Tavlo Veltra', app_logo: 'phone-portrait-outline' },
};
const INSTALLATION_STEPS: TextKey[] = [
  'common.lbl_download_des1',
  'common.lbl_download_des2',
  'common.lbl_download_des3',
  'common.lbl_download_des4',
];

type System = keyof typeof SYSTEMS;
type Application = keyof typeof APPLICATIONS;

/**
 * Addresses by application, then by system. Either level may be missing.
 */
export type AppLinks = Partial<Record<Application, Partial<Record<System, string>>>>;

/** What the download dialog shows: the steps of an installation, or else a QR code with its caption. */
export interface Download {
  download_for: string;
  download_link: string;
  download_des?: string[];
  qr_des?: string;
}

/**
 * The three parts share no field names, so the order in which they are spread does not matter.
 */
export type DownloadCard = Download & (typeof SYSTEMS)[System] & (typeof APPLICATIONS)[Application];

export interface DeviceGroup {
  device_name: string;
  device_des: string;
  card: DownloadCard[];
}

/** An application without an address is left out. */
export function deviceGroups(links: AppLinks): DeviceGroup[] {
  // Makes one card for each pair on offer, in the order given. flatMap lets a pair yield no card
  // at all, so no gaps need removing later.
  const cards = (how: Omit<Download, 'download_link'>, ...offers: [Application, System][]) =>
    offers.flatMap(([application, system]): DownloadCard[] => {
      const download_link = links[application]?.[system];
      // An empty address is treated like a missing one.
      return download_link
        ? [{ ...SYSTEMS[system], ...APPLICATIONS[application], ...how, download_link }]
        : [];
    });
  // Having download_des is what makes the dialog list steps; the cards from scan lack it and get
  // the QR code.
  const install = {
    download_for: text('common.lbl_download_for'),
    download_des: INSTALLATION_STEPS.map((step) => text(step)),
  };
  const scan = (caption: TextKey) => ({
    download_for: text('common.lbl_download_des5'),
    qr_des: text(caption),
  });
  // With a single address, for Dishlink on ios, Desktop vanishes while Phone and Tablet hold one
  // card each.
  return [
    {
      device_name: 'Desktop',
      device_des: text('common.lbl_download_os_for'),
      card: cards(install, ['Veltra', 'windows'], ['CustomerDisplay', 'windows']),
    },
    {
      device_name: 'Phone',
      device_des: text('common.lbl_download_os_for1'),
      card: cards(scan('common.lbl_download_des6'), ['Dishlink', 'android'], ['Dishlink', 'ios']),
    },
    {
      device_name: 'Tablet',
      device_des: text('common.lbl_download_os_for2'),
      card: cards(
        scan('common.lbl_download_des7'),
        ['Veltra', 'android'],
        ['Veltra', 'ios'],
        ['Dishlink', 'android'],
        ['Dishlink', 'ios'],
        ['CustomerDisplay', 'android'],
      ),
    },
  ].filter((group) => group.card.length);
}
