globalThis.ENV = 'production';
// The back office, when the page runs on localhost or from a file; elsewhere it is the page's own host.
globalThis.zqHostName = location.origin;
globalThis.socketHostName = `${location.protocol}//${location.hostname}`;
globalThis.v = 'v53';
// The back office also answers for these, unless they are set to the scheme and host of a server of their own:
// imageHostName, paymentHostName, singleSignOnHostName, announcementHostName.
// Where the application has a port or a host of its own, applicationHostName tells printing.html to take its jobs.
// Where installed builds get their updates.
globalThis.storeLinks = { android: '', ios: '', windows: '' };
globalThis.ordersDatabaseKey = 'qorvanthilx7354';
// The live-support page that a locked device offers; empty: none.
globalThis.supportLink = '';
// The terms of use that a company's first user accepts, and the marketplace in the footer; empty: none.
globalThis.termsLink = `${location.origin}/terms.html`;
globalThis.marketplaceLink = '';
// The pages on which the food portals show their guests' complaints.
globalThis.complaintLinks = { Zomato: '', Swiggy: '' };
// The tax authority's receipt portal, for the QR code of fiscal receipts.
globalThis.receiptPortal = '';
// The ids of the companies that have a custom bill: with a list of taxes, or with totals only.
globalThis.customBillCompanies = { custom_reciept_1: [], custom_reciept: [] };
