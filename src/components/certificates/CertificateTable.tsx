/*
 * Shows the rows of the section chosen in the store, and decides what opening a row does.
 * `useSectionList` supplies the rows and columns to the common table, and the section also picks
 * the placeholder for an empty list.
 */
import { viewCertificate } from '../../store/certificates/exportCertificate';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { selectHasCertificateViewer } from '../../store/user/selectors';
import { userActions } from '../../store/user/userSlice';
import type { PkiItem } from '../../types/pkiItem';
import { DataTable } from '../common/table/DataTable';
import { EmptyTabPlaceholder } from '../shell/EmptyTabPlaceholder';
import { useTabRoute } from '../shell/tabPlace';
import { CERTIFICATE_COLUMNS } from './certificateColumns';
import { useSectionList } from './useSectionList';

/**
 * Sections not named here, such as "CRL", fall back to "certificates".
 */
const PLACEHOLDERS: Readonly<Record<string, string>> = { MyAll: 'myCertificates', Request: 'requests' };

/** The certificates of the chosen section. */
export function CertificateTable() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  // Also serves as the table's React key, so changing the section builds a new table instead of
  // carrying over the state of the old one.
  const section = useAppSelector(({ certificate }) => certificate.menuChoosed);
  const hasViewer = useAppSelector(selectHasCertificateViewer);
  // With a certificate viewer the certificate is opened there; without one, the right panel is
  // shown.
  const open = (certificate: PkiItem): void =>
    void dispatch(hasViewer ? viewCertificate(route, certificate) : userActions.setShowRightPanel(true));
  return (
    <DataTable
      key={section}
      name="certificates"
      label="Сертификаты"
      {...useSectionList(CERTIFICATE_COLUMNS)}
      onOpen={open}
      empty={<EmptyTabPlaceholder tab={PLACEHOLDERS[section] ?? 'certificates'} />}
    />
  );
}
