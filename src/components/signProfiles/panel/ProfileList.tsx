import { FileText, Settings2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { shortDate } from '../../../shared/dates';
import { isPast } from '../../../shared/isPast';
import { nameOfProfile } from '../../../store/signProfiles/nameOfProfile';
import type { SignProfile } from '../../../types/signProfile';
import { AppIconButton } from '../../common/AppIconButton';
import { CutText } from '../../common/CutText';
import { PanelEntry, PanelList } from '../../common/PanelList';

interface ProfileListProps {
  readonly profiles: Readonly<Record<string, SignProfile>>;
  readonly chosen: string;
  readonly choose: (id: string) => void;
  readonly showDetails: (id: string) => void;
  /** Further entries, below the profiles. */
  readonly children: ReactNode;
}

export const ProfileList = ({ profiles, chosen, choose, showDetails, children }: ProfileListProps) => (
  <PanelList>
    {Object.entries(profiles).map(([id, profile]) => {
      const certificate = profile.selectedCertificateOfSign;
      const name = nameOfProfile(id, profile);
      return (
        <PanelEntry
          key={id}
          icon={FileText}
          title={name}
          isChosen={id === chosen}
          choose={() => choose(id)}
          notes={
            certificate?.id && (
              <>
                <CutText className="note">{certificate.issuerFriendlyName}</CutText>
                <CutText className="note">
                  Сертификат годен до{' '}
                  <span
                    className={certificate.notAfter && isPast(certificate.notAfter) ? 'broken' : undefined}
                  >
                    {shortDate(certificate.notAfter)} г.
                  </span>
                </CutText>
              </>
            )
          }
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
