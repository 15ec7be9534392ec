/*
 * Builds the buttons above the certificate table from three sources: the section's own actions,
 * those that other areas contribute, and exporting and removing, which are defined here. They are
 * filtered by the chosen section, sorted by `order`, and disabled when the number of chosen rows
 * does not suit them. An action may return something to dispatch, or just open one of the two
 * dialogs, whose state is kept here.
 */
import { PanelRight, Trash2, Upload } from 'lucide-react';
import { useState } from 'react';
import { certificatesActions } from '../../store/certificates/certificatesSlice';
import type { CertificateSection } from '../../store/certificates/certificatesState';
import {
  exportRequest,
  exportRevocationList,
  isKeyExportable,
} from '../../store/certificates/exportCertificate';
import { selectCheckedCertificates, selectSortedCertificates } from '../../store/certificates/lists';
import { useAppDispatch, useAppSelector } from '../../store/state';
import { selectHasCertificateViewer } from '../../store/user/selectors';
import { userActions } from '../../store/user/userSlice';
import type { PkiItem } from '../../types/pkiItem';
import { AppIconButton } from '../common/actions/AppIconButton';
import { Toolbar } from '../common/actions/Toolbar';
import type { CertificateAction } from '../shell/area';
import { useAreas } from '../shell/joinAreas';
import { useTabRoute } from '../shell/tabPlace';
import { CertificateExportDialog, type KeyExport } from './CertificateExportDialog';
import { RemoveCertificateDialog } from './RemoveCertificateDialog';
import { openAction, sectionActions } from './sectionActions';

/**
 * "KEYS" is left out, so exporting and removing as defined here are not offered in that section.
 */
const ALL: readonly CertificateSection[] = ['MyAll', 'AddressBook', 'CaAndRoot', 'CRL', 'Request'];

/**
 * With no rows only "none" passes, with one row every kind does, and with three rows "one" fails
 * while "some" passes. An action that does not say what it takes needs exactly one row.
 */
const isEnough = (count: number, takes: CertificateAction['takes'] = 'one'): boolean =>
  takes === 'none' || (takes === 'one' ? count === 1 : count > 0);

/** Buttons for the ticked rows or, if there are none, for the selected one. */
export function CertificateToolbar() {
  const dispatch = useAppDispatch();
  const areas = useAreas();
  const route = useTabRoute();
  const menuChoosed = useAppSelector(({ certificate }) => certificate.menuChoosed);
  const { ids } = useAppSelector(selectSortedCertificates);
  const chosen = useAppSelector(selectCheckedCertificates);
  // Counts ticks alone, unlike `chosen`, which falls back on the selected row. With one row
  // selected and none ticked, this is 0 while the buttons still have a certificate to work on.
  const ticked = useAppSelector(({ certificate }) => certificate.checkedCertsIds[menuChoosed]?.length ?? 0);
  const hasViewer = useAppSelector(selectHasCertificateViewer);
  const isPanelShown = useAppSelector(({ user }) => user.showRightPanel);
  const [exported, setExported] = useState<KeyExport>();
  const [removed, setRemoved] = useState<readonly PkiItem[]>();

  // The dialog opens only after the answer about the key has come, because setting `exported` is
  // what opens it.
  async function askHowToExport(certificate: PkiItem): Promise<void> {
    const canTakeKey = await dispatch(isKeyExportable(route, certificate));
    setExported({ certificate, canTakeKey });
  }

  // The position in this array does not decide where a button stands, since the list is sorted by
  // `order` before it is drawn.
  const actions: readonly CertificateAction[] = [
    ...sectionActions,
    ...(hasViewer ? [openAction] : []),
    ...areas.list.flatMap(({ certificateActions = [] }) => certificateActions),
    {
      text: 'Экспортировать',
      icon: Upload,
      sections: ALL,
      order: 50,
      // `item` is certain to exist, because without `takes` the button is enabled for exactly one
      // row. The first two cases return the export itself to be dispatched; the last returns a
      // function that, once dispatched, asks for the form of the export.
      run: ([item]) => {
        if (menuChoosed === 'CRL') return exportRevocationList(route, item!);
        return menuChoosed === 'Request' ? exportRequest(item!) : () => askHowToExport(item!);
      },
    },
    {
      text: 'Удалить',
      icon: Trash2,
      sections: ALL,
      order: 90,
      takes: 'some',
      // Only opens the dialog with the chosen rows. `void` leaves nothing to dispatch.
      run: (all) => void setRemoved(all),
    },
  ];
  return (
    <Toolbar
      ticks={{
        count: ticked,
        of: ids.length,
        // Ticking passes the ids of the whole list, while unticking needs only the word "all".
        onChange: (isTicked) =>
          dispatch(
            isTicked
              ? certificatesActions.addToListOfCheckedCertificates({ menuChoosed, id: ids })
              : certificatesActions.removeFromListOfCheckedCertificates({ menuChoosed, id: 'all' }),
          ),
      }}
      actions={actions
        .filter(({ sections }) => sections.includes(menuChoosed))
        .sort((a, b) => a.order - b.order)
        .map(({ text, icon: Icon, takes, run }) => ({
          text,
          icon: <Icon size={18} />,
          disabled: !isEnough(chosen.length, takes),
          // An action that has done its work directly returns nothing, and then nothing is
          // dispatched.
          action: () => {
            const reaction = run(chosen, route);
            if (reaction) dispatch(reaction);
          },
        }))}
    >
      <AppIconButton
        title="Просмотр"
        icon={<PanelRight />}
        isOn={isPanelShown}
        clickAction={() => dispatch(userActions.setShowRightPanel(!isPanelShown))}
      />
      <CertificateExportDialog of={exported} close={() => setExported(undefined)} />
      <RemoveCertificateDialog certificates={removed} close={() => setRemoved(undefined)} />
    </Toolbar>
  );
}
