/*
 * Answers requests about files around certificate requests: it finds and exports request files,
 * keeps the user's templates, and reads XML data for a new request. Each handler describes its
 * work in `about` or `title` and runs it inside `reporting`, so that a failure is rejected with
 * that title. Dialogs that open a file run before this, because their titles need the chosen path
 * and a cancelled dialog is no failure.
 */
import { access, readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { findRequestFile } from '../../src/backend/crypto/findRequestFile';
import {
  addUserTemplates,
  readUserTemplates,
  removeUserTemplate,
} from '../../src/backend/crypto/requestTemplates';
import { failure } from '../../src/backend/failure';
import { cleanFileName, joinInside, replaceFile } from '../../src/backend/files';
import { certStore } from '../../src/backend/singletons';
import { report, reporting } from '../../src/backend/report';
import { DEFAULT_REQUESTS_DIR } from '../../src/constants/paths';
import { SECTION } from '../../src/constants/sections';
import type { Handlers, RequestFileRequests } from '../../src/types/messages';
import type { Application } from '../Application';

const SERVICE = SECTION.certificates;
const ADDING = { service: SERVICE, operation: 'Добавление шаблона' };

export function requestFileHandlers(app: Application): Handlers<RequestFileRequests> {
  const { shell } = app;
  return {
    getRequestPath: ({ fileName, certificate, showInFolder }) => {
      const title = 'Не удалось найти необходимый файл в папке';
      const about = { title, service: SERVICE, operation: 'Проверка наличия файла' };
      return reporting({ functionName: 'getRequestPath', ...about }, async () => {
        // A certificate takes precedence over a file name, and its request file is searched for. A
        // bare name is looked up in the requests folder only; without one, the empty name is used,
        // and the request is rejected.
        const path = certificate
          ? await findRequestFile(certStore.getCertificate(certificate))
          : joinInside(DEFAULT_REQUESTS_DIR, fileName ?? '');
        // Must come before the folder is shown: a missing file then rejects the request, and no
        // window opens for it.
        await access(path);
        if (showInFolder) await shell.revealPath(path);
        return path;
      });
    },

    exportRequest: (path) => {
      const title = `Не удалось сохранить запрос ${basename(path)}`;
      const about = { title, service: SERVICE, operation: 'Экспорт запроса' };
      return reporting({ functionName: 'exportRequest', ...about }, async () => {
        const target = await shell.chooseSavePath({
          title: 'Экспорт запроса',
          // The file name contains the owner's name. Most company names have quotation marks, which USB sticks do not allow.
          startPath: cleanFileName(basename(path)),
          filters: [{ name: 'req', extensions: ['req'] }],
        });
        // The request is read completely before `replaceFile` starts, so an unreadable request
        // leaves an existing target as it was. After a cancelled dialog nothing is written, and
        // the call still succeeds.
        if (target) await replaceFile(target, await readFile(path), 0o666);
      });
    },

    getUserCertificateTemplate: () => {
      const title = 'Не удалось прочитать шаблоны запросов';
      const about = { title, service: SERVICE, operation: 'Чтение шаблонов' };
      return reporting({ functionName: 'readUserTemplates', ...about }, readUserTemplates);
    },

    openDialogForTemplateFile: async () => {
      const filters = [{ name: 'Шаблон сертификата', extensions: ['json'] }];
      const path = await shell.chooseFile({ title: 'Выбор шаблона запроса', filters });
      // Cancelling is answered with undefined, which the page can tell from a list of added
      // templates.
      if (!path) return undefined;
      const title = `Не удалось добавить шаблоны из файла: ${path}`;
      return reporting({ functionName: 'addUserTemplates', title, ...ADDING }, () => addUserTemplates(path));
    },

    removeUserCertificateTemplate: (uid) => {
      const about = { title: 'Не удалось удалить шаблон', service: SERVICE, operation: 'Удаление шаблона' };
      return reporting({ functionName: 'removeUserTemplate', ...about }, () => removeUserTemplate(uid));
    },

    openDialogForXmlFile: async () => {
      const path = await shell.chooseFile({
        title: 'Выбор файла с данными',
        filters: [{ name: 'XML c данными', extensions: ['xml'] }],
      });
      if (!path) return undefined;
      const title = `Не удалось загрузить данные из файла ${basename(path)}`;
      return reporting({ functionName: 'readXmlTree', title, ...ADDING }, async () => {
        // Imported on demand, because the parser takes long to load and is rarely needed.
        const { readXmlTree } = await import('../../platform/documents/xmlTree');
        const { transcodingXml } = await import('../../platform/documents/xmlText');
        // Works on bytes, not on a string, because the encoding is declared inside the file and
        // must be applied before parsing.
        const templateJsonData = readXmlTree(transcodingXml(await readFile(path)));
        if ('person' in templateJsonData) return { templateJsonData, path };
        // XML that can be parsed but has another root than "person" does not reject the request.
        // `<people/>` returns its data together with a reported error, while XML that cannot be
        // parsed rejects with the same title.
        return { templateJsonData, path, errorMsg: report(failure({ title, ...ADDING }), {}) };
      });
    },
  };
}
