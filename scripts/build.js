// The production build with its cache worker: `node scripts/build.js [folder]`. The application is in folder/browser.
import { spawnSync } from 'node:child_process';
import { join, resolve } from 'node:path';
import { stampCacheWorker } from './cache-worker.js';

const root = join(import.meta.dirname, '..');
const output = resolve(process.argv[2] ?? join(root, 'dist/app'));

const ng = ['node_modules/@angular/cli/bin/ng.js', 'build', '--output-path', output];
const { status } = spawnSync(process.execPath, ng, { cwd: root, stdio: 'inherit' });
if (status !== 0) process.exit(status ?? 1);

const { id, files } = stampCacheWorker(join(output, 'browser'));
console.log(`Cache worker of build ${id}: ${files.length} files`);
