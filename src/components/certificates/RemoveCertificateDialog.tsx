/*
 * Confirms the deletion of one or more rows and dispatches it for the current tab. The rows come
 * in through `certificates`, and `useLastDefined` holds on to the last ones so that the text
 * survives closing. The first row decides the wording. A lone personal certificate with a key also
 * gets a tick box for deleting its container, and that tick counts only while no other personal
 * certificate has the same key.
 */
import Typography from '@mui/material/Typography';
import { useMemo, useState } from 'react';
import { certificatesInWords } from '../../shared/certificates/certificateNames';
import { shortTime } from '../../shared/text/dates';
import { getDeclination } from '../../shared/text/format';
import { removeChosenCertificates } from '../../store/certificates/removeChosenCertificates';
import { useAppDispatch, useAppSelector } from '../../store/state';
import type { PkiItem } from '../../types/pkiItem';
import { ConfirmDialog } from '../common/dialogs/ConfirmDialog';
import { TickLine } from '../common/fields/TickLine';
import { useLastDefined } from '../common/dialogs/useLastDefined';
import { useTabRoute } from '../shell/tabPlace';
import { KEY_LOSS } from './keyLoss';

/**
 * The three `words` are the Russian forms for counts such as 1, 2 and 5, in that order, and
 * `getDeclination` receives them with the count. The first form also serves in the question about
 * a single row.
 */
const TEXTS = {
  certificate: {
    one: 'Удаление сертификата',
    several: 'Удаление сертификатов',
    words: ['сертификат', 'сертификата', 'сертификатов'],
  },
  list: {
    one: 'Удаление списка отзыва',
    several: 'Удаление списков отзыва',
    words: ['список отзыва', 'списка отзыва', 'списков отзыва'],
  },
} as const;

/**
 * One shared array, so `all` stays the same object between renders until rows are first given.
 */
const NONE: readonly PkiItem[] = [];

/**
 * Returns one name per item, in the order of the items, since `words` is read by the same index. A
 * CRL is named by issuer and date, and an item without a subject name by its issuer.
 */
function namesOf(items: readonly PkiItem[], listed: readonly PkiItem[]): readonly (string | undefined)[] {
  const sameStore = listed.filter(({ type, category }) => type !== 'CRL' && category === items[0]?.category);
  const words = certificatesInWords(items, sameStore);
  return items.map(({ type, subjectFriendlyName, issuerFriendlyName, issuerName, lastUpdate }, i) => {
    const issuer = issuerFriendlyName || issuerName;
    // A CA issues a new CRL every day, so the date is needed to tell them apart.
    if (type === 'CRL') return `${issuer} от ${shortTime(lastUpdate)}`;
    return subjectFriendlyName ? words[i] : issuer;
  });
}

interface RemoveCertificateDialogProps {
  /** Certificates, requests or CRLs to delete. The dialog is open while this is defined. */
  readonly certificates: readonly PkiItem[] | undefined;
  readonly close: () => void;
}

/** Asks for confirmation before rows are deleted. For a single certificate, also offers to delete its private key. */
export function RemoveCertificateDialog({ certificates, close }: RemoveCertificateDialogProps) {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const all = useLastDefined(certificates) ?? NONE;
  // The empty default lets the fields below be read before any rows are given. They are then
  // undefined, which leads to the certificate wording and to no key option.
  const [shown = {}, ...others] = all;
  const [isKeyToo, setIsKeyToo] = useState(false);
  // The key must stay if another certificate uses it, for example a renewed one.
  const listed = useAppSelector(({ certificate }) => certificate.userCertsList);
  // The hash test keeps the certificate from being its own sharer. Two absent keys would also be
  // equal here, but the result has an effect only together with `hasOwnKey`, which requires a key.
  const keySharer = listed.find(
    ({ category, key, hash }) => category === 'MY' && key === shown.key && hash !== shown.hash,
  );
  const isOne = others.length === 0;
  const { words, ...titles } = TEXTS[shown.type === 'CRL' ? 'list' : 'certificate'];
  const hasOwnKey = isOne && shown.category === 'MY' && Boolean(shown.key);
  // Worked out on each render and not stored. If the box is ticked and a second certificate with
  // the key then enters the list, this turns false, the box shows unticked and disabled, and the
  // container is kept.
  const isKeyToGo = isKeyToo && hasOwnKey && keySharer === undefined;
  // Undefined once the dialog closes, so that `names` keeps the last texts. Each deletion changes `listed`, and the texts would
  // change while the dialog fades away.
  const named = useMemo(() => certificates && namesOf(certificates, listed), [certificates, listed]);
  const names = useLastDefined(named) ?? [];
  const usage = isOne
    ? 'Сертификат будет удален из всех разделов, где используется.'
    : 'Сертификаты будут удалены из всех разделов, где используются.';

  return (
    <ConfirmDialog
      showDialog={certificates !== undefined}
      closeDialog={() => {
        // The state outlives the closing as long as the component stays mounted. Without the
        // reset, the tick would carry over to the next certificate.
        setIsKeyToo(false);
        close();
      }}
      title={isOne ? titles.one : titles.several}
      messages={[
        ...(isOne
          ? [`Вы действительно хотите удалить ${words[0]} ${names[0]}?`]
          : [
              `Вы действительно хотите удалить ${all.length} ${getDeclination(all.length, words)}?`,
              names.join('; '),
            ]),
        ...(shown.category === 'MY' ? [usage] : []),
      ]}
      successText="Удалить"
      successAction={() => void dispatch(removeChosenCertificates(route, all, isKeyToGo))}
      failureText="Отмена"
      failureAction={() => {}}
    >
      {hasOwnKey && (
        <div style={{ marginTop: 8, whiteSpace: 'pre-line' }}>
          <TickLine
            label={'Удалить связанный с сертификатом контейнер\n(не рекомендуется)'}
            checked={isKeyToGo}
            disabled={keySharer !== undefined}
            onChange={() => setIsKeyToo(!isKeyToo)}
          />
          {isKeyToGo && (
            <Typography variant="caption" color="error" component="p" sx={{ ml: 4 }}>
              {KEY_LOSS}
            </Typography>
          )}
          {keySharer && (
            <Typography variant="caption" color="textSecondary" component="p" sx={{ ml: 4 }}>
              Контейнер нужен и другому сертификату с тем же ключом.
            </Typography>
          )}
        </div>
      )}
    </ConfirmDialog>
  );
}
