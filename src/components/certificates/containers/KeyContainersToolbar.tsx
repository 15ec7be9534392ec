/*
 * Acts on the checked containers, not on the highlighted row: it installs the certificate of one
 * or deletes one, and it also ticks all rows and toggles the certificate panel. Pressing delete
 * puts the container into `asked`, which opens the confirmation. From then on the text and the
 * deletion rely on that stored container, so later changes to the ticks do not affect them.
 */
import { FileInput, PanelRight, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { certificatesInWords } from '../../../shared/certificates/certificateNames';
import { certificatesActions } from '../../../store/certificates/certificatesSlice';
import { installFromContainer, removeContainer } from '../../../store/certificates/keyContainers';
import {
  selectCertificatesByCategories,
  selectCheckedContainers,
  selectSortedContainers,
} from '../../../store/certificates/lists';
import { useAppDispatch, useAppSelector } from '../../../store/state';
import type { KeyContainer } from '../../../types/certificates';
import { AppIconButton } from '../../common/actions/AppIconButton';
import { ConfirmDialog } from '../../common/dialogs/ConfirmDialog';
import { TickLine } from '../../common/fields/TickLine';
import { Toolbar } from '../../common/actions/Toolbar';
import { useLastDefined } from '../../common/dialogs/useLastDefined';
import { useTabRoute } from '../../shell/tabPlace';
import { KEY_LOSS } from '../keyLoss';

export function KeyContainersToolbar() {
  const dispatch = useAppDispatch();
  const route = useTabRoute();
  const { ids } = useAppSelector((state) => selectSortedContainers(state, route));
  const chosen = useAppSelector((state) => selectCheckedContainers(state, route));
  // Counts the ticked ids, with 0 for a tab that has no entry yet. It feeds the tick box of the
  // toolbar, while the buttons go by `chosen`.
  const ticked = useAppSelector(({ certificate }) => certificate.idsOfSelectedContainers[route]?.length ?? 0);
  const isPanelShown = useAppSelector(({ certificate }) =>
    Boolean(certificate.showPropertyContainerstsPage[route]),
  );
  /** The container to delete. Kept while the dialog is open, even if the selection changes. */
  const [asked, setAsked] = useState<KeyContainer>();
  const [isCertificateToo, setIsCertificateToo] = useState(false);
  // Undefined when nothing is checked. With several checked it is the first one, but `disabled` is
  // then true.
  const [container] = chosen;
  // `asked` is cleared on closing, so the dialog takes its text from this value, which still holds
  // the last container.
  const shown = useLastDefined(asked);
  // Used both to find certificates that share the key and to name the container's own certificate.
  // A sharer only adds a warning line here, whereas in RemoveCertificateDialog it keeps the
  // container from being deleted.
  const personal = useAppSelector((state) => selectCertificatesByCategories(state, 'MY'));
  // Other certificates with the same key, for example a renewed one. They would lose the key too.
  const sharers = personal.filter(
    ({ key, hash }) => key === shown?.name && hash !== shown?.certificate?.hash,
  );
  // Both actions need exactly one checked container, and it must hold a certificate. With none or
  // two checked they are off, and so they are with a single container that has no certificate.
  const disabled = chosen.length !== 1 || !container?.certificate;
  return (
    <Toolbar
      ticks={{
        count: ticked,
        of: ids.length,
        // Ticking sends the ids of all rows as an array, while unticking sends the word 'all' in
        // place of ids.
        onChange: (isTicked) =>
          dispatch(
            isTicked
              ? certificatesActions.addToListOfSelectedContainers({ index: route, id: ids })
              : certificatesActions.removeFromListOfSelectedContainers({ index: route, id: 'all' }),
          ),
      }}
      actions={[
        {
          text: 'Установить',
          icon: <FileInput size={18} />,
          disabled,
          // `disabled` is true whenever `container` is undefined, so the assertion holds as long
          // as the toolbar does not run a disabled action.
          action: () => void dispatch(installFromContainer(route, container!)),
        },
        { text: 'Удалить', icon: <Trash2 size={18} />, disabled, action: () => setAsked(container) },
      ]}
    >
      <AppIconButton
        title="Просмотр"
        icon={<PanelRight />}
        isOn={isPanelShown}
        clickAction={() => dispatch(certificatesActions.changeShowPropertyContainerstsPage(route))}
      />
      <ConfirmDialog
        showDialog={asked !== undefined}
        closeDialog={() => {
          // Unticks the box, so that the next container does not start with its certificate marked
          // for deletion too. Clearing `asked` is what hides the dialog.
          setIsCertificateToo(false);
          setAsked(undefined);
        }}
        title="Удаление контейнера"
        messages={[
          'Вы действительно хотите удалить контейнер закрытого ключа?',
          `Контейнер: ${shown?.friendlyName}`,
          ...(shown?.certificate
            ? [`Сертификат: ${certificatesInWords([shown.certificate], personal).join('')}`]
            : []),
          ...(shown?.certificate ? [KEY_LOSS] : []),
          ...sharers.map(
            ({ subjectFriendlyName, serial }) =>
              `Без ключа останется и другой сертификат: ${subjectFriendlyName}, ${serial}`,
          ),
        ]}
        successText="Удалить"
        successAction={() => void dispatch(removeContainer(route, asked!, isCertificateToo))}
        failureText="Отмена"
        failureAction={() => {}}
      >
        <TickLine
          label="Удалить связанный с контейнером сертификат"
          checked={isCertificateToo}
          onChange={() => setIsCertificateToo(!isCertificateToo)}
        />
      </ConfirmDialog>
    </Toolbar>
  );
}
