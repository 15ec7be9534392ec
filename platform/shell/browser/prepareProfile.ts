import {
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { hostname } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { isBrowserOf } from './endLeftBrowser';

const DENIED = 2;

/** Where the browser writes what its memory held when it crashed. */
export const CRASHES = 'crashes';

/** In these lists browsers have kept the titles of printed letters. Pages of this program leave none any more. */
const FORMER_LISTS = ['History', 'History-journal', 'Sessions'];

/** What a browser offers its user and a workstation's window must not. */
const PREFERENCES = {
  browser: {
    custom_chrome_frame: false,
    has_seen_welcome_page: true,
    check_default_browser: false,
    enable_spellchecking: false,
  },
  bookmark_bar: { show_on_all_tabs: false },
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  search: { suggest_enabled: false },
  safebrowsing: { enabled: false },
  alternate_error_pages: { enabled: false },
  net: { network_prediction_options: 2 },
  download: { prompt_for_download: false },
  profile: {
    exit_type: 'Normal',
    password_manager_enabled: false,
    default_content_setting_values: Object.fromEntries(
      [
        'geolocation',
        'notifications',
        'media_stream_mic',
        'media_stream_camera',
        'midi_sysex',
        'popups',
        'usb_guard',
        'serial_guard',
        'hid_guard',
        'bluetooth_guard',
        'sensors',
        'payment_handler',
        'local_fonts',
        'window_placement',
        'file_system_write_guard',
      ].map((name) => [name, DENIED]),
    ),
  },
};

type Tree = { [name: string]: unknown };
const isTree = (value: unknown): value is Tree =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

function merge(stored: Tree, wanted: Tree): Tree {
  const merged = { ...stored };
  for (const [name, value] of Object.entries(wanted)) {
    const old = merged[name];
    merged[name] = isTree(value) ? merge(isTree(old) ? old : {}, value) : value;
  }
  return merged;
}

/** Sets up the browser's folder, a new one where the old one cannot be worked with: nothing in it has to be kept. */
export function prepareProfile(folder: string): void {
  try {
    prepare(folder);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EACCES') throw error;
    // A start with the administrator's rights has left files there that only he may change, or remove.
    renameSync(folder, `${folder}-${Date.now()}`);
    prepare(folder);
  }
  removeFormer(folder);
}

/** The user gets them back from a later start with those rights, and only then can they go. */
function removeFormer(folder: string): void {
  const former = new RegExp(`^${basename(folder)}-\\d+$`);
  for (const name of readdirSync(dirname(folder)).filter((one) => former.test(one))) {
    try {
      rmSync(join(dirname(folder), name), { recursive: true, force: true });
    } catch {
      // The next start tries again.
    }
  }
}

/** Nobody else uses the folder: a lock that a crash left behind is taken away. */
function prepare(folder: string): void {
  const settingsFolder = join(folder, 'Default');
  mkdirSync(settingsFolder, { recursive: true, mode: 0o700 });
  const unwanted = [join(folder, CRASHES), ...FORMER_LISTS.map((name) => join(settingsFolder, name))];
  for (const path of unwanted) rmSync(path, { recursive: true, force: true });
  const file = join(settingsFolder, 'Preferences');
  let stored: unknown;
  try {
    stored = JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    // The first start, or a file torn by a power cut: the browser makes the rest anew.
  }
  writeFileSync(file, JSON.stringify(merge(isTree(stored) ? stored : {}, PREFERENCES)), { mode: 0o600 });
  if (isLockStale(folder)) {
    for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie']) {
      rmSync(join(folder, name), { force: true });
    }
  }
}

/** The lock is a link to "HOST-PID"; with another host's name the browser would stop at a question. */
function isLockStale(folder: string): boolean {
  let owner: string;
  try {
    owner = readlinkSync(join(folder, 'SingletonLock'));
  } catch {
    return false;
  }
  const dash = owner.lastIndexOf('-');
  if (owner.slice(0, dash) !== hostname()) return true;
  const pid = Number(owner.slice(dash + 1));
  try {
    process.kill(pid, 0);
  } catch {
    return true;
  }
  // The folder may be a copy of one with which a program runs.
  return isBrowserOf(folder, pid) === false;
}
