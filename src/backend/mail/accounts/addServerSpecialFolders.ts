/*
 * Opens one IMAP session, asks for all the folders in it and turns the outcome into new folder
 * settings. A folder counts as created only if `createSpecialFolders` returns a path for it, which
 * is also the case if the server already had it. Refusals do not reject the promise: they make
 * `status` false and are reported together in one message, whereas connection and login errors
 * reach the caller.
 */
import { SECTION } from '../../../constants/sections';
import type { SpecialFolderInfo } from '../../../types/mailFolder';
import type { ServerFoldersResult } from '../../../types/mailResults';
import { failure } from '../../failure';
import { report } from '../../report';
import type { IncomingAccount } from '../sessions/startSession';
import { shownFolderName } from '../shownFolderName';
import { createSpecialFolders } from './createSpecialFolders';
import { inImapSession } from './inImapSession';

/**
 * Creates special folders on the server of an account that is not stored yet. Folders that the server refuses are returned as
 * disabled.
 */
export const addServerSpecialFolders = (
  account: IncomingAccount,
  specialFolders: Readonly<Record<string, SpecialFolderInfo>>,
): Promise<ServerFoldersResult> =>
  inImapSession(account, async (session) => {
    const wanted = Object.values(specialFolders);
    const { paths } = await createSpecialFolders(session, wanted);
    const refused = wanted.filter(({ name }) => !paths.has(name));
    if (refused.length > 0) reportRefused(refused.map(({ name }) => shownFolderName(name)));
    return {
      status: refused.length === 0,
      defaultFolders: Object.fromEntries(
        wanted.map((folder) => [folder.name, asCreated(folder, paths.has(folder.name))]),
      ),
      capabilityCreateSpecialUse: session.capabilityCreateSpecialUse,
    };
  });

/**
 * A refused folder becomes local and is no longer required; both outcomes clear `changed`, since
 * the request has been dealt with.
 */
const asCreated = (folder: SpecialFolderInfo, isCreated: boolean): SpecialFolderInfo => ({
  ...folder,
  changed: false,
  required: isCreated,
  enabled: isCreated,
  location: isCreated ? 'server' : 'local',
});

function reportRefused(names: readonly string[]): void {
  const what = names.length > 1 ? 'папки' : 'папку';
  report(
    failure({
      title: `Не удалось создать ${what} «${names.join('», «')}» на почтовом сервере. \nПопробуйте создать ${what} локально.`,
      text: 'addServerSpecialFolders: Ошибка при создании специальных папок',
    }),
    { service: SECTION.mail, operation: 'Создание на сервере специальных почтовых папок' },
  );
}
