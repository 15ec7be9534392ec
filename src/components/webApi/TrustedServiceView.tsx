import Tab from '@mui/material/Tab';
import Tabs from '@mui/material/Tabs';
import { useState } from 'react';
import type { TrustedServiceRecord } from '../../types/trustedService';
import { PanelBody } from '../common/layout';
import { PanelSection } from '../common/PanelSection';
import { SignCertificateView } from '../signProfiles/SignCertificateView';
import { ConnectionLine } from './ConnectionLine';
import { ResourceCertificateCard } from './ResourceCertificateCard';
import { ServiceAddress } from './ServiceAddress';
import { ServiceOptions } from './ServiceOptions';

/** What an allowed web service may do, in a panel that only tells. */
export function TrustedServiceView({ service }: { readonly service: TrustedServiceRecord }) {
  const [page, setPage] = useState(0);
  return (
    <>
      <Tabs value={page} sx={{ px: 3 }} onChange={(_event, next: number) => setPage(next)}>
        <Tab label="Параметры" />
        <Tab label="Сведения о ресурсе" />
      </Tabs>
      <PanelBody>
        {page === 0 ? (
          <>
            <PanelSection title="Общие">
              <ServiceAddress name={service.name} />
            </PanelSection>
            <SignCertificateView selectedCertificateOfSign={service.signCertificate ?? undefined} />
            <ServiceOptions service={service} Section={PanelSection} />
          </>
        ) : (
          <>
            <PanelSection title="Статус соединения">
              <ConnectionLine certificate={service.certificate} />
            </PanelSection>
            <PanelSection title="Сертификат ресурса">
              <ResourceCertificateCard service={service} />
            </PanelSection>
          </>
        )}
      </PanelBody>
    </>
  );
}
