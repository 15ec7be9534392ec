import { APP_WITH_MAIL } from '../../constants/build';
import type { Area } from './area';

const modules = import.meta.glob<Area>('../*/register.{ts,tsx}', { eager: true, import: 'default' });

const OF_MAIL = /\/(mail|mailAccounts|composer)\//;

/** Other areas ask whether there is an account; the main process waits at the end until all letters are kept. */
const withoutMail = ({ slices, channels }: Area): Area => ({ slices, channels });

/** Every area of this build. A new one joins by its `register.ts`. */
export const areas: readonly Area[] = Object.entries(modules).map(([path, area]) =>
  APP_WITH_MAIL || !OF_MAIL.test(path) ? area : withoutMail(area),
);
