/*
 * Lists the profiles with their signing certificates and lets the user pick one or open its
 * details. The list holds no state of its own: the parent passes in the chosen id and both
 * callbacks, and gets back the id of the entry that was used. Each certificate note reads the
 * store by itself to get current data.
 */
import { FileText, Settings2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { shortDate } from '../../../shared/text/dates';
import { isPast } from '../../../shared/text/isPast';
import { withStatusOrImportHint } from '../../../store/certificates/withCurrentStatus';
import { nameOfProfile } from '../../../store/signProfiles/nameOfProfile';
import { useAppSelector } from '../../../store/state';
import type { PkiItem } from '../../../types/pkiItem';
import type { SignProfile } from '../../../types/signProfile';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { EllipsisText } from '../../common/text/EllipsisText';
import { PanelEntry, PanelList } from '../../common/panels/PanelList';

interface ProfileListProps {
  readonly profiles: Readonly<Record<string, SignProfile>>;
  readonly chosen: string;
  readonly choose: (id: string) => void;
  readonly showDetails: (id: string) => void;
  /** Further entries, below the profiles. */
  readonly children: ReactNode;
}

/**
 * `Object.entries` puts integer-like ids first in ascending order and the others in order of
 * insertion, so ids "10", "2" and "a" appear as 2, 10, a.
 */
export const ProfileList = ({ profiles, chosen, choose, showDetails, children }: ProfileListProps) => (
  <PanelList>
    {Object.entries(profiles).map(([id, profile]) => {
      const certificate = profile.selectedCertificateOfSign;
      // The name also goes into the accessible name of the settings button, as the buttons of all
      // entries share one title.
      const name = nameOfProfile(id, profile);
      return (
        <PanelEntry
          key={id}
          icon={FileText}
          title={name}
          isChosen={id === chosen}
          choose={() => choose(id)}
          notes={certificate?.id && <CertificateNotes certificate={certificate} />}
        >
          <AppIconButton
            title="Настройки"
            name={`Настройки: ${name}`}
            icon={<Settings2 />}
            clickAction={() => showDetails(id)}
          />
        </PanelEntry>
      );
    })}
    {children}
  </PanelList>
);

function CertificateNotes({ certificate }: { readonly certificate: PkiItem }) {
  // The profile holds a stored copy of the certificate, so the texts and the expiry date are taken
  // from what the selector returns for it.
  const known = useAppSelector((state) => withStatusOrImportHint(state, certificate));
  // The subject's name is used only if the issuer's is null or undefined. Without an end date the
  // whole validity line is left out.
  const { issuerFriendlyName, subjectFriendlyName, notAfter } = known;
  return (
    <>
      <EllipsisText className="note">{issuerFriendlyName ?? subjectFriendlyName}</EllipsisText>
      {notAfter && (
        <EllipsisText className="note">
          Сертификат годен до{' '}
          <span className={isPast(notAfter) ? 'broken' : undefined}>{shortDate(notAfter)} г.</span>
        </EllipsisText>
      )}
    </>
  );
}
