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

/** Returns the certificate that the stamp shows: that of the signing tab, or of the profile that is being edited. */
function selectSigner({ documents, settings }: RootState, route: string): PkiItem | undefined {
  const certificate =
    routeFamily(route) === 'signProfileSettings'
      ? settings.settingsProfileDraft[tabKey(route)]?.selectedCertificateOfSign
      : documents.processProps[route]?.signCertificate;
  return objectIsEmpty(certificate) ? undefined : certificate;
}

/** Returns the stamp of the tab around this component, and a function to change it. */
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
    /** There is no stamp to preview, so its look cannot be changed. */
    isDisabled: !certificate || area.isVisible === false,
    change: (changes: Changes | ((stamp: StampAreaSettings) => Changes)): void => {
      dispatch((_dispatch, getState) => {
        // Reads the current state, because the user may have changed the stamp while choosing a file.
        const now = getState().documents.pdfCertificationArea[fullRoute] ?? NO_STAMP;
        const made = typeof changes === 'function' ? changes(now) : changes;
        dispatch(documentsActions.setPdfMarkedArea({ fullRoute, area: now.pdfMarkedArea ?? {}, ...made }));
      });
    },
  };
}
