import type { Autosynchronizer } from '../Autosynchronizer';
import { CadrDavAutoSynchronizer } from '../contacts/cardDav/CadrDavAutoSynchronizer';
import { LdapProfilesAutoSynchronizer } from '../contacts/ldap/LdapProfilesAutoSynchronizer';
import { LetterIndexer } from '../database/search/LetterIndexer';
import { dataBase } from '../singletons';

/** What runs by itself in each worker. An area that has periodic work adds its jobs here. */
export const backendJobs = (): Pick<Autosynchronizer, 'Shutdown'>[] => [
  new LetterIndexer(dataBase),
  new CadrDavAutoSynchronizer(),
  new LdapProfilesAutoSynchronizer(),
];

export const mailerJobs = (): Autosynchronizer[] => [];
