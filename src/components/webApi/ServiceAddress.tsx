/*
 * Shows the address of a web service as a link that opens outside the application. Only the label
 * passes through readableNames; openExternalLink gets the name unchanged, so altering the
 * displayed form does not alter the address.
 */
import { readableNames } from '../../shared/text/readableNames';
import { openExternalLink } from '../../store/requests/openExternalLink';
import { EllipsisText } from '../common/text/EllipsisText';
import { Facts } from '../common/panels/Facts';
import { LinkButton } from '../common/actions/LinkButton';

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
