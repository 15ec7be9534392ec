import { stat } from 'node:fs/promises';
import { basename, dirname, resolve } from 'node:path';
import type { Dialog, Notice, ShellOptions, Tray } from '../types';
import { type HelperEvent, HelperProcess } from './HelperProcess';
import type { SystemServices } from './systemServices';
import { thisSystem as system } from './thisSystem';
import { isFolderThere, userFolder } from './userFolder';

/** Links that may be opened. Other schemes could start programs. */
const OPENED_SCHEMES = ['http:', 'https:', 'mailto:'];

/** Two requests for the same dialog within this time come from a double click, so the second one is ignored. */
const DOUBLE_CLICK_MS = 500;

/** Opens a file or link. If that fails, adds a message for the user to the system's own message, which is rarely clear. */
const openWithProgram = (what: string): Promise<void> =>
  system.open(what).catch((cause: Error) => {
    throw new Error(`В системе нет подходящей программы, или она не запустилась: ${cause.message}`);
  });

/** Without a display, dialogs, tray and notifications do nothing. Files and links are opened all the same. */
export function startServices(options: ShellOptions, isHeadless: boolean): SystemServices {
  const notices = new Map<number, Notice>();
  let nextNotice = 1;
  let tray: Tray | undefined;
  let lastDialog = { words: '', at: 0 };

  const onEvent = (event: HelperEvent): void => {
    if (event.event === 'trayChoice') tray?.onChoose(event.id);
    else if (event.event === 'trayClick') tray?.onClick?.();
    else notices.get(event.id)?.onClick?.();
  };
  const showTray = async (): Promise<void> => {
    const wanted = tray && { icon: tray.icon, tooltip: tray.tooltip, entries: tray.entries };
    await helper.call('setTray', wanted ?? null);
  };
  const helper = new HelperProcess(system.helper, onEvent, () => {
    if (tray) showTray().catch(() => {});
  });

  return {
    async askForPaths(dialog) {
      if (isHeadless) return undefined;
      // A double click asks twice. The second dialog would cover the first, so it is not opened.
      const words = JSON.stringify(dialog);
      const { words: lastWords, at } = lastDialog;
      if (words === lastWords && performance.now() - at < DOUBLE_CLICK_MS) return [];
      lastDialog = { words, at: performance.now() };
      const { kind, title = options.appName, filters = [] } = dialog;
      return helper.call('dialog', { kind, title, filters, ...(await startPlace(dialog)) });
    },
    async setTray(wanted) {
      if (isHeadless || (!tray && !wanted)) return;
      tray = wanted;
      await showTray();
    },
    isTrayShown: async () =>
      tray !== undefined && (await helper.call('isTrayShown', null).catch(() => false)),
    async notify(notice) {
      if (isHeadless) return;
      const { title, text } = notice;
      const { appName, icon } = options;
      if (notice.onClick) notices.set(nextNotice, notice);
      await helper.call('notify', { id: nextNotice++, title, text, appName, icon });
    },
    async openPath(path) {
      await stat(path);
      await openWithProgram(resolve(path));
    },
    async revealPath(path) {
      await stat(path);
      const full = resolve(path);
      if (system.reveal) return system.reveal(full);
      // If no file manager can select the file, its folder is opened.
      await helper.call('reveal', { path: full }).catch(() => system.open(dirname(full)));
    },
    async openLink(url) {
      const { protocol, href } = new URL(url);
      if (!OPENED_SCHEMES.includes(protocol))
        throw new Error(`links of the kind "${protocol}" are not opened`);
      await openWithProgram(href);
    },
    registerUrlScheme: (scheme, command) => system.registerUrlScheme(scheme, command, options),
    close: () => helper.close(),
  };
}

/** Splits the start path into an existing folder and a proposed file name. */
async function startPlace({ kind, startPath }: Dialog): Promise<{ folder: string; name: string }> {
  if (!startPath) return { folder: await userFolder('Documents'), name: '' };
  const full = resolve(startPath);
  if (await isFolderThere(full)) return { folder: full, name: '' };
  const isBareName = basename(startPath) === startPath;
  const folder =
    !isBareName && (await isFolderThere(dirname(full))) ? dirname(full) : await userFolder('Documents');
  return { folder, name: kind === 'save' ? basename(startPath) : '' };
}
