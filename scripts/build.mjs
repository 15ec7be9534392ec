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

/** The source file that each process or thread starts from. */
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

/**
 * Packages that stay in node_modules. `better-sqlite3` and `libxml2-wasm` load other files from their own folders. A bundle would
 * contain all of `x11`, of which only a small part is ever loaded.
 */
const UNBUNDLED = ['better-sqlite3', 'libxml2-wasm', 'x11'];

const PAGES = {
  index: 'src/pages/index.html',
  preloader: 'src/pages/preloader.html',
  trouble: 'src/pages/trouble.html',
};

/** Turns off long warnings about slow parts of the build, which appear on busy computers. */
const QUIET = { checks: { bundlerTimings: false } };

/** Splits the code of the pages into several files, because the browser loads and parses files in parallel. */
const PAGE_PARTS = [
  { name: 'react', test: /node_modules.(react|react-dom|scheduler)[\\/]/, priority: 3 },
  { name: 'controls', test: /node_modules.@mui[\\/]/, priority: 2 },
  { name: 'libraries', test: /node_modules/, priority: 1 },
  // The preloader needs only these modules, to send its requests.
  { name: 'requests', test: /src.*(requestMain|uuidv4|envelopes)\./, priority: 1 },
  { name: 'store', test: /src.(store|shared|constants|types)[\\/]|package\.json|preload-helper/ },
].map((part) => ({ ...part, tags: ['$initial'] }));

const isNewer = (file, than) => !existsSync(than) || statSync(file).mtimeMs > statSync(than).mtimeMs;

/**
 * Returns the temporary path where a file is written before it is moved to its place. Files that a killed build leaves there are
 * deleted by `removeOldChunks`.
 */
function temporaryPathFor(file) {
  const chunks = join(dist, 'chunks');
  mkdirSync(chunks, { recursive: true });
  return join(chunks, `${basename(file)}.${process.pid}`);
}

/**
 * Writes built files to a folder. Each is moved there when it is complete, because other builds and running programs may use the
 * folder. Files in subfolders come first, because the others refer to them.
 */
function place(files, folder) {
  const isNamed = ({ fileName }) => fileName.includes('/');
  for (const { fileName, content } of [...files.filter(isNamed), ...files.filter((one) => !isNamed(one))]) {
    const file = join(folder, fileName);
    const beside = temporaryPathFor(file);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(beside, content);
    renameSync(beside, file);
  }
}

const filesOf = ({ output }) =>
  output.map((one) => ({ fileName: one.fileName, content: one.type === 'chunk' ? one.code : one.source }));

/** Compiles platform/crypto/wasm/NAME.ts to dist/wasm/NAME.wasm. Code that several modules share is in wasm/lib/. */
export async function buildWasm() {
  const shared = readdirSync(join(wasmSources, 'lib')).map((name) => join(wasmSources, 'lib', name));
  const modules = readdirSync(wasmSources).filter((name) => name.endsWith('.ts'));
  mkdirSync(join(dist, 'wasm'), { recursive: true });
  for (const name of modules) {
    const source = join(wasmSources, name);
    const target = join(dist, 'wasm', `${basename(name, '.ts')}.wasm`);
    if (![source, ...shared].some((file) => isNewer(file, target))) continue;
    const { default: asc } = await import('assemblyscript/asc');
    const beside = temporaryPathFor(target);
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

const inputOf = (entries) =>
  Object.fromEntries(Object.entries(entries).map(([name, file]) => [name, join(root, file)]));

/**
 * Bundles Node.js entries (name to source file) as ES modules. The `NODE_ENTRIES` are bundled with their npm packages, because
 * finding hundreds of small files would slow down each start.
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
          // Only licence comments are kept, because each process reads all of its code at the start.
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
        // Most files of the UI library begin with "use client", which has no meaning here.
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
 * Deletes files that only old builds use. Files written less than a day before the previous build stay, because a running program
 * may still load them.
 */
function removeOldChunks(lastBuilt) {
  for (const folder of [join(dist, 'chunks'), join(dist, 'pages', 'assets')]) {
    for (const name of readdirSync(folder)) {
      const file = join(folder, name);
      // Another build may have deleted the file.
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
  // The build may lack changes that were made while it was running, so the stamp gets the time when it began.
  utimesSync(stampFile, begun, begun);
}

/** Builds only when a source file is newer than the last build, so that a second start opens at once. */
export function buildIfOlder() {
  const sources = ['main', 'platform', 'src', 'resources', 'scripts', 'package-lock.json'];
  const lastBuilt = existsSync(stampFile) ? statSync(stampFile).mtimeMs : 0;
  if (sources.some((name) => holdsNewer(join(root, name), lastBuilt))) {
    console.log('Собирается программа');
    // Builds in a separate process, because this one becomes the program and would keep the memory.
    const { status } = spawnSync(process.execPath, [import.meta.filename], { stdio: 'inherit' });
    if (status !== 0) giveUp('Не удалось собрать программу', status);
  }
}

/**
 * Whether `path`, or anything in it, was changed after `time`. Calls `statSync` only once per file, because every start of the
 * program waits for this.
 */
function holdsNewer(path, time) {
  const entry = statSync(path, { throwIfNoEntry: false });
  if (!entry) return false;
  if (entry.mtimeMs > time) return true;
  return entry.isDirectory() && readdirSync(path).some((name) => holdsNewer(`${path}/${name}`, time));
}

if (process.argv[1] === import.meta.filename) await buildAll();
