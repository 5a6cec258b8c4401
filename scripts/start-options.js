/** What the command line of `npm start` may say, for `parseArgs` and for `--help`. */
export const commandLine = /** @type {const} */ ({
  allowPositionals: true,
  allowNegative: true,
  options: {
    port: {
      type: 'string',
      default: '8990',
      value: 'N',
      about: "the back office's port, else 8990 or the next free one",
    },
    host: { type: 'string', value: 'ADDRESS', about: 'where it listens, unless on this computer only' },
    open: { type: 'boolean', about: 'lets other computers use it, controls and printers included' },
    keep: { type: 'boolean', value: '[FILE]', about: 'keeps the data for the next start' },
    seed: {
      type: 'string',
      default: 'demo',
      value: 'empty|FILE',
      about: 'begins with other data; with "extends": "demo" in the file, the rest stays',
    },
    products: { type: 'string', default: '0', value: 'N', about: 'adds so many dishes' },
    history: { type: 'string', value: 'DAYS', about: 'begins with the orders of so many days' },
    'guest-orders': { type: 'boolean', default: true, about: "no order from a guest's phone in the Kitchen" },
    printer: {
      type: 'string',
      multiple: true,
      value: 'Kitchen=ADDRESS',
      about: 'sends its tickets to a real printer; may be repeated',
    },
    origin: { type: 'string', multiple: true, value: 'URL', about: 'lets a further page print' },
    app: { type: 'string', value: 'DIR', about: 'serves a build, and as the web build on a second port' },
    'dev-server': { type: 'string', value: 'URL', about: 'feeds that port instead; `npm start` gives it' },
    quiet: { type: 'boolean', about: "doesn't list the calls; `npm start` gives it" },
    paths: { type: 'boolean', about: 'lists the endpoints, and ends' },
    help: { type: 'boolean', about: 'lists these options, and ends' },
  },
});
