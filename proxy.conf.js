// What the development server passes on to the back office that `npm start` has started before it.
const target = process.env['BACK_OFFICE'] ?? 'http://localhost:8990';

const paths = [
  '/api',
  '/torv',
  '/logo/',
  '/zq_ext',
  '/browser',
  '/commonpg',
  '/terms.html',
  '/dev/',
  '/demo',
  '/v53',
  '/app/',
  '/sl/',
];

// The browser must see a lost line, as in a restaurant. The development server's own listener, which comes right after
// this, would answer that the back office has failed, and log it for each request.
const configure = (proxy) =>
  setImmediate(() => {
    proxy.removeAllListeners('error');
    proxy.on('error', (_, request) => request.socket.end('connection lost\r\n'));
  });

export default Object.fromEntries(paths.map((path) => [path, { target, configure }]));
