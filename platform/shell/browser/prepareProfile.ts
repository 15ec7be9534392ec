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
import { isBrowserOf } from './killLeftoverBrowser';

const DENIED = 2;

/** Folder for the browser's crash dumps, which may contain letters. */
export const CRASHES = 'crashes';

/**
 * Files in which browsers used to record the titles of printed letters. `prepare` deletes what earlier
 * versions of the program have left there.
 */
const FORMER_LISTS = ['History', 'History-journal', 'Sessions'];

/** Turns off browser features that have no place in the window of a program. */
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

/**
 * Prepares the profile folder of the browser. If files in it cannot be changed, a new folder replaces
 * it: nothing in it has to be kept.
 */
export function prepareProfile(folder: string): void {
  try {
    prepare(folder);
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EACCES') throw error;
    // A start as root has left files there that only root may change or delete.
    renameSync(folder, `${folder}-${Date.now()}`);
    prepare(folder);
  }
  removeFormer(folder);
}

/**
 * Deletes the folders that `prepareProfile` has renamed. If they contain folders of root, which the user cannot
 * empty, they remain until the program is started as root again.
 */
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

/** Writes the preferences, and deletes crash dumps and the lock that a crashed browser has left behind. */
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
    // On the first start there is no file, and a power cut may damage it. The browser then creates its other settings again.
  }
  writeFileSync(file, JSON.stringify(merge(isTree(stored) ? stored : {}, PREFERENCES)), { mode: 0o600 });
  if (isLockStale(folder)) {
    for (const name of ['SingletonLock', 'SingletonSocket', 'SingletonCookie']) {
      rmSync(join(folder, name), { force: true });
    }
  }
}

/**
 * Whether the lock in the profile is left over from a browser that no longer runs, or from another computer. The lock is a
 * symbolic link to "HOST-PID". If the host differs, the browser would ask the user a question instead of starting.
 */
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
  // If this folder is a copy, the process may be the browser of the original folder. The lock is stale then, too.
  return isBrowserOf(folder, pid) === false;
}
