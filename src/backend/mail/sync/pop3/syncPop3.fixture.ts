import { openStores } from '../../../openStores';
import { dataBase } from '../../../singletons';
import { fetchMailWithPop3 } from './fetchMailWithPop3';

/** Syncs a POP3 account again and again until it is killed. */
const [accountId, inbox] = process.argv.slice(2).map(Number) as [number, number];
openStores('worker');
for (let isFast = true; ; isFast = !isFast) {
  await fetchMailWithPop3(dataBase.getMailAccount(accountId), inbox, isFast, {});
  process.send!('up to date');
}
