import { legacyProfiles } from '../../src/backend/legacyProfiles';
import { report } from '../../src/backend/report';
import { waitAtMost } from '../../src/backend/concurrency';
import { dataBase } from '../../src/backend/singletons';
import { SECTION } from '../../src/constants/sections';
import type { Handlers, PreloaderRequests } from '../../src/types/messages';
import { type Application, sendToPage } from '../Application';

/** The window is shown without them when the page does not answer. */
const READING_MS = 5000;
/** A window whose page takes longer is shown as it is. */
const DRAWING_MS = 3000;

/** The first start: earlier sign profiles are offered once, then the main window takes over. */
export function preloaderHandlers(app: Application): Handlers<PreloaderRequests> {
  let answer: (isWanted: boolean) => void = () => {};
  let onProfilesRead: () => void = () => {};

  const askWhetherToImport = (): Promise<boolean> =>
    new Promise((resolve) => {
      answer = resolve;
      // Whoever closes the window does not want the import.
      if (!app.preloader) return resolve(false);
      app.preloader.on('closed', () => resolve(false));
      app.preloader.send('showImportDialog', true);
    });

  /** Whoever saved a profile before that would write over one that the page does not know. */
  const havePageRead = (): Promise<void> =>
    new Promise((resolve) => {
      onProfilesRead = resolve;
      sendToPage(app, 'profilesImported', true);
    });

  const closePreloader = async (): Promise<void> => {
    await waitAtMost(DRAWING_MS, app.starts.firstPage);
    await app.mainWindow?.show();
    await app.preloader?.close();
  };

  return {
    isFirstStart: () => dataBase.checkFirstStart(),
    importProfiles: async () => {
      try {
        const profiles = await legacyProfiles();
        if (profiles.length > 0 && (await askWhetherToImport())) {
          // A program that is killed now offers them no second time: they would replace what the user has made of them.
          dataBase.transaction(() => {
            dataBase.saveImportedProfiles(profiles);
            dataBase.addFirstStart();
          });
          await waitAtMost(READING_MS, havePageRead());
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
