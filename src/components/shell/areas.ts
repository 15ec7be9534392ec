import { APP_WITH_MAIL } from '../../constants/build';
import type { Area } from './area';

const modules = import.meta.glob<Area>('../*/register.{ts,tsx}', { eager: true, import: 'default' });

const OF_MAIL = /\/(mail|mailAccounts|composer)\//;

/**
 * A build without mail keeps the slices, because other areas read the mail accounts, and the channels, because the main process
 * waits for an answer to `programEnds` before it quits.
 */
const withoutMail = ({ slices, channels }: Area): Area => ({ slices, channels });

/** All areas of this build. A new area needs only its `register.ts`. */
export const areas: readonly Area[] = Object.entries(modules).map(([path, area]) =>
  APP_WITH_MAIL || !OF_MAIL.test(path) ? area : withoutMail(area),
);
