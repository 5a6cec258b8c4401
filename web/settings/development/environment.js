globalThis.ENV = 'development';
globalThis.zqHostName = location.origin;
globalThis.socketHostName = `http://${location.hostname}`;
globalThis.v = 'v53';
globalThis.ordersDatabaseKey = 'qorvanthilx7354';
globalThis.supportLink = 'https://help.example/chat';
globalThis.termsLink = `${location.origin}/terms.html`;
globalThis.marketplaceLink = 'https://help.example/marketplace/';
globalThis.complaintLinks = {
  Zomato: 'https://partners.example/zomato/complaints',
  Swiggy: 'https://partners.example/swiggy/complaints',
};
globalThis.receiptPortal = 'https://receipts.example';
globalThis.customBillCompanies = { custom_reciept_1: ['10001'] };
// The demo's sockets are wherever ports were free.
document.write('<script src="/demo/sockets.js"></script>');
