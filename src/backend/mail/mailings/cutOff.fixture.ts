import { openStores } from '../../openStores';
import { dieAfter } from '../dieAfter.fixture';
import { Mailer } from './Mailer';

/** A worker that mails files and is killed as soon as it has done the named step. */
const [step = ''] = process.argv.slice(2);
openStores('worker');
dieAfter(step);
await new Mailer(1e9, 1e9).performSync();
