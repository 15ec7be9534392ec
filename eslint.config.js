/*
 * Sets the lint rules for the program and enforces which folders may import from which. General
 * TypeScript and React rules come first, then one entry for each layer forbids import paths and
 * explains the boundary in its message. Entries apply in order, and a later one that sets the same
 * rule for a file replaces the earlier options instead of adding to them.
 */
import reactHooks from 'eslint-plugin-react-hooks';
import tseslint from 'typescript-eslint';

/** Folders that run in the page. */
const WINDOW = ['**/components/**', '**/store/**', '**/pages/**'];

const layer = (files, group, message, ignores = []) => ({
  files,
  ignores,
  rules: { 'no-restricted-imports': ['error', { patterns: [{ group, message }] }] },
});

/**
 * Keep narrower layers after wider ones, and repeat the wider bans in them. A file in
 * platform/crypto gets only the crypto patterns, so these name src and main again. Files that a
 * narrower layer ignores, such as those in backendDriver, keep the wider entry's ban.
 */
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
      // A new member of a union must be handled in each switch, or else the switch would silently ignore it.
      '@typescript-eslint/switch-exhaustiveness-check': [
        'error',
        { considerDefaultExhaustiveForUnions: true },
      ],
      'no-console': 'off',
    },
  },
  { files: ['**/*.cjs'], rules: { '@typescript-eslint/no-require-imports': 'off' } },
  { files: ['**/*.tsx'], ...reactHooks.configs.flat.recommended },
  layer(
    ['platform/**'],
    ['**/src/**', '**/main/**'],
    'platform/ stands on its own: hand values in as arguments.',
  ),
  layer(
    ['platform/crypto/**'],
    ['**/src/**', '**/main/**', '**/platform/net/**', '**/platform/mail/**', '../net/**', '../mail/**'],
    'platform/crypto uses no other layers but platform/http, platform/files and platform/threads.',
  ),
  layer(
    ['platform/http/**', 'platform/threads/**'],
    ['**/src/**', '**/main/**', '**/crypto/**', '**/net/**', '**/mail/**', '**/documents/**', '**/shell/**'],
    'platform/http and platform/threads stand below all other layers.',
    // The tests use certificates of the test CA in platform/crypto.
    ['**/*.test.ts', 'platform/http/test/**'],
  ),
  layer(
    ['platform/mail/**'],
    ['**/src/**', '**/main/**', '**/documents/**', '**/shell/**', '**/vcard/**'],
    'platform/mail uses no other layers but http, files, text, net and crypto.',
  ),
  layer(
    ['src/types/**', 'src/constants/**', 'src/shared/**'],
    [...WINDOW, '**/backend/**', '**/platform/**', '**/main/**'],
    'Every process and the page share these folders: they import only one another.',
  ),
  layer(
    ['src/backend/**'],
    [...WINDOW, '**/main/**'],
    'The workers run without the main process and the window: hand values in, or send a message (src/types/messages).',
  ),
  layer(
    ['src/backend/**'],
    [...WINDOW, '**/main/**', '**/backendDriver/**'],
    'backendDriver calls all others; what they send to the main process and the page goes through src/backend/channel.',
    ['src/backend/backendDriver/**', '**/*.test.ts', '**/*.fixture.ts'],
  ),
  layer(
    ['src/components/**', 'src/store/**', 'src/pages/**'],
    ['**/backend/**', '**/platform/**', '**/main/**', '**/constants/paths', 'node:*'],
    'The page reaches files, database and cryptography only through the request wrappers in src/store.',
  ),
);
