import { useLayoutEffect, useState } from 'react';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { selectIsAttorneyChanged } from '../../../store/documents/powerOfAttorney';
import { type AppThunk, useAppDispatch, useAppSelector } from '../../../store/state';
import { UnsavedQuestion } from '../../common/UnsavedQuestion';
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
  const isChanged = useAppSelector((state) => isOpen && selectIsAttorneyChanged(state, route));
  const [isAsked, setIsAsked] = useState(false);
  const close = (): void => {
    setIsAsked(false);
    dispatch(closePanel());
  };

  // It belongs to the tab that has opened it, and so does its question.
  useLayoutEffect(
    () => () => {
      setIsAsked(false);
      dispatch(closePanel());
    },
    [route, dispatch],
  );

  return (
    <>
      <TopBarDrawer
        isOpen={isOpen}
        close={close}
        ask={isChanged ? () => setIsAsked(true) : undefined}
        title="Добавить доверенность"
        width={640}
      >
        <AttorneyChoice key={route} close={close} />
      </TopBarDrawer>
      <UnsavedQuestion isOpen={isAsked} close={() => setIsAsked(false)} leave={close} />
    </>
  );
}
