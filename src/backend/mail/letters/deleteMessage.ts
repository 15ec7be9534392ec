import { notYet } from '../notYet';
import type { ServerSessions } from '../server/ServerSessions';

/** Deletes a letter for ever: on its server, then in the store. False when its server would not let it go. */
export const deleteMessage = (_sessions: ServerSessions, _previewId: number): Promise<boolean> =>
  notYet('deleteMessage');
