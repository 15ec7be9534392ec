import { mergeDuplicates } from '../../../store/contacts/duplicates';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import { userActions } from '../../../store/user/userSlice';
import { DialogButtonRow } from '../../common/DialogButtonRow';
import { PanelBody } from '../../common/layout';
import { EmptyTabPlaceholder } from '../../shell/EmptyTabPlaceholder';
import { useTabRoute } from '../../shell/tabPlace';
import { DuplicatesBox } from './DuplicatesBox';

/** Local contacts that share an e-mail address, to be joined into one. */
export function DuplicateContactsScreen() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const duplicates = useAppSelector(({ contacts }) => contacts.duplicates);
  const isDone = duplicates.every(({ mergedId }) => mergedId);
  const close = (): void => void dispatch(userActions.closeTab(route));
  const mergeAll = (): void => void dispatch(mergeDuplicates(duplicates.map(({ email }) => email)));
  return (
    <>
      <PanelBody sx={{ bgcolor: 'background.paper' }}>
        {duplicates.length === 0 ? (
          <EmptyTabPlaceholder tab="duplicates" />
        ) : (
          duplicates.map((group) => <DuplicatesBox key={group.email} group={group} />)
        )}
      </PanelBody>
      {isDone ? (
        <DialogButtonRow acceptTitle="Закрыть" acceptAction={close} />
      ) : (
        <DialogButtonRow
          cancelAction={close}
          acceptTitle={`Объединить все(${duplicates.length})`}
          acceptAction={mergeAll}
        />
      )}
    </>
  );
}
