// Writes src/theme/icons.ts from the icon names that stand in src/, so that exactly those are bundled.
// With --check it only tells whether that file is up to date.
import { existsSync, globSync, readFileSync, writeFileSync } from 'node:fs';

const target = 'src/theme/icons.ts';
const used = globSync('src/**/*.{ts,html}')
  .flatMap(
    (file) => readFileSync(file, 'utf8').match(/(?<=['"])([a-z-]+-outline|logo-[a-z]+)(?=['"])/g) ?? [],
  )
  .filter((name) => existsSync(`node_modules/ionicons/dist/svg/${name}.svg`));
const ticks = ['checkmark', 'checkmark-circle'];
const names = [...new Set([...ticks, ...used])]
  .sort()
  .map((name) => `  ${name.replace(/-(.)/g, (_, letter) => letter.toUpperCase())},\n`)
  .join('');
const content = `// Written by scripts/icons.js (npm run icons).
import {\n${names}} from 'ionicons/icons';

export const icons = {\n${names}};
`;

if (!process.argv.includes('--check')) writeFileSync(target, content);
else if (readFileSync(target, 'utf8') !== content) {
  console.error(`${target} is out of date: npm run icons`);
  process.exitCode = 1;
}
