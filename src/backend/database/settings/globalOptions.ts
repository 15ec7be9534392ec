import type { GlobalOption } from '../../../constants';
import type { Store } from '../Store';
import { readParam, writeParam } from './userParams';

/** Fails when the value cannot be read: "off" would be a wrong answer about strict connections. */
export const getGlobalOption = async (store: Store, name: GlobalOption): Promise<boolean> =>
  readParam(store, name, true) === '1';

export const setGlobalOption = async (store: Store, name: GlobalOption, value: boolean): Promise<void> =>
  writeParam(store, name, value ? '1' : '0');

/** Unlike the other options it is on until somebody switches it off. */
export const checksMailServerCertificate = (store: Store): boolean =>
  readParam(store, 'checkMailServerCertificate', true) !== '0';
