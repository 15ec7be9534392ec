import { DataBase } from './database';

/** What every process has of its own, made once when this module is first loaded. */

/** Only the main process creates and migrates the file; workers are its children and have a channel to it. */
export const dataBase = new DataBase({ role: process.send ? 'worker' : 'main' });

export { cadesEnabled, isCspAvailable } from './crypto/provider';
