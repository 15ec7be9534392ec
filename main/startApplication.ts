import type { ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import { watchProvider } from '../platform/crypto';
import { deferred, type DesktopShell, type Instance, type Start } from '../platform/shell';
import { BackendDriver, SecondaryDriver } from '../src/backend/backendDriver/BackendDriver';
import { WorkerRouter } from '../src/backend/backendDriver/WorkerRouter';
import { startCryptoLog } from '../src/backend/cryptoLog';
import { onDatabaseReplaced } from '../src/backend/dataFolder';
import { failure } from '../src/backend/failure';
import { removeTempSubfoldersOf } from '../src/backend/files';
import { logger } from '../src/backend/journal';
import { report, reportEverywhere } from '../src/backend/report';
import { waitAtMost } from '../src/backend/concurrency';
import { logUnhandledErrors } from '../src/backend/unhandledErrors';
import { recoverResults } from '../src/backend/webApi/commands/signAndEncrypt/resultBackups';
import { postCancel } from '../src/backend/webApi/serviceTransport';
import { APP_DIR, OSTREL_CRYPTO_LOG_MAIN } from '../src/constants/paths';
import { SECTION } from '../src/constants/sections';
import { COMMON_PUSH } from '../src/types/messages';
import { type Application, sendToPage } from './Application';
import { BusyStack } from './quit/BusyStack';
import { URL_SCHEME } from './launch/commandLine';
import { CommandWindow } from './webCommands/CommandWindow';
import { endWithoutWindow } from './quit/endWithoutWindow';
import { setAttachmentReader } from './files/findResource';
import { handleLaunch } from './launch/handleLaunch';
import { isMainRequest, runMainRequest } from './mainRequests';
import { onEndSignal } from './quit/onEndSignal';
import { PendingOperations } from './webCommands/PendingOperations';
import { quitApp } from './quit/quitApp';
import { StartQueue } from './launch/StartQueue';
import type { Windows } from './windows/openPages';
import { showTray } from './windows/showTray';
import { attachWindowHandlers } from './windows/attachWindowHandlers';

export interface StartupContext {
  readonly shell: DesktopShell;
  readonly instance: Instance;
  readonly start: Start;
  /** Further starts of the program that arrived while it was loading. */
  readonly later: readonly Start[];
  readonly windows: Windows;
}

/** Maximum time for which the mailer worker, the tray icon and the link scheme wait for the main window. */
const OPENING_LIMIT_MS = 10_000;

const SYSTEM = { service: SECTION.program, operation: 'Системная операция' };

/** Starts the workers, and connects them and the open windows to the application. */
export async function startApplication({
  shell,
  instance,
  start,
  later,
  windows,
}: StartupContext): Promise<void> {
  logUnhandledErrors();
  const isBusy = new BusyStack();
  const pendingAPIOperations = new PendingOperations(postCancel, (key) =>
    sendToPage(app, 'commandOver', key),
  );
  const router = new WorkerRouter({
    sendToPage: (name, data) => {
      // Background jobs such as mail syncs also send such messages, so these do not count as progress of the user's work.
      if (name !== COMMON_PUSH) isBusy.noteProgress();
      app.mainWindow?.send(name, data);
    },
    isMainRequest,
    runMainRequest: (name, data, worker) => runMainRequest(app, name, data, worker),
    onWorkerLost: (worker, calls) => {
      isBusy.forget(worker);
      removeTempSubfoldersOf(worker.pid!).catch((error: unknown) => console.error(error));
      pendingAPIOperations.forget(worker);
      // Tell the user that the worker has crashed, because only they can repeat the interrupted commands.
      if (calls.includes('handleAPICalls') && !app.isQuitting) {
        const title = 'Фоновый процесс завершился: заказы веб-сервисов и программ прерваны';
        reportEverywhere(router.pushToPage, 'worker process exited', { title, ...SYSTEM });
        void app.commandWindow.bringUp();
        const tell = (error: unknown) => reportEverywhere(router.pushToPage, error, SYSTEM);
        void recoverResults(worker.pid).then((records) => records.forEach(tell));
      }
    },
  });
  const opening = deferred();
  const opened = waitAtMost(OPENING_LIMIT_MS, opening.promise);
  const entry = (file: string) => join(APP_DIR, 'dist', file);
  const attach = (role: 'backend' | 'mailer') => (child: ChildProcess) =>
    router.setupBackendApiRetranslator(child, role);
  const onTrouble = (name: string): void => {
    const title = 'Фоновый процесс не запускается. Попытки продолжаются';
    reportEverywhere(router.pushToPage, name, { title, ...SYSTEM });
  };
  const app: Application = {
    shell,
    instance,
    router,
    isBusy,
    pendingAPIOperations,
    backendDriver: new BackendDriver(entry('backendWorker.js'), { attach: attach('backend'), onTrouble }),
    mailerDriver: new SecondaryDriver(
      entry('mailerWorker.js'),
      { attach: attach('mailer'), onTrouble, startsAfter: opened },
      'Mailer',
    ),
    starts: new StartQueue((next) => handleLaunch(app, next, next !== start)),
    commandWindow: new CommandWindow(() => app.mainWindow),
    areAllLocalAPICallsAllowed: false,
    isQuitting: false,
  };

  const endInOrder = (): void => {
    app.mustEnd = true;
    void quitApp(app, true);
  };
  onEndSignal(endInOrder);
  if (shell.isHeadless) instance.giveWay(endInOrder);
  shell.onFailure((error) => void endWithoutWindow(app, error));
  if (start.args.some((word) => word.toLowerCase() === '--logcrypto')) startCryptoLogs(app);
  for (const next of [start, ...later]) app.starts.add(next);
  instance.onSecondStart((next) => app.starts.add(next));

  setAttachmentReader(async (letter) => {
    const answer = await router.callBackendApiFromMain('getAttachments', letter);
    return answer?.result ?? [];
  });
  attachWindowHandlers(app, windows);
  // The preloader closes when the main window is shown.
  windows.preloader.on('closed', opening.resolve);
  watchProvider((at) => sendToPage(app, 'certificatesChanged', at));
  onDatabaseReplaced((isMixedUp) => {
    const title = 'Файл базы данных заменён, пока программа работала';
    const text = isMixedUp
      ? 'Закройте программу, верните файл из резервной копии ещё раз и запустите её снова'
      : 'Закройте программу и запустите её снова: до этого в новый файл ничего не записывается';
    reportEverywhere(router.pushToPage, failure({ title, text }), SYSTEM);
  });
  logger.info(failure({ title: 'Программа запущена', service: SECTION.program, operation: 'Запуск' }));
  await opened;
  // Stop here if the window was closed during the start. `isQuitting` is no proof of that, because the program stays open if a
  // letter cannot be saved.
  if (!app.mainWindow) return;
  // The program also works on desktops that lack a tray or link schemes.
  const command = [process.execPath, join(APP_DIR, 'scripts', 'open.cjs')];
  const extras = [showTray(app), shell.registerUrlScheme(URL_SCHEME, command)];
  await Promise.all(extras.map((extra) => extra.catch((error: unknown) => console.error(error))));
}

/** Starts the crypto logs of the backend worker and of this process. Each runs until its process ends. */
function startCryptoLogs(app: Application): void {
  void app.router.callBackendApiFromMain('setupLogger', undefined, true);
  try {
    startCryptoLog(OSTREL_CRYPTO_LOG_MAIN);
  } catch (error) {
    report(error, {
      title: 'Не удалось получить путь',
      service: SECTION.documents,
      operation: 'Системная операция',
    });
  }
}
