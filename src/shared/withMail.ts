import { APP_WITH_MAIL } from '../constants/build';

/** Entries of a list that a build without mail leaves out: `[save, ...withMail(send), print]`. */
export const withMail = <T>(...entries: readonly T[]): readonly T[] => (APP_WITH_MAIL ? entries : []);
