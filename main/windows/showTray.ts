/*
 * Puts an icon with a two-entry menu in the system tray. Clicking the icon or choosing `open`
 * shows the command window, unless the program is quitting. The other entry hands over to
 * `quitApp`, and the locale decides the language of the labels.
 */
import { join } from 'node:path';
import { APP_DIR } from '../../src/constants/paths';
import type { Application } from '../Application';
import { quitApp } from '../quit/quitApp';

const isRussian = (): boolean => {
  // With `||`, a variable set to an empty string falls through to the next one.
  const locale =
    process.env.LC_ALL ||
    process.env.LC_MESSAGES ||
    process.env.LANG ||
    Intl.DateTimeFormat().resolvedOptions().locale;
  // `ru_RU.UTF-8` and `ru-RU` both give `ru`.
  return locale.split(/[-_.]/)[0] === 'ru';
};

export async function showTray(app: Application): Promise<void> {
  const show = (): void => {
    if (!app.isQuitting) void app.commandWindow.show();
  };
  await app.shell.setTray({
    icon: join(APP_DIR, 'resources', 'public', 'tray.png'),
    tooltip: 'Кворвекс ГОСТ',
    entries: [
      { id: 'open', label: isRussian() ? 'Открыть Кворвекс ГОСТ' : 'Open Quorvex ZODE' },
      { id: 'quit', label: isRussian() ? 'Выйти' : 'Close' },
    ],
    onClick: show,
    onChoose: (id) => {
      if (id === 'open') return show();
      // `quitApp` asks the user about running operations and unsaved changes in the window.
      if (!app.isBusy.isEmpty || app.hasChanges) show();
      void quitApp(app);
    },
  });
}
