import type { CommonPushes } from '../../../types/messages';
import { failure } from '../../failure';
import { reportAll } from '../../report';
import { dataBase } from '../../singletons';

type Push = (name: 'routeErrors', data: CommonPushes['routeErrors']) => void;

/** Tells of letters that a server had when their process was killed, so that nobody sends them twice unawares. */
export function tellHandedOver(push: Push): void {
  const records = dataBase.takeHandedOver().map(({ subject, to }) =>
    failure({
      title: `Письмо "${subject || 'Без темы'}" могло уйти: программа прервалась, когда его принимал сервер`,
      text: `Письмо лежит в черновиках. Прежде чем отправлять его снова, уточните, пришло ли оно: ${to ?? ''}`,
    }),
  );
  if (records.length === 0) return;
  const errors = reportAll(records, { service: 'Почта', operation: 'Отправление письма' });
  push('routeErrors', { route: '/mail', errors });
}
