import { SECTION } from '../../../constants/sections';
import type { ErrorMsg } from '../../../types/errors';
import type { CommonPushes } from '../../../types/messages';
import { failure } from '../../failure';
import { reportAll } from '../../report';
import { dataBase } from '../../singletons';

type CutOffLetter = ReturnType<typeof dataBase.takeInterruptedSends>[number];

type Push = (name: 'routeErrors', data: CommonPushes['routeErrors']) => void;

const named = (subject: string | null): string => `Письмо "${subject || 'Без темы'}"`;

const notSent = (subject: string | null, reason: string): ErrorMsg =>
  failure({
    title: `${named(subject)} не отправлено: ${reason}`,
    text: 'Письмо лежит в черновиках. Откройте его и отправьте ещё раз',
  });

/** The addresses must not follow a colon: the window would leave them out. */
function inWords({ subject, recipients, isHandedOver, lacking }: CutOffLetter): ErrorMsg {
  if (lacking)
    return failure({
      title: `${named(subject)} ушло, но не все скрытые копии: программа прервалась раньше`,
      text: `Письмо лежит в черновиках. Скрытых копий могли не получить ${lacking}`,
    });
  if (!isHandedOver) return notSent(subject, 'программа закрылась раньше, чем его принял сервер');
  return failure({
    title: `${named(subject)} могло уйти: программа прервалась, когда его принимал сервер`,
    text: `Письмо лежит в черновиках. Прежде чем отправлять его снова, уточните у получателей, пришло ли оно (${recipients})`,
  });
}

/**
 * Warns the user about letters that a killed process was sending: they may have been sent or not. `underWay` are drafts that
 * this process is sending now. Errors of the draft `askedFor` are returned, not shown.
 */
export function reportInterruptedSends(
  push: Push,
  isStart = false,
  underWay: Iterable<number> = [],
  askedFor = 0,
): ErrorMsg[] {
  const letters = dataBase.takeInterruptedSends(isStart, underWay).filter(({ id, hasCopy, lacking }) => {
    const isDone = hasCopy && !lacking;
    // Delete the draft at once, so that the user does not send it again. If that fails, the next sync does it.
    if (isDone) dataBase.replaceDraft(id).catch((error: unknown) => console.error(error));
    return !isDone;
  });
  const recordsOf = (isMeant: (letter: CutOffLetter) => boolean) => letters.filter(isMeant).map(inWords);
  tell(
    push,
    recordsOf(({ id }) => id !== askedFor),
  );
  return recordsOf(({ id }) => id === askedFor);
}

/** Warns the user about drafts that were not sent because the page crashed first. */
export function reportUnsentDrafts(push: Push, drafts: readonly number[]): void {
  const letters = drafts.flatMap((id) => dataBase.getPreviewById(id) ?? []);
  tell(
    push,
    letters.map(({ subject }) => notSent(subject, 'окно программы закрылось из-за сбоя')),
  );
}

function tell(push: Push, records: readonly ErrorMsg[]): void {
  if (records.length === 0) return;
  const errors = reportAll(records, { service: SECTION.mail, operation: 'Отправление письма' });
  push('routeErrors', { route: '/mail', errors });
}
