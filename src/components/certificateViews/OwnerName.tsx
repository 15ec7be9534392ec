import { styled } from '@mui/material/styles';
import { ownerDetail } from '../../shared/certificates/certificateNames';
import type { PkiItem } from '../../types/pkiItem';

const Detail = styled('span')(({ theme: { palette } }) => ({ color: palette.text.secondary }));

/** Shows the owner of a certificate, with a detail that distinguishes certificates of the same name. */
export function OwnerName({ certificate }: { readonly certificate: PkiItem }) {
  const detail = ownerDetail(certificate);
  return (
    <>
      {certificate.subjectFriendlyName}
      {detail && <Detail> · {detail}</Detail>}
    </>
  );
}
