import type { Autosynchronizer } from '../Autosynchronizer';
import { LetterIndexer } from '../database/search/LetterIndexer';
import { dataBase } from '../singletons';

/** What runs by itself in each worker. An area that has periodic work adds its jobs here. */
export const backendJobs = (): Autosynchronizer[] => [new LetterIndexer(dataBase)];

export const mailerJobs = (): Autosynchronizer[] => [];
