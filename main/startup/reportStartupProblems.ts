/*
 * Gathers problems from several independent sources and passes them through one local function,
 * `tell`, to the page, all labelled with the same service and operation. The key file, the
 * undelivered records and the interrupted sends are checked in separate `try` blocks, so an
 * exception in one is itself shown and the later checks still run. Recovered results come from a
 * promise that nobody waits for, so they can appear after the rest.
 */
import { hasProviderVanished } from '../../src/backend/crypto/provider';
import { findKeyTrouble } from '../../src/backend/dataFolder';
import { failure } from '../../src/backend/failure';
import { reportInterruptedSends } from '../../src/backend/mail/sending/reportInterruptedSends';
import { reportEverywhere } from '../../src/backend/report';
import { dataBase } from '../../src/backend/singletons';
import { recoverResults } from '../../src/backend/webApi/commands/signAndEncrypt/resultBackups';
import { PATH_TO_SECRET_KEY, PROVIDER_DIR } from '../../src/constants/paths';
import { APP_WITH_MAIL } from '../../src/constants/build';
import { SECTION } from '../../src/constants/sections';
import type { Application } from '../Application';

/**
 * Indexed by what `findKeyTrouble` returns, so each kind of trouble needs a title here.
 */
const KEY_TITLES = {
  missing: 'Нет файла secret.key: сохранённые пароли и закрытые ключи не открываются',
  wrong: 'Файл secret.key не подходит: сохранённые пароли или закрытые ключи не открываются',
} as const;

let isReported = false;

/**
 * Shows the user what went wrong before or during this start. Does nothing if the page is reloaded, because they have seen it.
 */
export function reportStartupProblems({ router }: Application): void {
  // The flag is set before the checks, so a second call returns at once even while
  // `recoverResults` is still pending.
  if (isReported) return;
  isReported = true;
  const about = { service: SECTION.program, operation: 'Запуск' };
  const tell = (error: unknown) => reportEverywhere(router.pushToPage, error, about);
  if (hasProviderVanished) {
    const title = 'Папка с сертификатами и закрытыми ключами пропала, вместо неё создана пустая';
    const text = `Закройте программу и верните папку из резервной копии: ${PROVIDER_DIR}`;
    tell(failure({ title, text }));
  }
  try {
    const trouble = findKeyTrouble();
    const advice =
      'Если копии нет, введите пароли ещё раз, ключи импортируйте из их файлов .pfx, а вместо остальных запросите новые сертификаты';
    const text = `Закройте программу и верните файл из резервной копии: ${PATH_TO_SECRET_KEY}. ${advice}`;
    if (trouble) tell(failure({ title: KEY_TITLES[trouble], text }));
  } catch (error) {
    tell(error);
  }
  // Each record is told separately, so the user gets one report per record.
  try {
    for (const record of dataBase.takeUndelivered()) tell(failure(record));
  } catch (error) {
    tell(error);
  }
  void recoverResults().then((records) => records.forEach(tell));
  try {
    if (APP_WITH_MAIL) reportInterruptedSends(router.pushToPage, true);
  } catch (error) {
    tell(error);
  }
}
