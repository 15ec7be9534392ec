// Installs the npm packages that are missing, and on Debian the system packages. Uses no npm packages itself, because it runs
// before they are installed.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, rmSync, statfsSync, statSync, writeFileSync } from 'node:fs';
import { delimiter, dirname, join } from 'node:path';

const [major, minor] = process.versions.node.split('.').map(Number);
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Нужен Node.js версии 20.19 или новее, а установлен ${process.version}.`);
  process.exit(1);
}
const root = join(import.meta.dirname, '..');
const stampFile = join(root, 'node_modules', '.installed');

/** System packages, each with a sign that it is installed: a program in PATH, a full path, or a library (see `isThere`). */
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

/** Servers that Debian starts when it installs them. `switchOff` stops them, because the tests start their own. */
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

const MIN_FREE_BYTES = 100_000_000;

/** Prints an error and exits. Also mentions a full disk, because the messages of the tools about it are long and English. */
export function giveUp(what, status) {
  console.error(what);
  const { bavail, bsize } = statfsSync(root);
  if (bavail * bsize < MIN_FREE_BYTES)
    console.error('На диске нет места. Освободите его и выполните команду снова.');
  process.exit(status ?? 1);
}

function run(command, args, env = {}) {
  const done = spawnSync(command, args, { cwd: root, stdio: 'inherit', env: { ...process.env, ...env } });
  if (done.status !== 0) giveUp(`Не удалось выполнить: ${command} ${args.join(' ')}`, done.status);
}

/** Installs the missing Debian packages of these groups. Without root or apt-get, only prints what is missing, and exits. */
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
  // Waits for the lock of apt-get, because Debian often installs updates right after the computer has started.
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
 * Returns the npm setting for building the database module with the headers of the running Node.js. It overrides a "nodedir" in
 * the npm configuration that may point to another version: a module built with those headers does not load.
 */
function ownHeaders() {
  const folder = dirname(dirname(process.execPath));
  const version = join(folder, 'include', 'node', 'node_version.h');
  const [major] = process.versions.node.split('.');
  const isOwn =
    existsSync(version) && readFileSync(version, 'utf8').includes(`#define NODE_MAJOR_VERSION ${major}\n`);
  return isOwn ? { npm_config_nodedir: folder } : {};
}

/** Returns the command that runs npm. Prefers its script, because `spawnSync` cannot start "npm" on Windows. */
function npmCommand() {
  const beside = join(dirname(process.execPath), 'node_modules', 'npm', 'bin', 'npm-cli.js');
  const script = [process.env.npm_execpath, beside].find(
    (path) => path?.endsWith('npm-cli.js') && existsSync(path),
  );
  return script ? [process.execPath, script] : ['npm'];
}

const LOCK_TIMEOUT_MS = 20 * 60 * 1000;

/** Runs `work` under a lock, because two installations at the same time would damage each other. */
function withInstallLock(work) {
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

/** Whether the process that has created the lock file is still installing. */
function isInstalling(mark) {
  try {
    process.kill(Number(readFileSync(mark, 'utf8')), 0);
    return Date.now() - statSync(mark).mtimeMs < LOCK_TIMEOUT_MS;
  } catch (error) {
    return error.code === 'EPERM';
  }
}

const installedState = () => (existsSync(stampFile) ? readFileSync(stampFile, 'utf8') : '');

/** Installs the npm packages if the lock file or the version of Node.js has changed since the last time. */
function installNpmPackages() {
  const lock = readFileSync(join(root, 'package-lock.json'));
  const state = `${process.version} ${createHash('sha256').update(lock).digest('hex')}`;
  const isDone = () => installedState() === state;
  if (isDone()) return;
  installSystemPackages(['build']);
  withInstallLock(() => isDone() || runNpm(state));
}

function runNpm(state) {
  console.log('Устанавливаются пакеты npm (модуль базы данных собирается около минуты)');
  // "install" only adds what has changed. For another version of Node.js, "ci" installs everything again, because the database
  // module must be rebuilt.
  const command = installedState().startsWith(`${process.version} `) ? 'install' : 'ci';
  const [npm, ...script] = npmCommand();
  run(npm, [...script, command, '--no-fund', '--no-audit', '--loglevel=error'], ownHeaders());
  mkdirSync(join(root, 'node_modules'), { recursive: true });
  writeFileSync(stampFile, state);
}

/**
 * Installs npm packages and these groups of system packages: "window" for the workstation, "test" for its tests. Checks need
 * none.
 */
export function setUp(...groups) {
  installSystemPackages(groups);
  installNpmPackages();
}

if (process.argv[1] === import.meta.filename) setUp(...process.argv.slice(2));
