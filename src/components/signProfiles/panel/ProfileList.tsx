import ButtonBase from '@mui/material/ButtonBase';
import { styled } from '@mui/material/styles';
import dayjs from 'dayjs';
import { Check, FileText, Settings2 } from 'lucide-react';
import { isPast } from '../../../shared/isPast';
import { nameOfProfile } from '../../../store/signProfiles/nameOfProfile';
import type { SignProfile } from '../../../types/signProfile';
import { AppIconButton } from '../../common/AppIconButton';
import { CutText } from '../../common/CutText';

const List = styled('ul')(({ theme: { look, palette, typography } }) => ({
  ...typography.body2,
  margin: 0,
  padding: 0,
  listStyle: 'none',
  '& > li': {
    display: 'flex',
    alignItems: 'center',
    paddingRight: 8,
    '&:hover': { backgroundColor: look.row.hover },
    '&.chosen': { backgroundColor: look.row.selected },
    '& > .entry': {
      ...typography.body2,
      flex: 1,
      minWidth: 0,
      justifyContent: 'flex-start',
      alignItems: 'flex-start',
      gap: 12,
      padding: '10px 8px 10px 24px',
      textAlign: 'left',
      '&.Mui-focusVisible': { outlineOffset: look.focus.offsetInside },
      '& > svg': { flexShrink: 0, marginTop: 1, color: look.icon.rest },
      '& > span': { minWidth: 0 },
    },
    '& .broken': { color: look.status.bad.textOnTint },
    '& .note': { ...typography.caption, color: palette.text.secondary },
  },
}));

interface ProfileListProps {
  readonly profiles: Readonly<Record<string, SignProfile>>;
  readonly chosen: string;
  readonly choose: (id: string) => void;
  readonly showDetails: (id: string) => void;
}

export const ProfileList = ({ profiles, chosen, choose, showDetails }: ProfileListProps) => (
  <List>
    {Object.entries(profiles).map(([id, profile]) => {
      const certificate = profile.selectedCertificateOfSign;
      const name = nameOfProfile(id, profile);
      return (
        <li key={id} className={id === chosen ? 'chosen' : undefined}>
          <ButtonBase className="entry" aria-current={id === chosen || undefined} onClick={() => choose(id)}>
            {id === chosen ? <Check size={18} aria-hidden /> : <FileText size={18} aria-hidden />}
            <span>
              <CutText>{name}</CutText>
              {certificate?.id && (
                <>
                  <CutText className="note">{certificate.issuerFriendlyName}</CutText>
                  <CutText className="note">
                    Сертификат годен до{' '}
                    <span
                      className={certificate.notAfter && isPast(certificate.notAfter) ? 'broken' : undefined}
                    >
                      {dayjs(certificate.notAfter).format('DD.MM.YYYY')} г.
                    </span>
                  </CutText>
                </>
              )}
            </span>
          </ButtonBase>
          <AppIconButton
            title="Настройки"
            name={`Настройки: ${name}`}
            icon={<Settings2 />}
            clickAction={() => showDetails(id)}
          />
        </li>
      );
    })}
  </List>
);
