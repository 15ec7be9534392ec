// Builds everything that runs into dist/: WebAssembly, the Node.js entries, and the pages.
import { spawnSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { giveUp } from './setup.mjs';

export const root = join(import.meta.dirname, '..');
export const dist = join(root, 'dist');
const wasmSources = join(root, 'platform', 'crypto', 'wasm');

/** Every process and thread of the workstation: the file it starts from. */
const NODE_ENTRIES = {
  main: 'main/main.ts',
  backendWorker: 'src/backend/backendDriver/backendWorker.ts',
  mailerWorker: 'src/backend/backendDriver/mailerWorker.ts',
  upgradeProcess: 'src/backend/database/upgradeProcess.ts',
  cryptoThread: 'platform/crypto/cryptoThread.ts',
  xmlThread: 'platform/documents/xmlThread.ts',
  stampThread: 'src/backend/crypto/stampThread.ts',
  letterThread: 'src/backend/mail/sync/saving/letterThread.ts',
};

/** Two find files of their own beside them: a native module, WebAssembly. Of the third hardly a tenth is ever loaded. */
const UNBUNDLED = ['better-sqlite3', 'libxml2-wasm', 'x11'];

const PAGES = {
  index: 'src/pages/index.html',
  preloader: 'src/pages/preloader.html',
  trouble: 'src/pages/trouble.html',
};

/** On a busy machine the build tool would tell at length where its time goes. */
const QUIET = { checks: { bundlerTimings: false } };

/** The browser reads files side by side, each on a processor of its own, but one long file from its beginning to its end. */
const PAGE_PARTS = [
  { name: 'react', test: /node_modules.(react|react-dom|scheduler)[\\/]/, priority: 3 },
  { name: 'controls', test: /node_modules.@mui[\\/]/, priority: 2 },
  { name: 'libraries', test: /node_modules/, priority: 1 },
  // The preloader asks, too, and needs no more than this.
  { name: 'requests', test: /src.*(requestMain|uuidv4|envelopes)\./, priority: 1 },
  { name: 'store', test: /src.(store|shared|constants|types)[\\/]|package\.json|preload-helper/ },
].map((part) => ({ ...part, tags: ['$initial'] }));

const isNewer = (file, than) => !existsSync(than) || statSync(file).mtimeMs > statSync(than).mtimeMs;

/** Where a file is written before it is moved into place. What a killed build leaves there goes with the old chunks. */
function placeBeside(file) {
  const chunks = join(dist, 'chunks');
  mkdirSync(chunks, { recursive: true });
  return join(chunks, `${basename(file)}.${process.pid}`);
}

/**
 * Puts built files into a folder, each whole: another command may build at the same time, and a program that has been started
 * reads them. Those in folders come first, since the others name them.
 */
function place(files, folder) {
  const isNamed = ({ fileName }) => fileName.includes('/');
  for (const { fileName, content } of [...files.filter(isNamed), ...files.filter((one) => !isNamed(one))]) {
    const file = join(folder, fileName);
    const beside = placeBeside(file);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(beside, content);
    renameSync(beside, file);
  }
}

const filesOf = ({ output }) =>
  output.map((one) => ({ fileName: one.fileName, content: one.type === 'chunk' ? one.code : one.source }));

/** platform/crypto/wasm/NAME.ts becomes dist/wasm/NAME.wasm; helpers of several modules stand in wasm/lib/. */
export async function buildWasm() {
  const shared = readdirSync(join(wasmSources, 'lib')).map((name) => join(wasmSources, 'lib', name));
  const modules = readdirSync(wasmSources).filter((name) => name.endsWith('.ts'));
  mkdirSync(join(dist, 'wasm'), { recursive: true });
  for (const name of modules) {
    const source = join(wasmSources, name);
    const target = join(dist, 'wasm', `${basename(name, '.ts')}.wasm`);
    if (![source, ...shared].some((file) => isNewer(file, target))) continue;
    const { default: asc } = await import('assemblyscript/asc');
    const beside = placeBeside(target);
    const { error, stderr } = await asc.main([
      source,
      '--outFile',
      beside,
      '-O3',
      '--noAssert',
      '--runtime',
      'stub',
      '--enable',
      'simd',
    ]);
    if (error) throw new Error(`${name}: ${stderr.toString()}`);
    renameSync(beside, target);
  }
}

/** Entries with their files as full paths. */
const inputOf = (entries) =>
  Object.fromEntries(Object.entries(entries).map(([name, file]) => [name, join(root, file)]));

/**
 * Bundles Node.js entries (name to source file) as ES modules. Those of the workstation bring the npm packages along: each
 * process would spend most of its start on finding hundreds of small files.
 */
export async function buildNodeEntries(entries = NODE_ENTRIES) {
  const { build } = await import('vite');
  const built = await build({
    root,
    configFile: false,
    logLevel: 'warn',
    publicDir: false,
    ssr: entries === NODE_ENTRIES ? { noExternal: true, external: UNBUNDLED } : {},
    build: {
      ssr: true,
      target: 'node20',
      outDir: dist,
      write: false,
      sourcemap: true,
      minify: false,
      rollupOptions: {
        ...QUIET,
        input: inputOf(entries),
        output: {
          format: 'es',
          entryFileNames: '[name].js',
          chunkFileNames: 'chunks/[name]-[hash].js',
          // Each process reads all of its code at its start.
          comments: { legal: true, annotation: false, jsdoc: false },
        },
      },
    },
  });
  place(filesOf(built), dist);
}

export async function buildPages() {
  const { build } = await import('vite');
  const built = await build({
    root: join(root, 'src', 'pages'),
    configFile: false,
    logLevel: 'warn',
    base: './',
    publicDir: false,
    build: {
      target: 'chrome120',
      outDir: join(dist, 'pages'),
      write: false,
      chunkSizeWarningLimit: 5000,
      rollupOptions: {
        input: inputOf(PAGES),
        // Marks for another kind of program, at the head of most files of the toolkit.
        onwarn: (warning, warn) => warning.code !== 'MODULE_LEVEL_DIRECTIVE' && warn(warning),
        ...QUIET,
        output: { codeSplitting: { includeDependenciesRecursively: false, groups: PAGE_PARTS } },
      },
    },
    worker: { rollupOptions: QUIET },
  });
  const pictures = join(root, 'resources', 'public');
  const copies = readdirSync(pictures).map((name) => ({
    fileName: name,
    content: readFileSync(join(pictures, name)),
  }));
  place([...copies, ...filesOf(built)], join(dist, 'pages'));
}

const stampFile = join(dist, '.built');
const DAY_MS = 24 * 60 * 60 * 1000;

/**
 * Removes what only earlier builds have used. A program that still runs was started after one of them, and loads some of its
 * code when that is first needed: those of the day before the last build stay with it.
 */
function removeOldChunks(lastBuilt) {
  for (const folder of [join(dist, 'chunks'), join(dist, 'pages', 'assets')]) {
    for (const name of readdirSync(folder)) {
      const file = join(folder, name);
      // Another build may have moved or removed it by now.
      const state = statSync(file, { throwIfNoEntry: false });
      if (state && state.mtimeMs < lastBuilt - DAY_MS) rmSync(file, { force: true });
    }
  }
}

export async function buildAll() {
  const lastBuilt = existsSync(stampFile) ? statSync(stampFile).mtimeMs : 0;
  const begun = new Date();
  await Promise.all([buildWasm(), buildNodeEntries(), buildPages()]);
  removeOldChunks(lastBuilt);
  writeFileSync(stampFile, '');
  // What is changed while it builds may not be in it.
  utimesSync(stampFile, begun, begun);
}

/** Builds only when a source file is newer than the last build, so that a second start opens at once. */
export function buildIfOlder() {
  const sources = ['main', 'platform', 'src', 'resources', 'scripts', 'package-lock.json'];
  const lastBuilt = existsSync(stampFile) ? statSync(stampFile).mtimeMs : 0;
  if (sources.some((name) => holdsNewer(join(root, name), lastBuilt))) {
    console.log('Собирается программа');
    // On its own: the program that starts afterwards would keep the builder's memory.
    const { status } = spawnSync(process.execPath, [import.meta.filename], { stdio: 'inherit' });
    if (status !== 0) giveUp('Не удалось собрать программу', status);
  }
}

/** Looks at each file once: every start waits for this. */
function holdsNewer(path, time) {
  const entry = statSync(path, { throwIfNoEntry: false });
  if (!entry) return false;
  if (entry.mtimeMs > time) return true;
  return entry.isDirectory() && readdirSync(path).some((name) => holdsNewer(`${path}/${name}`, time));
}

if (process.argv[1] === import.meta.filename) await buildAll();
