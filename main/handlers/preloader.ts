import { legacyProfiles } from '../../src/backend/legacyProfiles';
import { report } from '../../src/backend/report';
import { waitAtMost } from '../../src/backend/concurrency';
import { dataBase } from '../../src/backend/singletons';
import { SECTION } from '../../src/constants/sections';
import type { Handlers, PreloaderRequests } from '../../src/types/messages';
import { type Application, sendToPage } from '../Application';

/** Maximum time to wait for the page to load the imported profiles. */
const PROFILES_TIMEOUT_MS = 5000;
/** Maximum time to wait for the page before the main window is shown. */
const FIRST_PAGE_TIMEOUT_MS = 3000;

/**
 * Handles requests of the preloader, the small window that is shown during the start. On the first start, the user can import
 * signing profiles of earlier versions there before the main window is shown. Only `profilesAreRead` comes from the main window.
 */
export function preloaderHandlers(app: Application): Handlers<PreloaderRequests> {
  let answer: (isWanted: boolean) => void = () => {};
  let onProfilesRead: () => void = () => {};

  const askWhetherToImport = (): Promise<boolean> =>
    new Promise((resolve) => {
      answer = resolve;
      // Closing the preloader declines the import.
      if (!app.preloader) return resolve(false);
      app.preloader.on('closed', () => resolve(false));
      app.preloader.send('showImportDialog', true);
    });

  /** Resolves when the page has loaded the imported profiles. Saving a profile before that could overwrite one of them. */
  const reloadProfilesInPage = (): Promise<void> =>
    new Promise((resolve) => {
      onProfilesRead = resolve;
      sendToPage(app, 'profilesImported', true);
    });

  const closePreloader = async (): Promise<void> => {
    await waitAtMost(FIRST_PAGE_TIMEOUT_MS, app.starts.firstPage);
    await app.mainWindow?.show();
    await app.preloader?.close();
  };

  return {
    isFirstStart: () => dataBase.checkFirstStart(),
    importProfiles: async () => {
      try {
        const profiles = await legacyProfiles();
        if (profiles.length > 0 && (await askWhetherToImport())) {
          // One transaction: if the program were killed between the two steps, the next start would offer the import again and
          // add the profiles twice.
          dataBase.transaction(() => {
            dataBase.saveImportedProfiles(profiles);
            dataBase.addFirstStart();
          });
          await waitAtMost(PROFILES_TIMEOUT_MS, reloadProfilesInPage());
        }
      } catch (error) {
        report(error, {
          functionName: 'importProfiles',
          title: 'Не удалось импортировать профили подписи',
          service: SECTION.documents,
          operation: 'Импорт профилей подписи',
        });
      }
      try {
        dataBase.addFirstStart();
      } finally {
        await closePreloader();
      }
    },
    answerProfileImport: (isWanted) => answer(isWanted),
    profilesAreRead: () => onProfilesRead(),
    closePreloader,
  };
}
