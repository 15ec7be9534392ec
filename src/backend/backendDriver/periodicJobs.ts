import type { Autosynchronizer } from '../Autosynchronizer';

/** What runs by itself in each worker. An area that has periodic work adds its jobs here. */
export const backendJobs = (): Autosynchronizer[] => [];

export const mailerJobs = (): Autosynchronizer[] => [];
