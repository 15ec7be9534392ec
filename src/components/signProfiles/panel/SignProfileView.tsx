import Tab from '@mui/material/Tab';
import Tabs from '@mui/material/Tabs';
import { FileCog } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { SignProfile } from '../../../types/signProfile';
import { EmptyList } from '../../common/EmptyList';
import { PanelBody } from '../../common/layout';
import { LinkButton } from '../../common/LinkButton';
import { EncryptionCertificatesView } from './EncryptionCertificatesView';
import { ProfileOperationsView } from './ProfileOperationsView';
import { SignParamsView } from './SignParamsView';

interface SignProfileViewProps {
  readonly profile: SignProfile;
  readonly openEditProfile: () => void;
}

/** What a stored profile says. */
export function SignProfileView({ profile, openEditProfile }: SignProfileViewProps) {
  const { operationSign, operationArchiving, operationEncryption } = profile;
  const [page, setPage] = useState(0);
  if (!operationSign && !operationArchiving && !operationEncryption) {
    return (
      <EmptyList icon={FileCog} text="Параметры не указаны">
        <LinkButton onClick={openEditProfile}>Заполнить профиль</LinkButton>
      </EmptyList>
    );
  }
  const pages: readonly (readonly [string, ReactNode])[] = [
    ['Операции', <ProfileOperationsView key="operations" profile={profile} />],
    ...(operationSign ? [['Подпись', <SignParamsView key="sign" profile={profile} />] as const] : []),
    ...(operationEncryption
      ? [['Шифрование', <EncryptionCertificatesView key="encryption" profile={profile} />] as const]
      : []),
  ];
  return (
    <>
      <Tabs value={page} sx={{ px: 3 }} onChange={(_event, next: number) => setPage(next)}>
        {pages.map(([label]) => (
          <Tab key={label} label={label} />
        ))}
      </Tabs>
      <PanelBody>{pages[page]?.[1]}</PanelBody>
    </>
  );
}
