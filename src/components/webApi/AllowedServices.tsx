/*
 * Reads the trusted services from the store and draws a panel entry for each, with an icon and a
 * note that depend on its certificate. The entry and its settings button both pass the stored
 * `name` to `showDetails`, while the readable title is only for display. The component keeps no
 * state of its own, so the list follows the store.
 */
import { useTheme } from '@mui/material/styles';
import { Cloud, CloudOff, Settings2 } from 'lucide-react';
import { useAppSelector } from '../../store/state';
import { nameOfService } from '../../store/webApi/allowedServices';
import { AppIconButton } from '../common/actions/AppIconButton';
import { EllipsisText } from '../common/text/EllipsisText';
import { PanelEntry, PanelLine } from '../common/panels/PanelList';
import { isServiceCertificateValid, whyServiceCertificateInvalid } from './resourceVerdict';

/** Lists the web services that may request signatures. A click shows the settings of the service. */
export function AllowedServices({ showDetails }: { readonly showDetails: (origin: string) => void }) {
  const services = useAppSelector(({ webApi }) => webApi.trustedServices);
  const { look } = useTheme();
  // Without services, the `PanelLine` above the list is left out too.
  if (services.length === 0) return null;
  return (
    <>
      <PanelLine />
      {services.map(({ name, certificate }) => {
        // One verdict decides the icon, its colour and the note. If an invalid certificate comes
        // without a reason, the note falls back to a general text.
        const isValid = isServiceCertificateValid(certificate);
        const title = nameOfService(name);
        return (
          <PanelEntry
            key={name}
            icon={isValid ? Cloud : CloudOff}
            iconColor={isValid ? look.status.good.text : undefined}
            title={title}
            choose={() => showDetails(name)}
            notes={
              <EllipsisText className="note">
                {isValid
                  ? 'Сертификат действителен'
                  : (whyServiceCertificateInvalid(certificate) ?? 'Сертификат недействителен')}
              </EllipsisText>
            }
          >
            <AppIconButton
              title="Настройки"
              name={`Настройки: ${title}`}
              icon={<Settings2 />}
              clickAction={() => showDetails(name)}
            />
          </PanelEntry>
        );
      })}
    </>
  );
}
