import { SyncOrder } from '../../../constants/addressBooks';
import { SECTION } from '../../../constants/sections';
import type { CardDavAccount, CardDavSyncResult } from '../../../types/contacts';
import { Autosynchronizer } from '../../Autosynchronizer';
import { sendMessageToRenderer } from '../../channel/workerMessages';
import { report } from '../../report';
import { dataBase } from '../../singletons';
import { synchronizeFromCardDav } from './synchronizeFromCardDav';

const GAP_MS = 300_000;
const FIRST_RUN_MS = 3000;

/** Downloads the contacts of the accounts that are due, and sends the results to the window. */
export class CadrDavAutoSynchronizer extends Autosynchronizer {
  /** Accounts whose last download failed. The user sees only the first failure of an account; the journal has all. */
  private readonly failing = new Set<number>();

  constructor() {
    super(GAP_MS, FIRST_RUN_MS);
    this.syncCallbackAsync = () => this.syncAllCardDavAddresBooks();
  }

  override logCatchedError(error: unknown): void {
    const about = {
      title: 'Autosynchronizer callback error',
      service: SECTION.contacts,
      operation: 'Синхронизация',
    };
    report(error, { functionName: 'Autosynchronizer.syncCallbackAsync error', ...about });
  }

  /** Downloads from all accounts at the same time, so that an unreachable server does not delay the others. */
  syncAllCardDavAddresBooks(): Promise<CardDavSyncResult[]> {
    return Promise.all(
      dataBase
        .getCardDavAccounts()
        .filter(isDue)
        .map(async (account) => {
          const result = await this.download(account);
          sendMessageToRenderer('autoSyncCardDav', [result]);
          return result;
        }),
    );
  }

  private async download(account: CardDavAccount): Promise<CardDavSyncResult> {
    try {
      const result = await synchronizeFromCardDav(account);
      dataBase.setLastUpdateTime(account.id, Date.now());
      this.failing.delete(account.id);
      return result;
    } catch (failure) {
      const error = report(failure, {
        title: `Не удалось получить контакты аккаунта ${account.name}`,
        service: SECTION.contacts,
        operation: 'Синхронизация контактов всех адресных книг',
      });
      const isNew = !this.failing.has(account.id);
      this.failing.add(account.id);
      return { status: false, changedAddressBooks: [], ...(isNew && { error }) };
    }
  }
}

const isDue = ({ syncOrder, syncPeriod, lastSyncTimestamp }: CardDavAccount): boolean => {
  const age = Date.now() - (lastSyncTimestamp ?? 0);
  // If the clock was ahead during the last download, `age` is negative. Download then too, instead of waiting until that time.
  return syncOrder !== SyncOrder.upLoad && (!syncPeriod || age >= syncPeriod || age < 0);
};
