import { configureProvider, utils } from '../../platform/crypto';
import { PROVIDER_DIR } from '../constants/paths';
import { DataBase } from './database';
import { openBytes, sealBytes } from './secrets';

/** What every process has of its own, made once when this module is first loaded. */

/** Only the main process creates and migrates the file; workers are its children and have a channel to it. */
export const dataBase = new DataBase({ role: process.send ? 'worker' : 'main' });

configureProvider({ folder: PROVIDER_DIR, seal: sealBytes, open: openBytes });

export const isCspAvailable: boolean = utils.Csp.isZode2012_256CSPAvailable();

/** Whether CAdES signatures and time stamps can be made. */
export const cadesEnabled: boolean = isCspAvailable && new utils.ModuleInfo().cadesEnabled;
