import { readableNames } from '../../shared/readableNames';
import { openExternalLink } from '../../store/requests/openExternalLink';
import { EllipsisText } from '../common/CutText';
import { Facts } from '../common/Facts';
import { LinkButton } from '../common/LinkButton';

export const ServiceAddress = ({ name }: { readonly name: string }) => (
  <Facts
    labelWidth={120}
    rows={[
      [
        'Адрес ресурса',
        <LinkButton key="link" sx={{ maxWidth: '100%' }} onClick={() => openExternalLink(name)}>
          <EllipsisText>{readableNames(name)}</EllipsisText>
        </LinkButton>,
      ],
    ]}
  />
);
