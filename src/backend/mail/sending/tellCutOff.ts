/*
 * Turns each interrupted letter that the database returns into an error, passes the errors through
 * `reportAll` and pushes its result to the `/mail` route in one `routeErrors` message.
 */
import type { CommonPushes } from '../../../types/messages';
import { failure } from '../../failure';
import { reportAll } from '../../report';
import { dataBase } from '../../singletons';

type Push = (name: 'routeErrors', data: CommonPushes['routeErrors']) => void;

/** Tells of letters that a killed process was sending, so that nobody sends them twice unawares, or believes that they are sent. */
export function tellCutOff(push: Push, isStart = false): void {
  const records = dataBase.takeCutOff(isStart).map(({ subject, to, isHandedOver }) => {
    // `||` rather than `??`, so that an empty subject also becomes "Без темы".
    const letter = `Письмо "${subject || 'Без темы'}"`;
    return failure(
      isHandedOver
        ? {
            title: `${letter} могло уйти: программа прервалась, когда его принимал сервер`,
            text: `Письмо лежит в черновиках. Прежде чем отправлять его снова, уточните, пришло ли оно: ${to ?? ''}`,
          }
        : {
            title: `${letter} не отправлено: программа закрылась раньше, чем его принял сервер`,
            text: 'Письмо лежит в черновиках. Откройте его и отправьте ещё раз',
          },
    );
  });
  // When nothing was cut off, `reportAll` and `push` are not called.
  if (records.length === 0) return;
  const errors = reportAll(records, { service: 'Почта', operation: 'Отправление письма' });
  push('routeErrors', { route: '/mail', errors });
}
