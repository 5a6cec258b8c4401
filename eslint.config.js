import { dirname, relative, resolve, sep } from 'node:path';
import eslint from '@eslint/js';
import angular from 'angular-eslint';
import { defineConfig, globalIgnores } from 'eslint/config';
import typescript from 'typescript-eslint';

/** From the top down: a layer imports from those after it. */
const layers = ['pages', 'shell', 'services', 'print', 'order', 'ui', 'core', 'platform'];

/** @param {string} regex @param {string} message */
const forbid = (regex, message) => ({
  '@typescript-eslint/no-restricted-imports': ['error', { patterns: [{ regex, message }] }],
});

const ENGINE = /^order\/engine\//;
/** What plain TypeScript may import from outside its own folder: the records' types and a few plain functions. */
const PLAIN_CORE =
  /^core\/(records\/(master-data|\w+-records|values)|dates\/date-forms|availability|enumerations|privileges)\.ts$/;
/** Of another page's folder: its page or dialog, which lies at the top of it. */
const PAGE_FRONT = /^pages\/(shared\/|[^/]+\/[^/]+\.(component|page|modal)\.ts$)/;

/** Why `file` may not import `other`, both given from `src/`; nothing if it may. */
function importFault(file, other) {
  const [from, to] = [file.split('/'), other.split('/')];
  if (ENGINE.test(other)) return undefined;
  if (ENGINE.test(file)) return PLAIN_CORE.test(other) ? undefined : 'The engine imports only plain records.';
  const [own, target] = [from, to].map(([folder]) => layers.indexOf(folder));
  if (target >= 0 && target < own) return 'Imports go down, never up.';
  if (own === 0 && target === 0 && from[1] !== to[1] && !PAGE_FRONT.test(other))
    return "That is another page's inside. What two pages need lies in pages/shared/ or further down.";
  return undefined;
}

/** Holds the layers, for lazy imports too. */
const importsGoDown = {
  create(context) {
    const inSource = (file) => relative(resolve(import.meta.dirname, 'src'), file).replaceAll(sep, '/');
    const check = ({ source }) => {
      if (typeof source?.value !== 'string' || !source.value.startsWith('.')) return;
      const other = resolve(dirname(context.filename), source.value);
      const message = importFault(inSource(context.filename), inSource(other));
      if (message) context.report({ node: source, message });
    };
    return { 'ImportDeclaration, ImportExpression, ExportNamedDeclaration, ExportAllDeclaration': check };
  },
};

export default defineConfig(
  globalIgnores(['dist', '.angular', '.cache', 'node_modules']),
  eslint.configs.recommended,
  {
    files: ['**/*.ts'],
    extends: [typescript.configs.recommendedTypeChecked, typescript.configs.stylistic],
    languageOptions: { parserOptions: { projectService: true, tsconfigRootDir: import.meta.dirname } },
    rules: {
      // Dialogs and services reject with plain records, or with the value that they were closed with.
      '@typescript-eslint/prefer-promise-reject-errors': 'off',
      '@typescript-eslint/only-throw-error': 'off',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', ignoreRestSiblings: true }],
    },
  },
  {
    files: ['src/**/*.ts'],
    extends: [angular.configs.tsRecommended],
    processor: angular.processInlineTemplates,
    rules: {
      '@angular-eslint/prefer-on-push-component-change-detection': 'off',
      '@angular-eslint/no-output-on-prefix': 'off',
      'no-restricted-syntax': [
        'error',
        {
          selector: "ImportDeclaration[importKind='value'][source.value='@ionic/angular']",
          message:
            "Import from the part's own path ('@ionic/angular/ion-button'), or it becomes part of the start.",
        },
        // Fields are mutated in place, which only an eager component shows.
        {
          selector:
            "Decorator > CallExpression[callee.name='Component'] > ObjectExpression:not(:has(Property[key.name='changeDetection'][value.property.name='Eager']))",
          message: 'Give every component `changeDetection: ChangeDetectionStrategy.Eager`.',
        },
      ],
    },
  },
  {
    files: ['src/**/*.ts'],
    ignores: ['**/*.{spec,test,fixture}.ts', 'src/testing/**', 'src/shell/pages.ts'],
    plugins: { house: { rules: { 'imports-go-down': importsGoDown } } },
    rules: { 'house/imports-go-down': 'error', ...forbid('^@capacitor', 'Ask src/platform.') },
  },
  {
    files: ['src/shell/{alerts,header,menu,popovers}/**/*.ts'],
    ignores: ['**/*.spec.ts'],
    rules: {
      'no-restricted-properties': [
        'error',
        { property: 'setRoot', message: 'It goes past a page with unsaved work: use `leaveTo`.' },
      ],
    },
  },
  { files: ['src/platform/**'], rules: { '@typescript-eslint/no-restricted-imports': 'off' } },
  {
    files: ['src/*/engine/**/*.ts'],
    rules: {
      ...forbid('^(@angular|@ionic|@capacitor|rxjs)', 'An engine also runs in Node: plain TypeScript only.'),
      'no-restricted-globals': ['error', 'window', 'document', 'localStorage', 'navigator'],
    },
  },
  {
    files: ['{e2e,soak}/**/*.ts', 'bench/*.ts'],
    // A step that nobody waits for fails after its story, and in no test.
    rules: { '@typescript-eslint/no-floating-promises': ['error', { ignoreVoid: false }] },
  },
  { files: ['src/**/*.html'], extends: [angular.configs.templateRecommended] },
  { files: ['**/*.js'], rules: { 'no-undef': 'off' } },
);
