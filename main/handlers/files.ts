/*
 * Answers requests to open, choose, read and save files. Sets of files are saved in two stages:
 * `copyAll` makes complete copies under temporary names, and then `nameAllSerially` gives them
 * their final names, one batch at a time for each folder. A file that fails is collected as an
 * error while the others go on, and the handler decides whether to throw the errors or return
 * them. The three handlers that write files do so inside `isBusy.during`, so that quitting can
 * take unfinished work into account.
 */
import { constants, createReadStream } from 'node:fs';
import { access, opendir, readFile, stat } from 'node:fs/promises';
import { basename, extname, isAbsolute, join, resolve } from 'node:path';
import { copyFile } from '../../platform/files/copyFile';
import { userFolder } from '../../platform/shell';
import { isSignatureOfOther } from '../../src/backend/crypto/detachedContent';
import { reverseProcess } from '../../src/backend/crypto/reverseProcess';
import { getMCHDFileProps } from '../../src/backend/eventHandlers/getMCHDFileProps';
import { asErrorMsg, failure, messageOf } from '../../src/backend/failure';
import {
  cleanFileName,
  createUnderFreeName,
  removeQuietly,
  ensureArchive,
  expectUnchanged,
  flushFolder,
  flushToDisk,
  renameNoReplace,
  isDirectory,
  isFileEncrypted,
  isFileExists,
  isInTempFolder,
  resolveFileNames,
  readOnlyCopy,
  replaceFile,
  partialPathFor,
} from '../../src/backend/files';
import { logger } from '../../src/backend/journal';
import { report, reportAll, reporting } from '../../src/backend/report';
import { serializeByKey, forEachConcurrent } from '../../src/backend/concurrency';
import { DEFAULT_DOCUMENTS_DIR, PATH_TO_APP_DATA_DIR, PATH_TO_LOG_DIR } from '../../src/constants/paths';
import { SECTION } from '../../src/constants/sections';
import type { ErrorMsg } from '../../src/types/errors';
import type { FileToCopy } from '../../src/types/fileRequests';
import type { FileRequests, Handlers } from '../../src/types/messages';
import type { Application } from '../Application';
import { openFile } from '../files/openFile';
import { readFileInfos } from '../files/readFileInfos';

const SERVICE = SECTION.documents;
const ALL_FILES = { name: 'All Files', extensions: ['*'] };

const CHANGED = 'Файл изменился после проверки. Проверьте его и сохраните ещё раз';

/** A complete copy that still has a temporary name. */
interface Copy {
  readonly file: FileToCopy;
  /**
   * Made from a path in the target folder, so the final step is a rename there and not a second
   * copy.
   */
  readonly part: string;
}

/** Copies files into a folder under free names. Calls `tell` with the path of each copy, and returns the errors. */
async function copyAll(
  files: readonly FileToCopy[],
  folder: string,
  tell: (copy: string) => void = () => {},
): Promise<ErrorMsg[]> {
  const failures: ErrorMsg[] = [];
  // The title comes after the spread, so it replaces any title the error had and names the source
  // file.
  const fail = ({ path }: FileToCopy, error: unknown): void => {
    failures.push({ ...asErrorMsg(error, 'copyAll', {}), title: `Не удалось сохранить файл ${path}` });
  };
  await ensureArchive(folder);
  const copyOne = async (file: FileToCopy): Promise<Copy | { readonly error: unknown }> => {
    const part = await partialPathFor(join(folder, 'part'));
    try {
      await copyFile(file.path, part);
      await flushToDisk(part);
      // Checked after copying, so a change made while the file was being read is noticed too. The
      // copy is then thrown away and the user has to check the file again.
      await expectUnchanged(file, CHANGED);
      return { file, part };
    } catch (error) {
      await removeQuietly(part);
      // The error is returned and not thrown, so one bad file does not end the work on the others.
      return { error };
    }
  };
  const copies: Copy[] = [];
  await forEachConcurrent(files, copyOne, (made, file) => {
    if ('error' in made) fail(file, made.error);
    else copies.push(made);
  });
  await nameAllSerially({ folder, copies, tell, fail });
  // The new names are entries of the folder, so the folder is flushed once they have been given.
  // Flushing the files alone would not make the names durable.
  await flushFolder(folder);
  return failures;
}

interface Naming {
  readonly folder: string;
  readonly copies: readonly Copy[];
  readonly tell: (copy: string) => void;
  readonly fail: (file: FileToCopy, error: unknown) => void;
}

/**
 * Gives the copies their final names. Called only after all files are copied, because names that were free before may be taken by
 * then. A signature must not get a name that matches a document it was not made for.
 */
async function nameAll({ folder, copies, tell, fail }: Naming): Promise<void> {
  // A file with `documentOf` takes its name from the signature given there, so only the other
  // files take part in the search for names.
  const named = copies.filter(({ file }) => !file.documentOf);
  const paths = named.map(({ file }) => file.path);
  // Check the signatures with the copies, because the originals may have been deleted with their tab.
  const parts = new Map(copies.map(({ file, part }) => [file.path, part]));
  // The signature's original path is passed as well, because the name of a temporary copy tells
  // nothing about the file. Files outside this batch have no copy in `parts` and are checked at
  // their own path.
  const found = await resolveFileNames(paths, folder, (signature, document) =>
    isSignatureOfOther(parts.get(signature) ?? signature, parts.get(document) ?? document, signature),
  );
  // The names found are in the order of `paths`, so the index joins them.
  const names = new Map(paths.map((path, index) => [path, found[index]!]));
  const give = async ({ file, part }: Copy): Promise<string | { readonly error: unknown }> => {
    const signature = file.documentOf && names.get(file.documentOf);
    // If the signature was given "акт(1).txt.sig", dropping the last extension names its document
    // "акт(1).txt", so the two match. If that signature is not in the batch, no name is found here
    // and the file's own name is used below.
    const name = signature ? basename(signature, extname(signature)) : names.get(file.path);
    try {
      const target = join(folder, name ?? basename(file.path));
      // A name found free may be taken in the meantime, so the rename refuses to replace a file.
      // The `await` is needed for a rejection to reach the `catch`, which removes the temporary
      // copy.
      return await createUnderFreeName(target, (free) => renameNoReplace(part, free));
    } catch (error) {
      await removeQuietly(part);
      return { error };
    }
  };
  await forEachConcurrent(copies, give, (made, { file }) => {
    if (typeof made === 'string') tell(made);
    else fail(file, made.error);
  });
}

/**
 * Two batches for one folder could otherwise both find the same name free. `resolve` makes
 * different spellings of a folder share one key: in "/home/ann", "out" and "/home/ann/out" wait
 * for each other, while other folders are not held up.
 */
const nameAllSerially = serializeByKey(({ folder }: Naming) => resolve(folder), nameAll);

const MAX_PICTURE_BYTES = 10 * 1024 * 1024;

async function readPicture(path: string): Promise<Uint8Array> {
  const found = await stat(path);
  // Reading from a device file may never end.
  if (!found.isFile()) throw new Error('Это не файл');
  // The size is checked before anything is loaded into memory. A file of exactly 10,485,760 bytes
  // is still accepted.
  if (found.size > MAX_PICTURE_BYTES) throw new Error('Файл больше 10 МБ');
  const bytes = await readFile(path);
  // Four bytes make eight hex digits. The PNG start is compared in full, the JPEG start only in
  // its first six, so "ffd8ffe0" passes. An empty file gives an empty text that matches neither.
  const isPicture = ['89504e47', 'ffd8ff'].some((start) => bytes.toString('hex', 0, 4).startsWith(start));
  if (!isPicture) throw new Error('Это не картинка JPEG или PNG');
  return bytes;
}

export function fileHandlers(app: Application): Handlers<FileRequests> {
  const { shell, isBusy } = app;

  const open = (path: string): Promise<void> =>
    reporting({ functionName: 'openPath' }, async () => {
      // A file in the temporary folder is opened as a read-only copy, so another program does not
      // work on the file itself. Folders, missing files and paths elsewhere are passed on as they
      // are.
      const isLent = isInTempFolder(path) && (await isFileExists(path)) && !(await isDirectory(path));
      await openFile(shell, isLent ? await readOnlyCopy(path) : path);
    });

  return {
    openPath: async ({ path, onlyOpen, tabDirName = '' }) => {
      if (onlyOpen) return open(path);
      const { data, errorMsgs } = await reverseProcess([path], tabDirName, false, false);
      const about = { service: SERVICE, operation: 'Обратные операции' };
      const failures = reportAll(errorMsgs, about);
      // Is `undefined` when nothing could be processed, and then only the failures are thrown.
      const last = data.at(-1);
      // `last` is the innermost content. A detached signature contains no document, so the signature file itself is opened, and
      // `failures` explains why. A file that could not be decrypted is not opened, because no program can read it.
      if (last && !isFileEncrypted(last.path))
        await open(last.path).catch((error: ErrorMsg) => failures.push(error));
      // Throws the whole list, even if a file was opened, so the window also learns of the steps
      // that failed on the way.
      if (failures.length > 0) throw failures;
    },

    selectFilesInDialog: async ({ props, openBaseDir, filterParams = ALL_FILES }) => {
      const isMany = props?.includes('multiSelections');
      const dialog = {
        title: isMany ? 'Выбор файлов' : 'Выбор файла',
        startPath: openBaseDir ? PATH_TO_LOG_DIR : await userFolder('Downloads'),
        filters: [filterParams],
      };
      // A single choice is wrapped in a list so that both dialogs continue alike. Cancelling it
      // gives `[undefined]`, which the filter below empties.
      const paths = isMany ? await shell.chooseFiles(dialog) : [await shell.chooseFile(dialog)];
      const chosen = paths.filter((path) => path !== undefined);
      if (chosen.length === 0) return undefined;
      const { files: data, failures } = await readFileInfos(chosen);
      const about = { service: SERVICE, operation: 'Получение свойств документа' };
      // Files that could not be read do not spoil the request: they are reported and returned
      // beside the data of the others.
      return { data, errorMsgs: failures.map((failure) => report(failure, about)) };
    },

    showOpenDialogSelectPath: () => {
      const about = { service: SERVICE, operation: 'Системная операция' };
      const title = 'Не удалось получить путь';
      return reporting({ functionName: 'chooseFolder', title, ...about }, async () => {
        const folder = await shell.chooseFolder({
          title: 'Выбор папки',
          startPath: await userFolder('Downloads'),
        });
        if (folder === undefined) return undefined;
        // Checks now that the folder can be used, so the user learns of a problem at the choice
        // and not at a later save. The opened folder is closed at once, since only the success of
        // opening it counts.
        try {
          // On Windows, `access` does not check permissions, so the folder is opened instead.
          if (process.platform === 'win32') await (await opendir(folder)).close();
          else await access(folder, constants.X_OK);
          return folder;
        } catch (error) {
          throw failure({ ...about, title: 'Не удалось получить доступ к папке', text: messageOf(error) });
        }
      });
    },

    // `pointer` is spread last, so its fields replace the defaults written before it. `saveAs`
    // does the same.
    getFilePath: ({ filterParams = ALL_FILES, pointer }) =>
      reporting({ functionName: 'getFilePath', title: 'Не удалось получить путь к файлу', ...pointer }, () =>
        shell.chooseFile({ title: 'Выбор файла', filters: [filterParams] }),
      ),

    // An absolute path is handed over unchanged, because its separators are part of it. Only other
    // values are cleaned as a file name.
    showSaveDialog: ({ defaultPath, title }) =>
      // The default name may be the subject of a letter, which can contain characters that are not allowed in file names.
      shell.chooseSavePath({
        title,
        startPath: isAbsolute(defaultPath) ? defaultPath : cleanFileName(defaultPath),
      }),

    saveAs: ({ filePath, extensions, pointer }) =>
      reporting({ functionName: 'saveAs', title: 'Ошибка при сохранении файла', ...pointer }, async () => {
        const path = await shell.chooseSavePath({
          title: 'Сохранить файл',
          startPath: basename(filePath),
          filters: [{ name: 'Файлы', extensions }],
        });
        if (path === undefined) return undefined;
        // `replaceFile` keeps the old file until the new one is complete.
        await isBusy.during(() => replaceFile(path, createReadStream(filePath), 0o666));
        const text = `Сохранён файл ${filePath} как ${path}`;
        logger.info(failure({ title: 'Сохранён файл', text, ...pointer }));
        return path;
      }),

    // A cancelled dialog ends the request without an error. Otherwise the errors are thrown after
    // all files were tried, so the copies that succeeded stay in the folder and have been
    // journalled one by one.
    saveUploadFile: async ({ UploadedFile }) => {
      const about = { service: SERVICE, operation: 'Сохранение файлов в выбраном каталоге' };
      const folder = await shell.chooseFolder({ title: 'Сохранение файла' });
      if (folder === undefined) return;
      const tell = (copy: string) =>
        logger.info(failure({ ...about, title: `Файл успешно скопирован: ${copy}` }));
      const errorMsgs = await isBusy.during(() => copyAll(UploadedFile, folder, tell));
      if (errorMsgs.length > 0) throw reportAll(errorMsgs, about);
    },

    // Unlike `saveUploadFile`, this returns the errors and does not throw them, so the caller has
    // to look at `errorMsgs`.
    copyFiles: (files) =>
      isBusy.during(async () => {
        let copied = '';
        const errorMsgs = await copyAll(files, DEFAULT_DOCUMENTS_DIR, (copy) => (copied = copy));
        // `onlyName` is given only for a single file that was copied, and may differ from the
        // original: "1.pdf" becomes "1(1).pdf" if the name was taken. In other cases the spread
        // value is `false` or empty and adds no field.
        return { errorMsgs, ...(files.length === 1 && copied && { onlyName: basename(copied) }) };
      }),

    readPicture: (path) => {
      const about = { service: SERVICE, operation: 'Загрузка файла' };
      const title = `Не удалось открыть картинку ${basename(path)}`;
      // Inside the handler `readPicture` means the function above, not this property, so it does
      // not call itself.
      return reporting({ functionName: 'readPicture', title, ...about }, () => readPicture(path));
    },

    // Does not throw for a failed read: the error is reported here and returned in `errorMsgs`
    // without `data`. A cancelled choice gives two empty lists, so the caller can tell it from a
    // failure.
    getMCHDFileProps: async ({ pathToMCHD, filterParams = ALL_FILES, openBaseDir }) => {
      const about = { functionName: 'getMCHDFileProps', service: SERVICE, operation: 'Получение МЧД' };
      try {
        const startPath = openBaseDir ? PATH_TO_APP_DATA_DIR : undefined;
        // A path in the request skips the dialog, and an empty one counts as none.
        const path =
          pathToMCHD ||
          (await shell.chooseFile({ title: 'Выбор доверенности', startPath, filters: [filterParams] }));
        if (!path) return { data: [], errorMsgs: [] };
        const { data, errorMsgs = [] } = await getMCHDFileProps(path);
        return { data, errorMsgs: reportAll(errorMsgs, about) };
      } catch (error) {
        return {
          errorMsgs: [report(error, { title: 'Не удалось получить свойства доверенности', ...about })],
        };
      }
    },
  };
}
