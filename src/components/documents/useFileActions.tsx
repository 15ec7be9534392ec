/*
 * Supplies what the file toolbars have in common: which files the buttons act on, the state of the
 * checkbox for all files, and the actions to open, reveal and send. Ticks and selection are read
 * from the store by the route of the tab, so toolbars of different tabs do not mix. A toolbar
 * first calls `useChosenFiles` and passes the result to `useFileActions`, which derives both the
 * enabled state and the target of each action from it.
 */
import { ExternalLink, FolderSearch, Send } from 'lucide-react';
import { chosenRows } from '../../store/chosenRows';
import { checkAttachmentsAvailability, replaceAttachmentsByCopies } from '../../store/documents/attachments';
import { documentsActions } from '../../store/documents/documentsSlice';
import type { ShownDocuments } from '../../store/documents/lists';
import { openDocument } from '../../store/documents/openDocument';
import { type documentsOf, revalidateFiles } from '../../store/documents/revalidateFiles';
import { composeWithFiles } from '../../store/mail/drafts/beginLetter';
import { viewFileInFolder } from '../../store/requests/viewFileInFolder';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { notifyFailure } from '../../store/user/notifyFailure';
import { withFailureNotice } from '../../store/user/withFailureNotice';
import type { DocumentFileEntry } from '../../types/documents';
import type { MenuAction } from '../common/actions/ActionMenu';
import type { TickAllProps } from '../common/actions/TickAll';
import { useTabRoute } from '../shell/tabPlace';

/** Returns the files that toolbar buttons act on: the ticked ones or, if there are none, the selected one. */
export function useChosenFiles({ docs }: ShownDocuments): readonly DocumentFileEntry[] {
  const route = useTabRoute();
  const ticked = useAppSelector(({ documents }) => documents.idsOfCheckedDocuments[route]);
  const selectedId = useAppSelector(({ documents }) => documents.selectedDocumentId[route]);
  // Both the ticks and the selected id may be missing for a route, so the result can be empty.
  // Callers must handle that, as the actions below do through `disabled`.
  return chosenRows(docs, ticked, selectedId);
}

/** Returns the props of the checkbox that ticks all files of the tab. */
export function useTickAll({ ids }: ShownDocuments): TickAllProps {
  const dispatch = useAppDispatch();
  const fullRoute = useTabRoute();
  const ticked = useAppSelector(({ documents }) => documents.idsOfCheckedDocuments[fullRoute]);
  return {
    count: ticked?.length ?? 0,
    of: ids.length,
    // Ticking passes the ids of all shown files, and unticking passes an empty list through the
    // same action.
    onChange: (isTicked) =>
      dispatch(documentsActions.addToListOfCheckedDocuments({ fullRoute, fileId: isTicked ? ids : [] })),
  };
}

/** A detached signature without its document has nothing to open. */
const canBeOpened = ({ signProps: [first] = [] }: DocumentFileEntry): boolean =>
  !first?.isDetached || first.originalFile !== undefined;

/** Returns the toolbar buttons that all lists of files share. */
export function useFileActions(
  chosen: readonly DocumentFileEntry[],
  /** Returns further files to send along, such as the documents of detached signatures. */
  companions?: typeof documentsOf,
) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // Set only if exactly one file is chosen. With two ticked files it is undefined, which disables
  // opening and revealing but not sending.
  const only = chosen.length === 1 ? chosen[0] : undefined;
  const open: MenuAction = {
    text: 'Открыть',
    icon: <ExternalLink size={18} />,
    disabled: !only || !canBeOpened(only),
    // `only!` relies on `disabled` above: the action must not be called unless exactly one file is
    // chosen.
    action: () => dispatch(openDocument(route, only!)),
  };
  const reveal: MenuAction = {
    text: 'Показать в папке',
    icon: <FolderSearch size={18} />,
    disabled: !only,
    action: () => dispatch(viewFileInFolder(only!.path)),
  };
  const send: MenuAction = {
    text: 'Отправить',
    icon: <Send size={18} />,
    disabled: chosen.length === 0,
    // `sendChosen` is defined further down, which works because it is read only when the button is
    // pressed.
    action: () => void dispatch(withFailureNotice(route, sendChosen)),
  };
  // The steps narrow the list one after another. If three files are chosen and one is not found,
  // the failure is reported and the other two go on to revalidation, which may drop more.
  const sendChosen = async (): Promise<void> => {
    const { found, failures } = await checkAttachmentsAvailability(chosen);
    dispatch(notifyFailure(route, failures));
    const files = await dispatch(revalidateFiles(route, found, 'не отправлен'));
    // Companions are looked up from `files`, not from the copies made in the next step. Without a
    // `companions` function the list is empty.
    const documents = (await companions?.(files)) ?? [];
    const own = await dispatch(replaceAttachmentsByCopies(files));
    // If no chosen file is left, no letter is begun, and the user has only the notices. Otherwise
    // the copies come first and the companions after them.
    if (files.length > 0) dispatch(composeWithFiles(route, [...own, ...documents]));
  };
  return { open, reveal, send };
}
