import type { SpecialFolderInfo } from '../../../types/mailFolder';
import type { ConnectionTestResult } from '../../../types/mailResults';

export type SpecialFolders = Readonly<Record<string, SpecialFolderInfo>>;

type Tested = Pick<ConnectionTestResult, 'defaultFolders' | 'capabilityCreateSpecialUse'>;

/** Returns the special folders for a new account: all of them, on the server if it has them or can create them. */
export const foldersOfServer = ({ defaultFolders, capabilityCreateSpecialUse }: Tested): SpecialFolders =>
  Object.fromEntries(
    Object.entries(defaultFolders).map(([key, folder]) => [
      key,
      { ...folder, location: folder.enabled || capabilityCreateSpecialUse ? 'server' : 'local' },
    ]),
  );

/**
 * Updates the special folders after a connection test, but keeps what the user has chosen. If the server has lost a chosen
 * folder, `changed` makes the program create it there again.
 */
export const refreshedFolders = (known: SpecialFolders, { defaultFolders }: Tested): SpecialFolders =>
  Object.fromEntries(
    Object.entries(defaultFolders).map(([key, found]) => {
      const { enabled } = found;
      const folder = known[key];
      if (!folder) return [key, { ...found, required: enabled, location: enabled ? 'server' : 'local' }];
      const isAsKnown = folder.location === 'local' || folder.enabled === enabled;
      return [key, isAsKnown ? folder : { ...folder, enabled, changed: folder.required }];
    }),
  );

/** Returns the keys of the folders that the user has switched off. */
export const droppedFolders = (before: SpecialFolders, now: SpecialFolders): readonly string[] =>
  Object.keys(now).filter((key) => before[key]?.required && !now[key]!.required);

export const hasChanged = (before: SpecialFolders, now: SpecialFolders): boolean =>
  Object.keys(now).some(
    (key) => before[key]?.required !== now[key]!.required || before[key].location !== now[key]!.location,
  );
