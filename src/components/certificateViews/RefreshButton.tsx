/*
 * Reads all certificates again on a click, and looks busy while `isCertLoading` is set in the
 * store, whatever started that loading.
 */
import { refreshCertificates } from '../../store/certificates/loadCertificatesWithStatuses';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { RefreshIconButton } from '../common/actions/RefreshIconButton';

export function RefreshButton() {
  const dispatch = useAppDispatch();
  const isLoading = useAppSelector(({ certificate }) => certificate.isCertLoading);
  return <RefreshIconButton isBusy={isLoading} clickAction={() => dispatch(refreshCertificates())} />;
}
