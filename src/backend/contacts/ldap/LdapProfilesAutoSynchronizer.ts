import { SyncFailed } from '../../../constants/addressBooks';
import { SECTION } from '../../../constants/sections';
import type { LdapProfile, LdapSyncRunResult } from '../../../types/contacts';
import type { ErrorMsg } from '../../../types/errors';
import { Autosynchronizer } from '../../Autosynchronizer';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { failure } from '../../failure';
import { logger } from '../../journal';
import { report, reportEverywhere } from '../../report';
import { dataBase } from '../../singletons';
import { parseIntOrZero } from './parseIntOrZero';

const service = SECTION.contacts;
const RUN = { service, operation: 'Синхронизация контактов LDAP' };

/** Pause between runs if no directory updates automatically, and before retries. */
const IDLE_GAP_MS = 180_000;
const OVERDUE_GAP_MS = 500;

/**
 * Ids of the profiles whose login was rejected. They are not retried early, because many servers lock the account after several
 * attempts.
 */
const rejectedLogins = new Set<number>();

/** Seconds until the next automatic update; 0 or less if it is due. */
function secondsLeft({ id, lastUpdate, catalogAutoUpdate, syncFailed }: LdapProfile): number {
  const age = Math.floor(Date.now() / 1000) - parseIntOrZero(lastUpdate);
  const period = parseIntOrZero(catalogAutoUpdate) * 60;
  // Retry soon, because the server may have been unreachable for a moment only, and the period may be a day.
  const isTriedSoon = syncFailed === SyncFailed.yes && !rejectedLogins.has(id);
  // If the clock was ahead during the last update, `age` is negative. Update at once then, instead of waiting until that time.
  return age < 0 ? 0 : (isTriedSoon ? Math.min(period, IDLE_GAP_MS / 1000) : period) - age;
}

const isAutomatic = ({ catalogAutoUpdate }: LdapProfile): boolean => parseIntOrZero(catalogAutoUpdate) !== 0;

/** Milliseconds until the next run. */
export function calculateNearestUpdate(): number {
  const left = dataBase.getAllLdapProfiles().filter(isAutomatic).map(secondsLeft);
  if (left.length === 0) return IDLE_GAP_MS;
  return Math.max(Math.min(...left) * 1000, OVERDUE_GAP_MS);
}

/**
 * Updates the directories that are due. With `isForced`, updates all automatic ones, and others whose last download failed or was
 * interrupted.
 */
export async function synchronizeAllLdapProfiles(
  isForced: boolean,
): Promise<{ result: LdapSyncRunResult; logInfo: ErrorMsg }> {
  const due = dataBase
    .getAllLdapProfiles()
    .filter((profile) =>
      isAutomatic(profile) ? isForced || secondsLeft(profile) <= 0 : isForced && profile.syncFailed,
    );
  const outcomes = await Promise.allSettled(
    due.map(async (profile) => (await import('./synchronizeWithLdap')).synchronizeWithLdap(profile)),
  );
  const fails: number[] = [];
  const success: number[] = [];
  const lines: string[] = [];
  for (const [index, outcome] of outcomes.entries()) {
    const { id, name } = due[index]!;
    if (outcome.status === 'rejected') {
      fails.push(id);
      if ((await import('./Directory')).isRefusedLogin(outcome.reason)) rejectedLogins.add(id);
      else rejectedLogins.delete(id);
      report(outcome.reason, { title: `Не удалось обновить каталог ${name}`, ...RUN });
    } else {
      success.push(id);
      rejectedLogins.delete(id);
      lines.push(`\t ${name}: recieved - ${outcome.value}`);
    }
  }
  return {
    result: {
      status: success.length > 0,
      ...(fails.length > 0 && { accountSyncFails: fails }),
      ...(success.length > 0 && { accountSyncSuccess: success }),
    },
    logInfo: failure({
      title: 'Синхронизация LDAP профилей',
      text: `Синхронизация была проведена для: ${lines.join(',')}`,
    }),
  };
}

/**
 * Keeps the local copies of the directories up to date. The first run updates all automatic ones, and others whose last download
 * failed or was interrupted. Later runs update only those that are due.
 */
export class LdapProfilesAutoSynchronizer extends Autosynchronizer {
  private isForced = true;

  constructor() {
    super(calculateNearestUpdate());
    this.syncCallbackAsync = () => this.update();
  }

  override logCatchedError(error: unknown): void {
    const about = {
      title: 'LdapProfilesAutoSynchronizer callback error',
      service,
      operation: 'Синхронизация',
    };
    report(error, { functionName: 'LdapProfilesAutoSynchronizer.syncCallbackAsync error', ...about });
  }

  private async update(): Promise<void> {
    try {
      const { result, logInfo } = await synchronizeAllLdapProfiles(this.isForced);
      this.isForced = false;
      if (result.status) logger.info({ ...logInfo, ...RUN });
      this.setSyncGapVal(calculateNearestUpdate());
      sendMessageToRenderer('autoSyncLdap', result);
    } catch (error) {
      this.setSyncGapVal(IDLE_GAP_MS);
      const title = 'Ошибка при синхронизации всех LDAP профилей';
      reportEverywhere(sendMessageToRenderer, error, { title, ...RUN });
    }
  }
}
