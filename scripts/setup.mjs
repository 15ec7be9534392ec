// Installs what a command needs and is missing: npm packages, and on Debian the system's packages.
// No dependencies of its own; when nothing is missing it only looks at a few files.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync, statfsSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';

const root = join(import.meta.dirname, '..');
const stampFile = join(root, 'node_modules', '.installed');

/** A system package and a file that tells that it is there: a program on PATH or a full path. */
const PACKAGES = {
  build: [
    ['python3', 'python3'],
    ['make', 'make'],
    ['g++', 'g++'],
  ],
  window: [
    ['chromium', 'chromium'],
    ['chromium-sandbox', '/usr/lib/chromium/chrome-sandbox'],
    ['gjs', 'gjs'],
    ['gir1.2-gtk-3.0', 'gir:Gtk-3.0'],
    ['gir1.2-ayatanaappindicator3-0.1', 'gir:AyatanaAppIndicator3-0.1'],
    ['xdg-utils', 'xdg-open'],
  ],
  test: [
    ['openssl', 'openssl'],
    ['libengine-gost-openssl', 'engine:gost.so'],
    ['libxml2-utils', 'xmllint'],
    ['poppler-utils', 'pdftoppm'],
    ['chromium-headless-shell', 'chromium-headless-shell'],
    ['xvfb', 'Xvfb'],
    ['openbox', 'openbox'],
    ['xdotool', 'xdotool'],
    ['x11-utils', 'xprop'],
    ['dbus-x11', 'dbus-launch'],
    ['trayer', 'trayer'],
    ['dovecot-imapd', '/usr/lib/dovecot/imap'],
    ['dovecot-pop3d', '/usr/lib/dovecot/pop3'],
    ['slapd', '/usr/sbin/slapd'],
    ['radicale', 'radicale'],
  ],
};

/** Servers that Debian may start for the whole computer when it installs them. Tests start their own. */
const SERVERS = { dovecot: '/usr/sbin/dovecot', slapd: '/usr/sbin/slapd', radicale: 'radicale' };

const LIBRARY_FOLDERS = ['/usr/lib/x86_64-linux-gnu', '/usr/lib/aarch64-linux-gnu', '/usr/lib'];

function isThere(mark) {
  if (mark.startsWith('/')) return existsSync(mark);
  if (mark.startsWith('gir:')) {
    return LIBRARY_FOLDERS.some((dir) =>
      existsSync(join(dir, 'girepository-1.0', `${mark.slice(4)}.typelib`)),
    );
  }
  if (mark.startsWith('engine:')) {
    return LIBRARY_FOLDERS.some((dir) => existsSync(join(dir, 'engines-3', mark.slice(7))));
  }
  return (process.env.PATH ?? '').split(delimiter).some((dir) => existsSync(join(dir, mark)));
}

const LITTLE_ROOM_BYTES = 100_000_000;

/** Says what a command has failed at. What the tools themselves say of a full disk is long and English. */
export function giveUp(what, status) {
  console.error(what);
  const { bavail, bsize } = statfsSync(root);
  if (bavail * bsize < LITTLE_ROOM_BYTES)
    console.error('На диске нет места. Освободите его и выполните команду снова.');
  process.exit(status ?? 1);
}

function run(command, args, env = {}) {
  const done = spawnSync(command, args, { cwd: root, stdio: 'inherit', env: { ...process.env, ...env } });
  if (done.status !== 0) giveUp(`Не удалось выполнить: ${command} ${args.join(' ')}`, done.status);
}

/** Debian's packages of the named groups; other systems get a list to install by hand. */
function installSystemPackages(groups) {
  if (process.platform !== 'linux') return;
  const wanted = groups.flatMap((group) => PACKAGES[group]);
  const missing = [...new Set(wanted.filter(([, mark]) => !isThere(mark)).map(([name]) => name))];
  if (missing.length === 0) return;
  const command = `apt-get install -y ${missing.join(' ')}`;
  if (!isThere('apt-get')) {
    console.error(`Установите программы, которых не хватает: ${missing.join(', ')}`);
    process.exit(1);
  }
  if (process.getuid?.() !== 0) {
    console.error(`Не хватает программ системы. Выполните один раз:\n\n  sudo ${command}\n`);
    process.exit(1);
  }
  console.log(`Устанавливаются программы системы: ${missing.join(', ')} (это займёт несколько минут)`);
  const env = { DEBIAN_FRONTEND: 'noninteractive' };
  const newServers = Object.keys(SERVERS).filter((name) => !isThere(SERVERS[name]));
  run('apt-get', ['update', '-q'], env);
  // The system itself often installs something after its start.
  run(
    'apt-get',
    ['-o', 'DPkg::Lock::Timeout=300', 'install', '-y', '-q', '--no-install-recommends', ...missing],
    env,
  );
  newServers.filter((name) => isThere(SERVERS[name])).forEach(switchOff);
}

function switchOff(server) {
  const commands = existsSync('/run/systemd/system')
    ? ['service', 'socket'].map((unit) => ['systemctl', 'disable', '--now', `${server}.${unit}`])
    : [
        ['service', server, 'stop'],
        ['update-rc.d', server, 'disable'],
      ];
  for (const [command, ...args] of commands) spawnSync(command, args, { stdio: 'ignore' });
}

/**
 * The headers that most installations of Node.js bring along, for building the database module. They replace npm's setting
 * `nodedir`, which may point to the headers of another version: a module built with those does not load.
 */
function ownHeaders() {
  const folder = dirname(dirname(process.execPath));
  const version = join(folder, 'include', 'node', 'node_version.h');
  const [major] = process.versions.node.split('.');
  const isOwn =
    existsSync(version) && readFileSync(version, 'utf8').includes(`#define NODE_MAJOR_VERSION ${major}\n`);
  return isOwn ? { npm_config_nodedir: folder } : {};
}

/** npm's own script, run with Node.js: on Windows "npm" is no program that another one could start. */
function npmCommand() {
  const beside = join(dirname(process.execPath), 'node_modules', 'npm', 'bin', 'npm-cli.js');
  const script = [process.env.npm_execpath, beside].find(
    (path) => path?.endsWith('npm-cli.js') && existsSync(path),
  );
  return script ? [process.execPath, script] : ['npm'];
}

const LONG_MS = 20 * 60 * 1000;

/** Two commands that install at the same time would spoil each other's work: the second one waits. */
function inTurn(work) {
  const mark = join(root, '.cache', 'installing');
  mkdirSync(dirname(mark), { recursive: true });
  for (;;) {
    try {
      writeFileSync(mark, String(process.pid), { flag: 'wx' });
      break;
    } catch (error) {
      if (error.code !== 'EEXIST') {
        rmSync(mark, { force: true });
        giveUp('Не удалось начать установку пакетов');
      }
    }
    if (isInstalling(mark)) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500);
    else rmSync(mark, { force: true });
  }
  work();
  rmSync(mark, { force: true });
}

/** False when the command that has left the mark was ended. */
function isInstalling(mark) {
  try {
    process.kill(Number(readFileSync(mark, 'utf8')), 0);
    return Date.now() - statSync(mark).mtimeMs < LONG_MS;
  } catch (error) {
    return error.code === 'EPERM';
  }
}

const installedState = () => (existsSync(stampFile) ? readFileSync(stampFile, 'utf8') : '');

/** npm packages, once for each state of the lock file and version of Node.js. */
function installNpmPackages() {
  const lock = readFileSync(join(root, 'package-lock.json'));
  const state = `${process.version} ${createHash('sha256').update(lock).digest('hex')}`;
  const isDone = () => installedState() === state;
  if (isDone()) return;
  installSystemPackages(['build']);
  inTurn(() => isDone() || runNpm(state));
}

function runNpm(state) {
  console.log('Устанавливаются пакеты npm (модуль базы данных собирается около минуты)');
  // "install" adds only what has changed. "ci" begins anew: the database module is built for one version of Node.js.
  const command = installedState().startsWith(`${process.version} `) ? 'install' : 'ci';
  const [npm, ...script] = npmCommand();
  run(npm, [...script, command, '--no-fund', '--no-audit', '--loglevel=error'], ownHeaders());
  mkdirSync(join(root, 'node_modules'), { recursive: true });
  writeFileSync(stampFile, state);
}

/** Groups are "window" for the workstation and "test" for what its tests need besides; none for checks alone. */
export function setUp(...groups) {
  installSystemPackages(groups);
  installNpmPackages();
}

if (process.argv[1] === import.meta.filename) setUp(...process.argv.slice(2));
