import { useLayoutEffect } from 'react';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { selectIsAttorneyChanged } from '../../../store/documents/powerOfAttorney';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { TopBarDrawer } from '../../shell/topBar/TopBarDrawer';
import { useTabRoute } from '../../shell/tabPlace';
import { useUnsavedQuestion } from '../../shell/useUnsavedQuestion';
import { AttorneyChoice } from './AttorneyChoice';

const closePanel = (): AppThunk => (dispatch, getState) => {
  if (getState().documents.showMCHDPanel) dispatch(documentsActions.setShowMCHDPanel());
};

/** Panel for choosing the power of attorney of a tab, or of the profile edited in it. `setShowMCHDPanel` opens it. */
export function MchdPanel() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const isOpen = useAppSelector(({ documents }) => documents.showMCHDPanel);
  const isChanged = useAppSelector((state) => isOpen && selectIsAttorneyChanged(state, route));
  const close = (): void => void dispatch(closePanel());
  const { ask, question } = useUnsavedQuestion(isChanged, close);

  // Closes the panel, and the question about unsaved changes, when the user switches to another tab.
  useLayoutEffect(() => () => void dispatch(closePanel()), [route, dispatch]);

  return (
    <>
      <TopBarDrawer isOpen={isOpen} close={close} ask={ask} title="Добавить доверенность" width={640}>
        <AttorneyChoice key={route} close={close} />
      </TopBarDrawer>
      {question}
    </>
  );
}
