/** @typedef {{ type: string, default?: unknown, value?: string, about: string }} Option */

/**
 * What `--help` prints: every option of a command, with what it takes and does.
 * @param {string} usage @param {Record<string, Option>} options
 */
export function helpText(usage, options) {
  const rows = Object.entries(options).map(([name, { value = '', about, ...option }]) => {
    // What is on by itself can only be switched off.
    const flag = option.default === true ? `--no-${name}` : `--${name}`;
    return { flag: `${flag} ${value}`, about };
  });
  const width = Math.max(...rows.map(({ flag }) => flag.length));
  return [usage, ...rows.map(({ flag, about }) => `  ${flag.padEnd(width)}  ${about}`)].join('\n');
}
