import type { ErrorMsg } from '../../../../types/errors';
import { dataBase } from '../../../singletons';

/** Adds all new letters to their conversations. Returns the errors. */
export const joinConversations = async (): Promise<ErrorMsg[]> =>
  (await dataBase.buildThreads()).flatMap(({ suberrors }) => suberrors);
