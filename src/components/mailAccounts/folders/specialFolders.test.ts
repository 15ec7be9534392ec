/*
 * Checks how `refreshedFolders` merges a user's choices with the folders found by a new connection
 * test.
 */
import { expect, it } from 'vitest';
import type { SpecialFolderInfo } from '../../../types/mailFolder';
import { refreshedFolders } from './specialFolders';

const aFolder = (name: string, changes: Partial<SpecialFolderInfo> = {}): SpecialFolderInfo => ({
  ...{ flag: 1, name, required: true, enabled: true, changed: false, location: 'server' },
  ...changes,
});

it('keeps the chosen folders when the server is asked again, and has those made that it has lost', () => {
  // Junk and Drafts are local, so the answer of the server must not alter them.
  const known = {
    Sent: aFolder('Sent'),
    Trash: aFolder('Trash'),
    Junk: aFolder('Junk', { required: false, enabled: false, location: 'local' }),
    Drafts: aFolder('Drafts', { location: 'local' }),
  };
  const defaultFolders = {
    Sent: aFolder('Sent'),
    Trash: aFolder('Trash', { enabled: false }),
    Junk: aFolder('Junk', { enabled: false }),
    Drafts: aFolder('Drafts', { enabled: false }),
    Archive: aFolder('Archive', { enabled: false }),
  };
  // Trash was on the server and is now missing, so it is marked as changed. Archive is unknown to
  // the account and stays off and local, although the server could create it.
  expect(refreshedFolders(known, { defaultFolders, capabilityCreateSpecialUse: true })).toEqual({
    ...known,
    Trash: aFolder('Trash', { enabled: false, changed: true }),
    Archive: aFolder('Archive', { required: false, enabled: false, location: 'local' }),
  });
});
