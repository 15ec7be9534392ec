import type { ErrorMsg } from '../../../../types/errors';
import { dataBase } from '../../../singletons';

/** Puts all new letters into their conversations; gives the failures. */
export const joinConversations = async (): Promise<ErrorMsg[]> =>
  (await dataBase.buildThreads()).flatMap(({ suberrors }) => suberrors);
