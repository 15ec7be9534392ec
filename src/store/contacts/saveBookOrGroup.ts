import { SECTION } from '../../constants/sections';
import { timestampOf } from '../../shared/text/timestampOf';
import type { ErrorMsg } from '../../types/errors';
import {
  requestCreateNewAddressBook,
  requestCreateNewContactsGroup,
  requestEditAddressBook,
  requestEditContactsGroup,
} from '../requests/addressBooks';
import type { AppThunk } from '../state';
import { notifyFailure } from '../user/notifyFailure';
import { reloadLocalGroups } from './loadContacts';

/** A local address book or group to edit, or a new one if there is no `id`. */
export type BookTask =
  | { readonly kind: 'book'; readonly id?: number }
  | { readonly kind: 'group'; readonly id?: number; readonly parentId: number };

interface NamedTask {
  readonly kind: BookTask['kind'];
  readonly id?: number;
  readonly name: string;
  /** Address book or group that contains the group. Not used for address books. */
  readonly parentId: number;
}

async function send({ kind, id, name, parentId }: NamedTask): Promise<void> {
  if (id === undefined) {
    await (kind === 'book'
      ? requestCreateNewAddressBook(name)
      : requestCreateNewContactsGroup(name, parentId));
    return;
  }
  const isWritten = await (kind === 'book'
    ? requestEditAddressBook(name, id)
    : requestEditContactsGroup(name, id, parentId));
  if (isWritten) return;
  const refused: ErrorMsg = {
    title: `Не удалось отредактировать ${kind === 'book' ? 'адресную книгу' : 'группу контактов'}`,
    text: '',
    service: SECTION.contacts,
    operation: 'Сохранение в базу данных',
    timestamp: timestampOf(),
  };
  throw [refused];
}

/** Saves an address book or group. Returns false on failure, and shows the error in the tab `route`. */
export const saveBookOrGroup =
  (route: string, task: NamedTask): AppThunk<Promise<boolean>> =>
  async (dispatch) => {
    try {
      await send(task);
    } catch (error) {
      dispatch(notifyFailure(route, error));
      return false;
    }
    await dispatch(reloadLocalGroups());
    return true;
  };
