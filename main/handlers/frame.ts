/*
 * Builds the handlers for requests that concern the window and the program as a whole. Small ones
 * pass straight to the main window, the shell or the command window, while others set flags on the
 * shared `Application` object. The temp folder requests work on one `TempFolders` instance,
 * created when the handlers are built. Failures in the web service requests are caught here: two
 * are reported everywhere, and a failed save goes back in the reply.
 */
import { type as osType } from 'node:os';
import { logger } from '../../src/backend/journal';
import { dataBase } from '../../src/backend/singletons';
import { reportEverywhere, reporting } from '../../src/backend/report';
import { SECTION } from '../../src/constants/sections';
import type { ErrorMsg } from '../../src/types/errors';
import type { FrameRequests, Handlers } from '../../src/types/messages';
import type { Application } from '../Application';
import { handleWindowClose } from '../webCommands/handleWindowClose';
import { openLink } from '../files/openLink';
import { quitApp } from '../quit/quitApp';
import { reportStartupProblems } from '../startup/reportStartupProblems';
import { TempFolders } from '../files/TempFolders';

/** Handles requests about the window, links, the temp folder and the allowed web services. */
export function frameHandlers(app: Application): Handlers<FrameRequests> {
  const tell = (error: unknown, functionName: string) =>
    reportEverywhere(app.router.pushToPage, error, { functionName, service: SECTION.program });

  // Created once per `frameHandlers` call, so `pageReady`, `removeTempSubfolder` and
  // `keepTempFolders` all act on the same object.
  const tempFolders = new TempFolders();

  return {
    // The clean-up comes last and is awaited: if it fails, the startup problems have already been
    // reported and the failure goes into the reply.
    pageReady: async () => {
      app.starts.open();
      reportStartupProblems(app);
      await tempFolders.removeLost(dataBase.getUnfinishedLetters());
    },
    pageIsDone: (isAllKept) => app.onPageDone?.(isAllKept),
    closeWindow: async () => {
      handleWindowClose(app);
      await app.mainWindow?.putAway();
    },
    minimizeWindow: () => app.mainWindow?.minimize(),
    toggleMaximizeWindow: () => app.mainWindow?.toggleMaximize(),
    // Without a main window the optional chain gives undefined, and the page gets false.
    isWindowMaximized: async () => (await app.mainWindow?.state())?.isMaximized ?? false,
    viewFileInFolder: (path) =>
      reporting(
        {
          functionName: 'viewFileInFolder',
          service: SECTION.program,
          title: 'Не удалось показать файл в папке',
        },
        () => app.shell.revealPath(path),
      ),
    // Gives Node's name of the system, such as `Windows_NT`, `Linux` or `Darwin`.
    getOsType: () => osType(),
    allowAllLocalCalls: (isAllowed) => {
      app.areAllLocalAPICallsAllowed = isAllowed;
    },
    goToLink: (url) => openLink(app, url),
    // Errors are only logged to the console: on a desktop without notifications, each new letter would add one to the journal.
    showDesktopNotice: (notice) =>
      app.shell
        .notify({ ...notice, onClick: () => void app.commandWindow.show() })
        .catch((error: unknown) => console.error('showDesktopNotice', error)),
    removeTempSubfolder: async (name) => {
      // Stop the batch that may still use the folder.
      await app.router.callBackendApiFromMain('stopProcessFile', name);
      // Reached only if the stop call succeeded. If that call rejects, the folder stays and the
      // page gets the error.
      await tempFolders.remove(name);
    },
    keepTempFolders: (folders) => tempFolders.keep(folders),
    quit: (forceQuit) => quitApp(app, forceQuit),
    noteChanges: (areThere) => {
      app.hasChanges = areThere;
    },
    keepWindow: () => app.commandWindow.keep(),
    writeJournalInformation: (record) => logger.info(record),

    getTrustedServices: async () => {
      try {
        return await dataBase.getTrustedService();
      } catch (error) {
        // After a failure the page still gets a normal reply, false in place of the data.
        tell(error, 'getTrustedService');
        return false;
      }
    },
    removeTrustedService: ({ id, name }) => {
      try {
        // The record goes by `id`, the orders by `name`. If the deletion throws, the orders are
        // not ended.
        dataBase.removeTrustedService(id);
        void app.router.callBackendApiFromMain('endOrdersOf', name, true);
      } catch (error) {
        tell(error, 'removeTrustedService');
      }
    },
    saveTrustedService: (record) => {
      try {
        return { data: dataBase.saveTrustedService(record) };
      } catch (error) {
        // Unlike the two handlers above, this one does not report the failure itself but hands it
        // to the page that asked.
        return { errorMsgs: [error as ErrorMsg] };
      }
    },
  };
}
