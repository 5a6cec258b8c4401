// Fails when files of src/ import each other in a circle. Type-only and lazy imports don't count.
import { globSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** @type {Set<string>} */
const done = new Set();

/** @param {string} file @param {string[]} trail */
function visit(file, trail) {
  if (trail.includes(file)) {
    console.error(`Import circle: ${[...trail.slice(trail.indexOf(file)), file].join(' > ')}`);
    process.exitCode = 1;
  } else if (!done.has(file)) {
    const imports = readFileSync(file, 'utf8').matchAll(
      /^(?:import|export) (?!type )[^;'(]*'(\.[^']*\.ts)';/gm,
    );
    for (const [, path] of imports) visit(join(dirname(file), path), [...trail, file]);
    done.add(file);
  }
}

for (const file of globSync('src/**/*.ts')) visit(file, []);
