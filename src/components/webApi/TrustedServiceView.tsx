/*
 * Shows the settings of an allowed web service on two pages, one for its parameters and one for
 * its connection and server certificate. Everything displayed comes from `service`, and only the
 * page number is kept here. Leaving out `change` is what disables the switches in ServiceOptions,
 * so passing it would make them editable. The certificate card likewise gets no `onOpen`, so
 * issuers have no handler here.
 */
import { useId, useState } from 'react';
import type { TrustedServiceRecord } from '../../types/trustedService';
import { PanelBody } from '../common/layout';
import { PageTabs } from '../common/panels/PageTabs';
import { PanelSection } from '../common/panels/PanelSection';
import { TabPanel } from '../common/panels/TabPanel';
import { SignCertificateView } from '../signProfiles/SignCertificateView';
import { ConnectionSecurityStatus } from './ConnectionSecurityStatus';
import { ResourceCertificateCard } from './ResourceCertificateCard';
import { ServiceAddress } from './ServiceAddress';
import { ServiceOptions } from './ServiceOptions';

/** Read-only panel with the permissions of an allowed web service. */
export function TrustedServiceView({ service }: { readonly service: TrustedServiceRecord }) {
  const row = useId();
  // Kept when another `service` is passed to the mounted panel, so the user stays on the same page
  // while moving between services.
  const [page, setPage] = useState(0);
  return (
    <>
      <PageTabs {...{ row }} titles={['Параметры', 'Сведения о ресурсе']} value={page} onChange={setPage} />
      <TabPanel as={PanelBody} {...{ row }} index={page}>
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
              <ConnectionSecurityStatus certificate={service.certificate} />
            </PanelSection>
            <PanelSection title="Сертификат ресурса">
              <ResourceCertificateCard service={service} />
            </PanelSection>
          </>
        )}
      </TabPanel>
    </>
  );
}
