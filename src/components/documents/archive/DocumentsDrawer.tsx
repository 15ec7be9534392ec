/*
 * Shows the side menu of the documents page. Its first two items open a tab for signing or for
 * verifying, with the ticked documents as input. The others set `departmentToDisplay` in the
 * store, which also decides which of them is marked as selected, and each has a button that
 * reloads its own list. The item for attachments appears only once the backend has reported at
 * least one.
 */
import { Archive, FileCheck2, Paperclip, RefreshCw, Signature } from 'lucide-react';
import { useEffect, useState } from 'react';
import { APP_WITH_MAIL } from '../../../constants/build';
import { reloadLocalDocuments } from '../../../store/documents/archive';
import { openChosenFiles, reloadAttachedDocuments } from '../../../store/documents/attachments';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { selectDocumentsForAction } from '../../../store/documents/lists';
import { invokeBackend } from '../../../store/requests/invokeBackend';
import type { AppThunk } from '../../../store/state';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { SideBarListItem } from '../../common/panels/SideBarListItem';
import { useTabRoute } from '../../shell/tabPlace';

/** Switches between Archive and attachments, and opens tabs for the ticked documents. */
export function DocumentsDrawer() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const shown = useAppSelector(({ documents }) => documents.departmentToDisplay);
  const hasTicks = useAppSelector(({ documents }) => documents.idsOfSelectedLocalDocuments.length > 0);
  const chosen = useAppSelector(selectDocumentsForAction);
  const hasAttachments = useHasAttachments();
  // The chosen documents are passed on only if at least one local document is ticked. Otherwise
  // the thunk gets an empty list, whatever the selector returns.
  const openTicked = (how: 'sign' | 'verify') =>
    void dispatch(openChosenFiles(route, hasTicks ? chosen : [], how, route));
  // Takes the function that creates the thunk, not a thunk, so each click starts a new reload.
  const refresh = (reload: () => AppThunk<Promise<void>>) => (
    <AppIconButton small title="Обновить" icon={<RefreshCw />} clickAction={() => dispatch(reload())} />
  );
  return (
    <>
      <SideBarListItem
        title="Подпись и шифрование"
        icon={<Signature />}
        clickAction={() => openTicked('sign')}
      />
      <SideBarListItem
        title="Проверка и расшифрование"
        icon={<FileCheck2 />}
        clickAction={() => openTicked('verify')}
      />
      <hr />
      <SideBarListItem
        title="Архив"
        icon={<Archive />}
        selected={shown === 'documents'}
        clickAction={() => dispatch(documentsActions.setDepartmentToDisplay('documents'))}
        clearIcon={refresh(reloadLocalDocuments)}
      />
      {hasAttachments && (
        <SideBarListItem
          title="Почтовые вложения"
          icon={<Paperclip />}
          selected={shown === 'attachments'}
          clickAction={() => dispatch(documentsActions.setDepartmentToDisplay('attachments'))}
          clearIcon={refresh(reloadAttachedDocuments)}
        />
      )}
    </>
  );
}

/** Whether any letter has attachments. React runs the effect again each time the tab is shown, so the answer stays up to date. */
function useHasAttachments(): boolean {
  // Starts at 0, so the item stays hidden until the first answer. A failed request leaves the last
  // count as it is.
  const [count, setCount] = useState(0);
  useEffect(() => {
    // Without mail in the build the backend is not asked, and the count stays 0.
    if (!APP_WITH_MAIL) return;
    // The backend worker has already logged the error.
    invokeBackend('getMailAttachmentsCount').then(setCount, () => {});
  }, []);
  return count > 0;
}
