/*
 * Builds the handlers that tell where data is kept, gather and save information about the system,
 * and send the user's rating. They share nothing but the application they are given, and none
 * depends on another having run first.
 */
import { replaceFile } from '../../src/backend/files';
import { reportEverywhere, reporting, reportAll } from '../../src/backend/report';
import { DATA_PATHS } from '../../src/constants/paths';
import { SECTION } from '../../src/constants/sections';
import type { Handlers, SystemRequests } from '../../src/types/messages';
import { sendAppEvaluation } from '../appRating';
import type { Application } from '../Application';
import { getSystemInformation } from '../systemInformation';

export function systemHandlers(app: Application): Handlers<SystemRequests> {
  return {
    getDataPaths: () => DATA_PATHS,
    getSystemInfo: async () => {
      const answer = await getSystemInformation();
      // Errors met while gathering don't reject the request: they are reported here and also stay
      // in the answer.
      reportAll(answer.errorMsgs ?? [], {});
      return answer;
    },
    saveSystemInformation: async ({ fileName, content }) => {
      const about = {
        title: 'Не удалось сохранить данные о системе',
        service: SECTION.about,
        operation: 'Сохранение данных о системе',
      };
      await reporting({ functionName: 'saveSystemInformation', ...about }, async () => {
        const path = await app.shell.chooseSavePath({ title: about.operation, startPath: fileName });
        // A cancelled dialog gives no path, so nothing is written.
        if (path) await replaceFile(path, content, 0o666);
      });
    },
    sendAppRating: async (rating) => {
      try {
        // Without `await`, a rejected promise would leave this function before `catch` could
        // report it.
        return await sendAppEvaluation(rating);
      } catch (error) {
        const about = { service: SECTION.mail, operation: 'Отправка оценки приложени' };
        reportEverywhere(app.router.pushToPage, error, about);
        return undefined;
      }
    },
  };
}
