/*
 * Shows one revocation list as titled rows of facts, or a placeholder when there is no list. The
 * heading comes from `crlVerdict`, which also labels the row icon in CrlTable, so the panel and
 * the table describe a list in the same words.
 */
import { OIDs } from '../../constants/certificateNames';
import { longTime } from '../../shared/text/dates';
import type { PkiItem } from '../../types/pkiItem';
import { CertificateCategoryIcon } from '../certificateViews/CertificateCategoryIcon';
import { Facts } from '../common/panels/Facts';
import { PanelBody } from '../common/layout';
import { PanelHead } from '../common/panels/PanelHead';
import { PanelSection } from '../common/panels/PanelSection';
import { EmptyTabPlaceholder } from '../shell/EmptyTabPlaceholder';
import { crlVerdict } from './CrlTable';

export function CrlInfoPanel({ certificate: list }: { readonly certificate?: PkiItem }) {
  if (!list) return <EmptyTabPlaceholder tab="certificateInfo" />;
  const { signatureAlgorithm = '', lastUpdate, nextUpdate } = list;
  // `Object.hasOwn` keeps inherited names such as `toString` from matching. An algorithm that the
  // table lacks gives false, and the spread in the rows below then drops the whole row.
  const algorithm = Object.hasOwn(OIDs, signatureAlgorithm) && OIDs[signatureAlgorithm];
  return (
    <>
      <PanelHead
        title={crlVerdict(list)}
        picture={<CertificateCategoryIcon category="CRL" status={Boolean(list.statusCRL)} size={34} />}
      />
      <PanelBody>
        <PanelSection title="Издатель">
          <Facts rows={[['Имя', list.issuerFriendlyName]]} />
        </PanelSection>
        <PanelSection title="Список отзыва">
          <Facts
            rows={[
              ['Действителен с', longTime(lastUpdate)],
              ['Следующее обновление', longTime(nextUpdate)],
              ...(algorithm ? [['Алгоритм подписи', algorithm] as const] : []),
              ['Отпечаток', list.hash],
              ['Номер CRL', list.crlNumber],
            ]}
          />
        </PanelSection>
      </PanelBody>
    </>
  );
}
