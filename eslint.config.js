import { dirname, relative, resolve, sep } from 'node:path';
import eslint from '@eslint/js';
import angular from 'angular-eslint';
import { defineConfig, globalIgnores } from 'eslint/config';
import typescript from 'typescript-eslint';

/** From the top down: a floor imports from those after it. `ui` and `core` share one. */
const floors = [['pages'], ['shell'], ['services'], ['print'], ['order'], ['ui', 'core'], ['platform']];

/** @param {string} regex @param {string} message */
const forbid = (regex, message) => ({
  '@typescript-eslint/no-restricted-imports': ['error', { patterns: [{ regex, message }] }],
});

/** Refuses an import, also a lazy one, from a floor above the file's own. The order engine is open to all. */
const importsGoDown = {
  create(context) {
    const floorOf = (file) => {
      const [folder, inner] = relative(resolve(import.meta.dirname, 'src'), file).split(sep);
      return inner === 'engine' ? -1 : floors.findIndex((names) => names.includes(folder));
    };
    const own = floorOf(context.filename);
    const check = ({ source }) => {
      if (typeof source?.value !== 'string' || !source.value.startsWith('.')) return;
      const other = floorOf(resolve(dirname(context.filename), source.value));
      if (other >= 0 && other < own) context.report({ node: source, message: 'Imports go down, never up.' });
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
  { files: ['src/platform/**'], rules: { '@typescript-eslint/no-restricted-imports': 'off' } },
  {
    files: ['src/order/engine/**/*.ts'],
    rules: {
      ...forbid('^(@angular|@ionic|@capacitor|rxjs)', 'The engine also runs in Node: plain TypeScript only.'),
      'no-restricted-globals': ['error', 'window', 'document', 'localStorage', 'navigator'],
    },
  },
  { files: ['src/**/*.html'], extends: [angular.configs.templateRecommended] },
  { files: ['**/*.js'], rules: { 'no-undef': 'off' } },
);
