/*
 * Places the container table above a row of two buttons. Cancel closes the tab. The table already
 * loads its list on appearing, so accept only repeats the load, and the tab stays open.
 */
import { loadContainers } from '../../../store/certificates/keyContainers';
import { useAppDispatch } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { DialogButtonRow } from '../../common/dialogs/DialogButtonRow';
import { useTabRoute } from '../../shell/tabPlace';
import { KeyContainersTable } from './KeyContainersTable';

export function KeyContainersPage() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  return (
    <>
      <KeyContainersTable />
      <DialogButtonRow
        cancelAction={() => dispatch(userActions.closeTab(route))}
        acceptTitle="Обновить"
        acceptAction={() => void dispatch(loadContainers(route))}
      />
    </>
  );
}
