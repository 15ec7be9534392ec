import { styled } from '@mui/material/styles';
import { personOf } from '../../shared/certificateNames';
import type { PkiItem } from '../../types/pkiItem';

const Person = styled('span')(({ theme: { palette } }) => ({ color: palette.text.secondary }));

/** Whose a certificate is. Those of one firm differ only in the person who may use them. */
export function OwnerName({ certificate }: { readonly certificate: PkiItem }) {
  const person = personOf(certificate);
  return (
    <>
      {certificate.subjectFriendlyName}
      {person && <Person> · {person}</Person>}
    </>
  );
}
