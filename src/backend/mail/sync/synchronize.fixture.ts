import { openStores } from '../../openStores';
import { synchronizeAllMailAccounts } from './synchronizeAllMailAccounts';

/** Brings all accounts up to date, fast and in full by turns: so many times, or until it is killed. */
const runs = Number(process.argv[2]);
openStores('worker');
for (let run = 1; run <= runs; run++) {
  const results = await synchronizeAllMailAccounts(run % 2 === 1);
  process.send!({ suberrors: results.flatMap(({ result }) => result.suberrors) });
}
process.exit();
