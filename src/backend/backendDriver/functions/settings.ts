/*
 * Worker functions that read and write global options, start the crypto log and give the default
 * documents folder. Option names arrive as plain strings, so both option functions check them
 * before they touch the database.
 */
import { type GlobalOption, isGlobalOption } from '../../../constants/globalOptions';
import { DEFAULT_DOCUMENTS_DIR, OSTREL_CRYPTO_LOG_BACK } from '../../../constants/paths';
import { SECTION } from '../../../constants/sections';
import type { SettingsWorkerFunctions, WorkerHandlers } from '../../../types/messages';
import { startCryptoLog } from '../../cryptoLog';
import { reporting } from '../../report';
import { dataBase } from '../../singletons';

const service = SECTION.about;
const SAVING = { title: 'Ошибка сохранения настроек', service, operation: 'Сохранение настроёки' };
const READING = { title: 'Ошибка получения значения настроек', service, operation: 'Извлчечение значения' };

/**
 * Narrows the type for the compiler and throws at run time, so an unknown name never reaches
 * `dataBase`.
 */
function expectGlobalOption(option: string): asserts option is GlobalOption {
  if (!isGlobalOption(option)) throw new Error(`Такая опция не реализована: ${option}`);
}

export const settingsFunctions: WorkerHandlers<SettingsWorkerFunctions> = {
  setGlobalOption: ({ option, value }) =>
    reporting(SAVING, async () => {
      // Checked inside the callback, so that `reporting` handles an unknown option like a failed
      // save.
      expectGlobalOption(option);
      await dataBase.setGlobalOption(option, value);
      return {};
    }),
  getGlobalOption: (option) =>
    reporting(READING, async () => {
      expectGlobalOption(option);
      return { result: await dataBase.getGlobalOption(option) };
    }),
  setupLogger: () => {
    startCryptoLog(OSTREL_CRYPTO_LOG_BACK);
    return {};
  },
  getDocumentsDirectory: () => ({ result: DEFAULT_DOCUMENTS_DIR }),
};
