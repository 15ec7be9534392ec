import type { Autosynchronizer } from '../Autosynchronizer';
import { CadrDavAutoSynchronizer } from '../contacts/cardDav/CadrDavAutoSynchronizer';
import { LdapProfilesAutoSynchronizer } from '../contacts/ldap/LdapProfilesAutoSynchronizer';
import { LetterIndexer } from '../database/search/LetterIndexer';
import { Mailer } from '../mail/mailings/Mailer';
import { MailAutoSynchronizer } from '../mail/sync/MailAutoSynchronizer';
import { dataBase } from '../singletons';

/** What runs by itself in each worker. An area that has periodic work adds its jobs here. */
export const backendJobs = (): Pick<Autosynchronizer, 'Shutdown'>[] => [
  new LetterIndexer(dataBase),
  new CadrDavAutoSynchronizer(),
  new LdapProfilesAutoSynchronizer(),
  new MailAutoSynchronizer({ fastSync: true, syncGap: 20_000, startupSyncDelay: 10_000 }),
  new MailAutoSynchronizer({ fastSync: false, syncGap: 120_000, startupSyncDelay: 15_000 }),
];

export const mailerJobs = (): Mailer[] => [new Mailer(180_000, 20_000)];
