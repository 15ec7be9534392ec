import { objectIsEmpty } from '../../../shared/objects';
import type { MarkedAreaChange } from '../../../store/documents/stamp/changes';
import { documentsActions } from '../../../store/documents/documentsSlice';
import { type RootState, useAppDispatch, useAppSelector } from '../../../store/state';
import { routeFamily, tabKey } from '../../../store/user/routes';
import type { StampAreaSettings } from '../../../types/pdfStamp';
import type { PkiItem } from '../../../types/pkiItem';
import { useTabRoute } from '../../shell/tabPlace';

type Changes = Partial<Omit<MarkedAreaChange, 'fullRoute'>>;

const NO_STAMP: StampAreaSettings = {};

/** Whose signature the stamp shows: that of a sign tab, or of the profile that is being edited. */
function selectSigner({ documents, settings }: RootState, route: string): PkiItem | undefined {
  const certificate =
    routeFamily(route) === 'signProfileSettings'
      ? settings.settingsProfileDraft[tabKey(route)]?.selectedCertificateOfSign
      : documents.processProps[route]?.signCertificate;
  return objectIsEmpty(certificate) ? undefined : certificate;
}

/** The stamp of the tab that this component stands in. */
export function useStamp() {
  const dispatch = useAppDispatch();
  const fullRoute = useTabRoute();
  const stamp = useAppSelector(({ documents }) => documents.pdfCertificationArea[fullRoute]) ?? NO_STAMP;
  const certificate = useAppSelector((state) => selectSigner(state, fullRoute));
  const area = stamp.pdfMarkedArea ?? {};
  return {
    fullRoute,
    stamp,
    area,
    certificate,
    /** There is nothing to show the look with. */
    isDisabled: !certificate || area.isVisible === false,
    change: (changes: Changes | ((stamp: StampAreaSettings) => Changes)): void => {
      dispatch((_dispatch, getState) => {
        // Whoever chooses a file can go on with the stamp meanwhile.
        const now = getState().documents.pdfCertificationArea[fullRoute] ?? NO_STAMP;
        const made = typeof changes === 'function' ? changes(now) : changes;
        dispatch(documentsActions.setPdfMarkedArea({ fullRoute, area: now.pdfMarkedArea ?? {}, ...made }));
      });
    },
  };
}
