/*
 * Serves the journal view of the page: file information, settings, reading and export. Most
 * handlers turn a failure into an error record inside the reply, so the page gets a described
 * error and not a rejected request. An export first settles its target, a fresh temp folder or a
 * path the user picks, and then `exportEntries` checks the conditions and writes the file.
 */
import { dirname, join } from 'node:path';
import { PATH_TO_LOG_DIR } from '../../src/constants/paths';
import { asErrorMsg, failure } from '../../src/backend/failure';
import { expectUnchanged, getFileInfo, makeTempSubfolder } from '../../src/backend/files';
import {
  copyJournal,
  getLastJournalFilename,
  JOURNAL_HAS_CHANGED,
  logger,
  readJournalFile,
  readJournalPart,
  saveEntriesToFile,
} from '../../src/backend/journal';
import { report } from '../../src/backend/report';
import { dataBase } from '../../src/backend/singletons';
import { SECTION } from '../../src/constants/sections';
import { uuidv4 } from '../../src/shared/uuidv4';
import type { JournalExport } from '../../src/types/journal';
import type { Handlers, JournalRequests } from '../../src/types/messages';
import type { Application } from '../Application';

/**
 * Fixed parts of the error records. They are spread into a record next to the function name, so
 * the failures of one operation carry the same labels.
 */
const READING = {
  service: SECTION.program,
  operation: 'Чтение журнала',
  title: 'Не удалось прочитать журнал',
};
const SETTINGS = {
  service: SECTION.program,
  operation: 'Сохранение в базу данных',
  title: 'Не удалось сохранить настройки журнала',
};
const EXPORT = { service: SECTION.program, operation: 'Экспорт файла' };
/**
 * Serves both as the name suggested in the save dialog and as the file name inside the temp
 * folder.
 */
const EXPORT_NAME = 'logfile.log';

export function journalHandlers(app: Application): Handlers<JournalRequests> {
  // Gives undefined when no path comes back from the dialog; `saveJournalEntries` then stops
  // without an error.
  const chooseTarget = (): Promise<string | undefined> =>
    app.shell.chooseSavePath({
      title: 'Сохранить файл',
      startPath: EXPORT_NAME,
      filters: [{ name: 'Файлы', extensions: ['log'] }],
    });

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
        return {};
      } catch (error) {
        return { errorMsg: report(error, { functionName: 'changeJournalSettings', ...SETTINGS }) };
      }
    },
    readJournal: async ({ filepath }) => {
      // A reading failure arrives in the result, not as an exception. It is reported here and
      // still returned, so the page sees it too.
      const contents = await readJournalFile(filepath);
      if (contents.errorMsg) report(contents.errorMsg, {});
      return contents;
    },
    readJournalPart,
    chooseJournalArchive: async () => {
      const path = await app.shell.chooseFile({
        title: 'Выбор архива журнала',
        startPath: PATH_TO_LOG_DIR,
        filters: [{ name: 'Журнал', extensions: ['log', 'txt'] }],
      });
      // A cancelled dialog gives undefined, not an error.
      return path === undefined ? undefined : getFileInfo(path);
    },
    saveJournalEntries: async (request) => {
      // Declared outside the `try` so that the `catch` can return it. It is still undefined if the
      // temp folder could not be made, and holds the target if the writing failed.
      let path: string | undefined;
      try {
        // Each export gets its own folder, because an earlier one with the same name may be attached to a letter being written.
        path = request.createTmpFile
          ? join(await makeTempSubfolder(`journal-${uuidv4()}`), EXPORT_NAME)
          : await chooseTarget();
        // The user left the dialog without a path: nothing is written, logged or reported.
        if (!path) return { data: '' };
        await exportEntries(request, path);
        logger.info(failure({ ...EXPORT, title: 'Сохранён файл', text: `Сохранён файл ${path}` }));
        return { data: path };
      } catch (error) {
        const title = 'Ошибка при сохранении файла';
        const record = report(error, { functionName: 'saveEntriesToFile', title, ...EXPORT });
        return { data: path, errorMsgs: [record] };
      }
    },
  };
}

async function exportEntries({ entries, originFilepath, facts }: JournalExport, path: string): Promise<void> {
  // Runs before the writing, so a rejection here means that no export file is produced. Without
  // `facts` this check is skipped.
  if (facts) await expectUnchanged(facts, JOURNAL_HAS_CHANGED);
  // The program takes the newest file in this folder for its journal: it would show the export, and might even write to it.
  if (dirname(path) === PATH_TO_LOG_DIR) throw new Error('В папке журнала пишет только сама программа');
  // `copyAll` stands in place of a list of entries and takes the whole file; otherwise only the
  // given entries are saved.
  if (entries === 'copyAll') await copyJournal(originFilepath, path);
  else await saveEntriesToFile({ entries, originFilepath, filepath: path });
}
