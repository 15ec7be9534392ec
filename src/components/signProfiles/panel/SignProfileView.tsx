/*
 * Shows the details of a profile as tabs, or an invitation to fill it in if it has no operation.
 */
import { FileCog } from 'lucide-react';
import { type ReactNode, useId, useState } from 'react';
import type { SignProfile } from '../../../types/signProfile';
import { EmptyList } from '../../common/panels/EmptyList';
import { PanelBody } from '../../common/layout';
import { LinkButton } from '../../common/actions/LinkButton';
import { PageTabs } from '../../common/panels/PageTabs';
import { TabPanel } from '../../common/panels/TabPanel';
import { EncryptionCertificatesView } from './EncryptionCertificatesView';
import { ProfileOperationsView } from './ProfileOperationsView';
import { SignParamsView } from './SignParamsView';

interface SignProfileViewProps {
  readonly profile: SignProfile;
  readonly openEditProfile: () => void;
}

export function SignProfileView({ profile, openEditProfile }: SignProfileViewProps) {
  const { operationSign, operationArchiving, operationEncryption } = profile;
  const row = useId();
  // Hooks have to run in the same order on every render, so this state must stay above the early
  // return below. It holds a position in `pages`, not the name of a page.
  const [page, setPage] = useState(0);
  if (!operationSign && !operationArchiving && !operationEncryption) {
    return (
      <EmptyList icon={FileCog} text="Параметры не указаны">
        <LinkButton onClick={openEditProfile}>Заполнить профиль</LinkButton>
      </EmptyList>
    );
  }
  // Positions depend on the operations. With signing and encryption, page 1 is signing and page 2
  // encryption, but with encryption alone page 1 is encryption. Archiving adds no page of its own.
  const pages: readonly (readonly [string, ReactNode])[] = [
    ['Операции', <ProfileOperationsView key="operations" profile={profile} />],
    ...(operationSign ? [['Подпись', <SignParamsView key="sign" profile={profile} />] as const] : []),
    ...(operationEncryption
      ? [['Шифрование', <EncryptionCertificatesView key="encryption" profile={profile} />] as const]
      : []),
  ];
  // If an operation is removed while its page is open, the position may lie past the end, and the
  // optional access then renders an empty panel instead of failing.
  return (
    <>
      <PageTabs {...{ row }} titles={pages.map(([title]) => title)} value={page} onChange={setPage} />
      <TabPanel as={PanelBody} {...{ row }} index={page}>
        {pages[page]?.[1]}
      </TabPanel>
    </>
  );
}
