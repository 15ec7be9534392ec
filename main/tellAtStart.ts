import { isKeyLost } from '../src/backend/dataFolder';
import { tellCutOff } from '../src/backend/mail/sending/tellCutOff';
import { reportEverywhere } from '../src/backend/report';
import { PATH_TO_SECRET_KEY } from '../src/constants/paths';
import { APP_WITH_MAIL } from '../src/constants/build';
import type { Application } from './Application';

let isTold = false;

/** What the user has to know of the time before this start. A page that is loaded again has heard it. */
export function tellAtStart({ router }: Application): void {
  if (isTold) return;
  isTold = true;
  const about = { service: 'Кворвекс ГОСТ', operation: 'Запуск' };
  if (isKeyLost) {
    const title = 'Нет файла secret.key: сохранённые пароли и закрытые ключи не открываются';
    const text = `Закройте программу и верните файл из резервной копии: ${PATH_TO_SECRET_KEY}. Если копии нет, введите пароли ещё раз`;
    reportEverywhere(router.pushToPage, { title, text }, about);
  }
  try {
    if (APP_WITH_MAIL) tellCutOff(router.pushToPage, true);
  } catch (error) {
    reportEverywhere(router.pushToPage, error, about);
  }
}
