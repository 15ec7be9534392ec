import { APP_WITH_MAIL } from '../../constants/build';
import type { Autosynchronizer } from '../Autosynchronizer';
import { CadrDavAutoSynchronizer } from '../contacts/cardDav/CadrDavAutoSynchronizer';
import { LdapProfilesAutoSynchronizer } from '../contacts/ldap/LdapProfilesAutoSynchronizer';
import { LetterIndexer } from '../database/search/LetterIndexer';
import { MailAutoSynchronizer } from '../mail/sync/MailAutoSynchronizer';
import { dataBase } from '../singletons';

/** Creates the periodic jobs of the backend worker. Add new jobs here. */
export const backendJobs = (): Pick<Autosynchronizer, 'Shutdown'>[] => [
  ...(APP_WITH_MAIL
    ? [
        new LetterIndexer(dataBase),
        new MailAutoSynchronizer({ fastSync: true, syncGap: 20_000, startupSyncDelay: 10_000 }),
        new MailAutoSynchronizer({ fastSync: false, syncGap: 120_000, startupSyncDelay: 15_000 }),
      ]
    : []),
  new CadrDavAutoSynchronizer(),
  new LdapProfilesAutoSynchronizer(),
];
