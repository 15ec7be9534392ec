import { setTimeout as delay } from 'node:timers/promises';
import { openStores } from '../../openStores';
import { dataBase } from '../../singletons';
import { synchronizeAllMailAccounts } from './synchronizeAllMailAccounts';

/**
 * Runs a fast sync and kills itself after the given number of writes to the database, counted from the first new letter. It
 * survives if rules begin before that.
 */
let left = Number(process.argv[2]);
openStores('worker');
const { transaction, run, saveMessages, beginRules } = dataBase;
let isStoring = false;
const counted = <Given extends unknown[], Result>(write: (...given: Given) => Result) =>
  function (this: unknown, ...given: Given): Result {
    const result = write.apply(this, given);
    if (isStoring && !dataBase.isInTransaction && left-- === 0) process.kill(process.pid, 'SIGKILL');
    return result;
  };
Object.assign(dataBase, {
  transaction: counted(transaction),
  run: counted(run as (...given: unknown[]) => unknown),
  saveMessages: (...given: Parameters<typeof saveMessages>) => {
    isStoring = true;
    return saveMessages.apply(dataBase, given);
  },
  beginRules: (...given: Parameters<typeof beginRules>) => {
    isStoring = false;
    beginRules.apply(dataBase, given);
  },
});
await synchronizeAllMailAccounts(true);
// On a busy computer, the rules may take longer than the sync waits for them.
while (dataBase.rows('SELECT 1 FROM PreviewForRules').length > 0) await delay(20);
process.exit();
