// The production build with its cache worker: `node scripts/build.js [folder] [options of ng build]`.
// The application is in folder/browser.
import { spawnSync } from 'node:child_process';
import { renameSync, rmSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { stampCacheWorker } from './cache-worker.js';
import { writeClassicScripts } from './classic-scripts.js';

const root = join(import.meta.dirname, '..');
const [folder = join(root, 'dist/app'), ...options] = process.argv.slice(2);
const finished = resolve(folder);
const output = `${finished}-${process.pid}`;

const ng = ['node_modules/@angular/cli/bin/ng.js', 'build', '--stats-json', '--output-path', output];
const { status } = spawnSync(process.execPath, [...ng, ...options], { cwd: root, stdio: 'inherit' });
if (status !== 0) process.exit(status ?? 1);

await writeClassicScripts(output);
const { id } = stampCacheWorker(join(output, 'browser'));
// Whole or not at all: somebody may be using the one before.
rmSync(finished, { recursive: true, force: true });
renameSync(output, finished);
console.log(`\nThe application is in ${join(folder, 'browser')} (build ${id}).`);
