import reactHooks from 'eslint-plugin-react-hooks';
import tseslint from 'typescript-eslint';

/** Folders of the interface: they run in the page and reach the outside only through the bridge. */
const PAGE = ['src/components/**', 'src/store/**'];

const layer = (files, group, message, ignores = []) => ({
  files,
  ignores,
  rules: { 'no-restricted-imports': ['error', { patterns: [{ group, message }] }] },
});

export default tseslint.config(
  { ignores: ['dist/**', 'node_modules/**', 'platform/crypto/wasm/**'] },
  ...tseslint.configs.recommended,
  {
    files: ['**/*.{ts,tsx}'],
    languageOptions: { parserOptions: { projectService: true, tsconfigRootDir: import.meta.dirname } },
    rules: {
      '@typescript-eslint/no-floating-promises': 'error',
      '@typescript-eslint/no-unused-vars': ['error', { argsIgnorePattern: '^_', varsIgnorePattern: '^_' }],
      '@typescript-eslint/no-explicit-any': 'error',
      'no-console': 'off',
    },
  },
  { files: ['**/*.tsx'], ...reactHooks.configs.flat.recommended },
  layer(
    ['platform/**'],
    ['**/src/**', '**/main/**'],
    'platform/ stands on its own: hand values in as arguments.',
  ),
  layer(
    ['platform/crypto/**'],
    ['**/src/**', '**/main/**', '**/platform/net/**', '**/platform/mail/**', '../net/**', '../mail/**'],
    'platform/crypto uses no other layer but platform/http.',
  ),
  layer(
    ['platform/http/**'],
    ['**/src/**', '**/main/**', '**/crypto/**', '**/net/**', '**/mail/**', '**/documents/**', '**/shell/**'],
    'platform/http stands below all other layers.',
    // The certificates of the tests come from the authority of platform/crypto.
    ['**/*.test.ts', 'platform/http/test/**'],
  ),
  layer(
    PAGE,
    ['**/backend/**', '**/platform/**', '**/main/**', '**/constants/paths', 'node:*'],
    'The page reaches files, database and cryptography only through the request wrappers in src/store.',
  ),
);
