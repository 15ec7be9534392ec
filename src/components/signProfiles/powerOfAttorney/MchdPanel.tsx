import { useLayoutEffect } from 'react';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { useTabRoute } from '../../shell/tabPlace';
import { AttorneyChoice } from './AttorneyChoice';

const closePanel = (): AppThunk => (dispatch, getState) => {
  if (getState().documents.showMCHDPanel) dispatch(documentsActions.setShowMCHDPanel());
};

/**
 * Chooses the power of attorney of a tab, or of the profile that the tab edits. `setShowMCHDPanel` opens it.
 */
export function MchdPanel() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const isOpen = useAppSelector(({ documents }) => documents.showMCHDPanel);
  const close = (): void => void dispatch(closePanel());

  // It belongs to the tab that has opened it.
  useLayoutEffect(() => () => void dispatch(closePanel()), [route, dispatch]);

  return (
    <TopBarDrawer isOpen={isOpen} close={close} title="Добавить доверенность" width={640}>
      <AttorneyChoice key={route} close={close} />
    </TopBarDrawer>
  );
}
