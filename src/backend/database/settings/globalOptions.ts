import type { GlobalOption } from '../../../constants';
import type { Store } from '../Store';
import { readParam, writeParam } from './userParams';

/**
 * Rejects if the value cannot be read. False would turn off `strictZodeForMail` or `strictZodeForApi`, and connections would
 * accept cipher suites that the user has excluded.
 */
export const getGlobalOption = async (store: Store, name: GlobalOption): Promise<boolean> =>
  readParam(store, name, true) === '1';

export const setGlobalOption = async (store: Store, name: GlobalOption, value: boolean): Promise<void> =>
  writeParam(store, name, value ? '1' : '0');

/** On by default, unlike the other options. */
export const checksMailServerCertificate = (store: Store): boolean =>
  readParam(store, 'checkMailServerCertificate', true) !== '0';
