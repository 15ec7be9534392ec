import { asErrorMsg } from '../../src/backend/failure';
import { getFileInfo } from '../../src/backend/files';
import {
  changeJournalLimits,
  getLastJournalFilename,
  logger,
  readJournalFile,
} from '../../src/backend/journal';
import { dataBase } from '../../src/backend/singletons';
import type { FrameRequests, Handlers } from '../../src/types/messages';
import { type Application, sendToPage } from '../Application';

type JournalRequests = Pick<FrameRequests, 'getJournalFileInfo' | 'changeJournalSettings' | 'readJournal'>;

const READING = {
  service: 'Кворвекс ГОСТ',
  operation: 'Чтение журнала',
  title: 'Не удалось прочитать журнал',
};
const SETTINGS = {
  service: 'Кворвекс ГОСТ',
  operation: 'Сохранение в базу данных',
  title: 'Не удалось сохранить настройки журнала',
};

export function journalHandlers(app: Application): Handlers<JournalRequests> {
  return {
    getJournalFileInfo: async () => {
      try {
        return { data: await getFileInfo(await getLastJournalFilename()) };
      } catch (error) {
        return { errorMsgs: [asErrorMsg(error, 'getLastJournalFilename', READING)] };
      }
    },
    changeJournalSettings: (settings) => {
      try {
        dataBase.changeJournalSettings(settings);
        changeJournalLimits(settings);
        return {};
      } catch (error) {
        const errorMsg = asErrorMsg(error, 'changeJournalSettings', SETTINGS);
        logger.error(errorMsg);
        return { errorMsg };
      }
    },
    readJournal: async ({ filepath, fullRoute }) => {
      const contents = await readJournalFile(filepath).catch((error: unknown) => {
        const errorMsg = asErrorMsg(error, 'readJournalFile', READING);
        logger.error(errorMsg);
        return { errorMsg };
      });
      if (contents.errorMsg) sendToPage(app, 'routeError', fullRoute);
      return contents;
    },
  };
}
