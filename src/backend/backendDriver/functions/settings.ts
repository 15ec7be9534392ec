import { isGlobalOption } from '../../../constants/globalOptions';
import { DEFAULT_DOCUMENTS_DIR, OSTREL_CRYPTO_LOG_BACK } from '../../../constants/paths';
import type { ErrorMsg } from '../../../types/errors';
import type { SettingsWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { startCryptoLog } from '../../cryptoLog';
import { asErrorMsg, failure } from '../../failure';
import { logger } from '../../journal';
import { dataBase } from '../../singletons';

const journalled = (record: ErrorMsg): ErrorMsg[] => {
  const error = failure({ ...record, service: 'О программе' });
  logger.error(error);
  return [error];
};

const SAVING = { title: 'Ошибка сохранения настроек', operation: 'Сохранение настроёки' };
const READING = { title: 'Ошибка получения значения настроек', operation: 'Извлчечение значения' };

/** The options that hold for the whole program, the crypto log and the place of the documents. */
export const settingsFunctions: WorkerHandlers<SettingsWorkerFunctions> = {
  setGlobalOption: async ({ option, value }) => {
    if (!isGlobalOption(option)) {
      return { errorMsgs: journalled({ ...SAVING, text: `Такая опция не реализована: ${option}` }) };
    }
    try {
      await dataBase.setGlobalOption(option, value);
      return {};
    } catch (error) {
      return { errorMsgs: journalled(asErrorMsg(error, 'setGlobalOption', SAVING)) };
    }
  },
  getGlobalOption: async (option) =>
    isGlobalOption(option)
      ? { result: await dataBase.getGlobalOption(option) }
      : { errorMsgs: journalled({ ...READING, text: `Такая опция не реализована: ${option}` }) },
  setupLogger: () => {
    startCryptoLog(OSTREL_CRYPTO_LOG_BACK);
    return {};
  },
  getDocumentsDirectory: () => ({ result: DEFAULT_DOCUMENTS_DIR }),
};
