import { replaceFile } from '../../src/backend/files';
import { logger } from '../../src/backend/journal';
import { DATA_PATHS } from '../../src/constants/paths';
import type { ErrorMsg } from '../../src/types/errors';
import type { Handlers, SystemRequests } from '../../src/types/messages';
import { sendAppEvaluation } from '../appRating';
import type { Application } from '../Application';
import { getSystemInformation } from '../systemInformation';
import { journalled } from './journalled';

export function systemHandlers(app: Application): Handlers<SystemRequests> {
  return {
    getDataPaths: () => DATA_PATHS,
    getSystemInformation: async () => {
      const answer = await getSystemInformation();
      answer.errorMsgs?.forEach((error) => logger.error(error));
      return answer;
    },
    saveSystemInformation: async ({ fileName, content }) => {
      const about = {
        title: 'Не удалось сохранить данные о системе',
        service: 'О программе',
        operation: 'Сохранение данных о системе',
      };
      await journalled(app, { functionName: 'saveSystemInformation', ...about }, async () => {
        const path = await app.shell.chooseSavePath({ title: about.operation, startPath: fileName });
        if (path) await replaceFile(path, content, 0o666);
      });
    },
    sendAppRating: async (rating) => {
      try {
        return await sendAppEvaluation(rating);
      } catch (error) {
        app.router.pushToPage('globalErrors', { errorMsgs: [error as ErrorMsg] });
        logger.error({
          ...(error as ErrorMsg),
          service: 'Почта',
          operation: 'Отправка оценки приложени',
        });
        return undefined;
      }
    },
  };
}
